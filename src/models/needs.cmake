# The stage sheets (*.cir) travel inside the program.
file(GLOB_RECURSE sheets CONFIGURE_DEPENDS "${folder}/*.cir")
set(packed "${CMAKE_BINARY_DIR}/rooms/packedsheets.cpp")
add_custom_command(OUTPUT "${packed}"
    COMMAND "${CMAKE_COMMAND}" "-DFOLDER=${folder}" "-DOUTPUT=${packed}" -P "${CMAKE_SOURCE_DIR}/cmake/PackSheets.cmake"
    DEPENDS ${sheets} "${CMAKE_SOURCE_DIR}/cmake/PackSheets.cmake"
    COMMENT "Packing the stage sheets" VERBATIM)
add_custom_target(${TARGET}_sheets DEPENDS "${packed}") # doesn't wait for the rooms below
target_sources(${TARGET} PRIVATE "${packed}")
