# One library for each room of src/, one test program for each room of tests/. Sources are found by glob, so adding
# a file needs no list. A check at build time refuses includes that point to a room above.

find_package(GTest REQUIRED)
include(GoogleTest)

function(corvane_target_name OUT ROOM)
    string(REPLACE "/" "_" name "${ROOM}")
    set(${OUT} "corvane_${name}" PARENT_SCOPE)
endfunction()

function(corvane_test_program TEST PREFIX LIBRARY)
    set(folders "${CMAKE_SOURCE_DIR}/tests/folders.cpp")
    set_source_files_properties("${folders}" PROPERTIES COMPILE_DEFINITIONS
        "CORVANE_SOURCE_DIR=\"${CMAKE_SOURCE_DIR}\";CORVANE_BUILD_DIR=\"${CMAKE_BINARY_DIR}\"")
    add_executable(${TEST} ${ARGN} "${CMAKE_SOURCE_DIR}/tests/main.cpp" "${folders}")
    target_include_directories(${TEST} PRIVATE "${CMAKE_SOURCE_DIR}/tests")
    target_link_libraries(${TEST} PRIVATE ${LIBRARY} corvane_warnings GTest::gtest)
    set(seconds 600) # a test that takes longer has hung
    if(CORVANE_SANITIZE)
        set(seconds 7200) # the thread sanitizer takes 40 minutes to play all presets
    endif()
    # A test that can fail because the machine is busy has "OnTime" in its name. Those run by themselves, and may try twice.
    set(common TEST_PREFIX "${PREFIX}: " DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT ${seconds})
    gtest_discover_tests(${TEST} TEST_FILTER "-*OnTime*" ${common})
    gtest_discover_tests(${TEST} TEST_FILTER "*OnTime*" ${common} LABELS clock)
endfunction()

# Gives a test program a screen of its own.
function(corvane_test_windows TEST)
    target_sources(${TEST} PRIVATE "${CMAKE_SOURCE_DIR}/tests/virtualscreen.cpp")
    target_compile_definitions(${TEST} PRIVATE CORVANE_TESTS_WINDOWS)
endfunction()

# What a room needs besides JUCE and the rooms below stands in a file "needs.cmake" of its own folder, which may use
# the variable TARGET.
function(corvane_room ROOM BELOW)
    set(folder "${CMAKE_SOURCE_DIR}/src/${ROOM}")
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS "${folder}/*.cpp")
    file(GLOB_RECURSE headers CONFIGURE_DEPENDS "${folder}/*.h" "${folder}/*.inc")
    if(NOT sources AND NOT headers)
        return()
    endif()

    corvane_target_name(TARGET "${ROOM}")
    set(stamp "${CMAKE_BINARY_DIR}/rooms/${TARGET}.checked")
    set(allowed ${ROOM} ${BELOW})
    add_custom_command(OUTPUT "${stamp}"
        COMMAND "${CMAKE_COMMAND}" "-DSOURCE_DIR=${CMAKE_SOURCE_DIR}/src" "-DROOM=${ROOM}" "-DALLOWED=${allowed}"
                "-DSTAMP=${stamp}" -P "${CMAKE_SOURCE_DIR}/cmake/CheckIncludes.cmake"
        DEPENDS ${sources} ${headers} "${CMAKE_SOURCE_DIR}/cmake/CheckIncludes.cmake"
        COMMENT "Checking includes of ${ROOM}" VERBATIM)
    # A target of its own: as a step of the library alone the check, and every compile behind it, would wait for all
    # rooms below.
    add_custom_target(${TARGET}_includes DEPENDS "${stamp}")

    add_library(${TARGET} STATIC ${sources} "${stamp}")
    set_target_properties(${TARGET} PROPERTIES LINKER_LANGUAGE CXX)
    target_include_directories(${TARGET} PUBLIC "${CMAKE_SOURCE_DIR}/src")
    target_link_libraries(${TARGET} PUBLIC corvane_juce PRIVATE corvane_warnings)
    foreach(below IN LISTS BELOW)
        corvane_target_name(target "${below}")
        if(TARGET ${target})
            target_link_libraries(${TARGET} PUBLIC ${target})
        endif()
    endforeach()
    if(ROOM MATCHES "^(dsp|circuit|spice|fx|models|effects|pedals|amps)$")
        target_compile_options(${TARGET} PRIVATE $<$<CONFIG:Release>:-O3>) # what runs for every sample
    endif()
    if(EXISTS "${folder}/needs.cmake")
        include("${folder}/needs.cmake")
    endif()

    set(targets ${TARGET})
    file(GLOB_RECURSE tests CONFIGURE_DEPENDS "${CMAKE_SOURCE_DIR}/tests/${ROOM}/*.cpp")
    if(tests)
        corvane_test_program(test_${TARGET} "${ROOM}" ${TARGET} ${tests})
        list(APPEND targets test_${TARGET})
        if(ROOM MATCHES "^gui/")
            corvane_test_windows(test_${TARGET})
        endif()
    endif()
    if("engine" IN_LIST allowed)
        corvane_precompile(${targets})
    endif()
endfunction()

# Links a program with a room and everything below it.
function(corvane_link_rooms TARGET HIGHEST)
    target_link_libraries(${TARGET} PRIVATE corvane_warnings)
    foreach(room IN LISTS CORVANE_ROOMS)
        corvane_target_name(library "${room}")
        if(TARGET ${library})
            target_link_libraries(${TARGET} PUBLIC ${library})
        endif()
        if(room STREQUAL HIGHEST)
            break()
        endif()
    endforeach()
endfunction()

function(corvane_rooms)
    set(below "")
    foreach(floor IN LISTS ARGN)
        string(REPLACE " " ";" rooms "${floor}")
        foreach(room IN LISTS rooms)
            corvane_room("${room}" "${below}")
        endforeach()
        list(APPEND below ${rooms})
    endforeach()
    set(CORVANE_ROOMS ${below} PARENT_SCOPE)
endfunction()
