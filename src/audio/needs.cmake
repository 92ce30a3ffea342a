# Ogg Opus and MP3 recordings.
pkg_check_modules(OPUSFILE REQUIRED IMPORTED_TARGET opusfile)
pkg_check_modules(MPG123 REQUIRED IMPORTED_TARGET libmpg123)
target_link_libraries(${TARGET} PRIVATE PkgConfig::OPUSFILE PkgConfig::MPG123)
