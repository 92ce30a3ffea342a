# The program's own typeface is part of it: skins, dialogs and tests look the same on every machine.
pkg_check_modules(HARFBUZZ REQUIRED IMPORTED_TARGET harfbuzz)
add_executable(maketypeface "${CMAKE_SOURCE_DIR}/cmake/maketypeface.cpp" "${CMAKE_SOURCE_DIR}/tools/paint/lettering.cpp")
target_include_directories(maketypeface PRIVATE "${CMAKE_SOURCE_DIR}/tools")
target_link_libraries(maketypeface PRIVATE corvane_juce corvane_warnings PkgConfig::HARFBUZZ)

set(typefaces "")
foreach(style IN ITEMS Regular Bold Italic)
    set(typeface "${CMAKE_BINARY_DIR}/typefaces/inter${style}.ctf")
    add_custom_command(OUTPUT "${typeface}"
        COMMAND "${CMAKE_COMMAND}" -E make_directory "${CMAKE_BINARY_DIR}/typefaces"
        COMMAND maketypeface "Inter-${style}" "${typeface}"
        DEPENDS maketypeface VERBATIM)
    list(APPEND typefaces "${typeface}")
endforeach()

set(packed "${CMAKE_BINARY_DIR}/typefaces/inter.cpp")
add_custom_command(OUTPUT "${packed}"
    COMMAND "${CMAKE_COMMAND}" "-DFILES=${typefaces}" "-DOUTPUT=${packed}" -P "${CMAKE_SOURCE_DIR}/cmake/PackBytes.cmake"
    DEPENDS ${typefaces} "${CMAKE_SOURCE_DIR}/cmake/PackBytes.cmake" VERBATIM)
target_sources(${TARGET} PRIVATE "${packed}")
