# From the engine up, JUCE's headers take most of every compile: they are read once for all. Sources still name what they
# include. (The rooms below include few of them, and are faster without.)

file(CONFIGURE OUTPUT "${CMAKE_BINARY_DIR}/headers/empty.cpp" CONTENT "") # leaves it alone once it is there
add_library(corvane_headers STATIC "${CMAKE_BINARY_DIR}/headers/empty.cpp")
target_link_libraries(corvane_headers PRIVATE corvane_juce)
target_precompile_headers(corvane_headers PRIVATE
    <juce_audio_utils/juce_audio_utils.h> <juce_gui_extra/juce_gui_extra.h>
    <algorithm> <array> <atomic> <cmath> <functional> <map> <memory> <mutex> <optional> <set> <span> <string> <vector>)

# Programs have to be compiled like libraries for it; the compiler cache asks for the other option.
function(corvane_precompile)
    foreach(target IN LISTS ARGN)
        target_precompile_headers(${target} REUSE_FROM corvane_headers)
        target_compile_options(${target} PRIVATE -fPIC -fpch-preprocess)
    endforeach()
endfunction()
