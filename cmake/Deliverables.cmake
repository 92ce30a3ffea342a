# The programs and plug-ins that players get.

# What a program of src/app is made of, but for its main.cpp, is a library too, so that tests reach it.
function(corvane_program TARGET FOLDER HIGHEST)
    file(GLOB sources CONFIGURE_DEPENDS "${CMAKE_SOURCE_DIR}/src/app/${FOLDER}/*.cpp")
    list(REMOVE_ITEM sources "${CMAKE_SOURCE_DIR}/src/app/${FOLDER}/main.cpp")
    add_library(corvane_app_${FOLDER} STATIC ${sources})
    corvane_link_rooms(corvane_app_${FOLDER} "${HIGHEST}")

    add_executable(${TARGET} "${CMAKE_SOURCE_DIR}/src/app/${FOLDER}/main.cpp")
    target_link_libraries(${TARGET} PRIVATE corvane_app_${FOLDER} corvane_warnings)

    file(GLOB tests CONFIGURE_DEPENDS "${CMAKE_SOURCE_DIR}/tests/app/${FOLDER}/*.cpp")
    if(tests)
        corvane_test_program(test_corvane_app_${FOLDER} "app/${FOLDER}" corvane_app_${FOLDER} ${tests})
    endif()
endfunction()

corvane_program(probehost probehost common)
