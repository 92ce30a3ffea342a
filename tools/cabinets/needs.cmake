# It works out how paper bends. Every build does it anew, so the compiler may reorder what makes that faster.
set(HIGHEST_ROOM "common")
find_package(Eigen3 REQUIRED NO_MODULE)
target_link_libraries(${TARGET} PRIVATE Eigen3::Eigen)
target_compile_options(${TARGET} PRIVATE -O3 -ffast-math)
