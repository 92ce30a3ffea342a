# The date of the build, and how many changes went into it. A build folder counts once a day: a new number has every
# program linked again.
string(TIMESTAMP date "%y%m%d" UTC)
if(NOT date STREQUAL CORVANE_BUILD_DATE)
    execute_process(COMMAND git rev-list --count HEAD WORKING_DIRECTORY "${CMAKE_SOURCE_DIR}"
        OUTPUT_VARIABLE number OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
    set(CORVANE_BUILD_DATE "${date}" CACHE INTERNAL "")
    set(CORVANE_BUILD_NUMBER "${number}" CACHE INTERNAL "")
endif()
set_source_files_properties("${folder}/buildinfo.cpp" PROPERTIES
    COMPILE_DEFINITIONS "CORVANE_BUILD_DATE=\"${CORVANE_BUILD_DATE}\";CORVANE_BUILD_NUMBER=\"${CORVANE_BUILD_NUMBER}\"")
