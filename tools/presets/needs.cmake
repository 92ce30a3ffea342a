target_include_directories(${TARGET} PRIVATE "${CMAKE_SOURCE_DIR}/tests") # for the guitar that they are levelled with
