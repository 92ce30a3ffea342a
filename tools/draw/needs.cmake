# It shares its hand on the mouse, and the screen that nobody sees, with the tests.
set(HIGHEST_ROOM "gui/editor")
target_include_directories(${TARGET} PRIVATE "${CMAKE_SOURCE_DIR}/tests")
target_sources(${TARGET} PRIVATE "${CMAKE_SOURCE_DIR}/tests/virtualscreen.cpp"
    "${CMAKE_SOURCE_DIR}/src/app/standalone/gigpanel.cpp" "${CMAKE_SOURCE_DIR}/src/app/standalone/gigslot.cpp")
