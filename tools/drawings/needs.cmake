set(HIGHEST_ROOM "act") # the last one with circuits

# Pictures are laid out, lettered and kept as those of the painter.
foreach(source IN ITEMS canvas field gallery hang lettering studio)
    target_sources(${TARGET} PRIVATE "${CMAKE_CURRENT_SOURCE_DIR}/paint/${source}.cpp")
endforeach()
pkg_check_modules(HARFBUZZ REQUIRED IMPORTED_TARGET harfbuzz)
target_link_libraries(${TARGET} PRIVATE PkgConfig::HARFBUZZ)
target_compile_options(${TARGET} PRIVATE -O3 -ffast-math)
