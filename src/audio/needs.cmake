# Ogg Opus recordings.
pkg_check_modules(OPUSFILE REQUIRED IMPORTED_TARGET opusfile)
target_link_libraries(${TARGET} PRIVATE PkgConfig::OPUSFILE)
