# It shares its hand on the mouse, and the screen that nobody sees, with the tests.
corvane_link_rooms(${TARGET} "gui/framework")
target_include_directories(${TARGET} PRIVATE "${CMAKE_SOURCE_DIR}/tests")
target_sources(${TARGET} PRIVATE "${CMAKE_SOURCE_DIR}/tests/virtualscreen.cpp")
