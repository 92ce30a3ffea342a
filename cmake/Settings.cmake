# Compiler settings that hold for everything in the tree.

if(NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE Release CACHE STRING "" FORCE)
endif()

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY "${CMAKE_BINARY_DIR}/bin")
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

# Never -ffast-math or a part of it: the denormal guards (y + 0.1) - 0.1 and the NaN tests would be removed.
# No -march either: a release runs on any x86-64.
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1 -DNDEBUG")
set(CMAKE_C_FLAGS_RELEASE "-O2 -g1 -DNDEBUG")

option(CORVANE_WERROR "Treat warnings as errors" ON)
set(CORVANE_SANITIZE "" CACHE STRING "Sanitizers for the whole build: 'address,undefined' or 'thread'")

find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_C_COMPILER_LAUNCHER "${CCACHE}")
    set(CMAKE_CXX_COMPILER_LAUNCHER "${CCACHE}")
endif()

if(CORVANE_SANITIZE)
    # With its own checks in the code the compiler no longer sees what is initialised.
    add_compile_options(-fsanitize=${CORVANE_SANITIZE} -fno-omit-frame-pointer -Wno-maybe-uninitialized)
    add_link_options(-fsanitize=${CORVANE_SANITIZE})
    # With the checks for undefined behaviour this one takes ten more minutes to compile, and gigabytes.
    set_source_files_properties(src/spice/kernels/kernelchoice.cpp PROPERTIES COMPILE_OPTIONS -fno-sanitize=undefined)
endif()

# Warnings for our own sources; libraries are included as system headers.
add_library(corvane_warnings INTERFACE)
target_compile_options(corvane_warnings INTERFACE
    -Wall -Wextra -Wshadow -Wnon-virtual-dtor -Woverloaded-virtual $<$<BOOL:${CORVANE_WERROR}>:-Werror>)
