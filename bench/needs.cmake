# What the transforms and convolvers are measured against.
pkg_check_modules(FFTW3F REQUIRED IMPORTED_TARGET fftw3f)
target_link_libraries(${TARGET} PRIVATE PkgConfig::FFTW3F zita-convolver)
