# Letterings are set with HarfBuzz. Pictures aren't sound: here the compiler may reorder what it likes.
pkg_check_modules(HARFBUZZ REQUIRED IMPORTED_TARGET harfbuzz)
target_link_libraries(${TARGET} PRIVATE PkgConfig::HARFBUZZ)
target_compile_options(${TARGET} PRIVATE -O3 -ffast-math)
