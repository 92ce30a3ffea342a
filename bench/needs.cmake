# What the transforms and convolvers are measured against.
pkg_check_modules(FFTW3F REQUIRED IMPORTED_TARGET fftw3f)
target_link_libraries(${TARGET} PRIVATE PkgConfig::FFTW3F zita-convolver)

# Presets are measured as players get them.
target_compile_definitions(${TARGET} PRIVATE CORVANE_BUILD_DIR="${CMAKE_BINARY_DIR}")
add_dependencies(${TARGET} content)
