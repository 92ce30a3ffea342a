# JUCE's modules, compiled once into one library that everything links.

# Where the system has another one, scripts/common.sh brings this one.
find_package(JUCE 7.0.5 CONFIG REQUIRED HINTS "${CMAKE_SOURCE_DIR}/build/juce")
find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)
pkg_check_modules(JUCE_DEPENDS REQUIRED IMPORTED_TARGET
    alsa freetype2 flac vorbisenc vorbisfile vorbis ogg libpng libjpeg zlib x11 xext xinerama xrandr xcursor)

add_library(corvane_juce STATIC "${CMAKE_SOURCE_DIR}/cmake/languages.cpp")
target_link_libraries(corvane_juce
    PRIVATE
        juce::juce_audio_basics juce::juce_audio_devices juce::juce_audio_formats juce::juce_audio_processors
        juce::juce_audio_utils juce::juce_core juce::juce_cryptography juce::juce_data_structures juce::juce_events
        juce::juce_graphics juce::juce_gui_basics juce::juce_gui_extra
    PUBLIC
        PkgConfig::JUCE_DEPENDS Threads::Threads ${CMAKE_DL_LIBS})
target_compile_definitions(corvane_juce PRIVATE
    JUCE_GLOBAL_MODULE_SETTINGS_INCLUDED=1
    JUCE_STANDALONE_APPLICATION=1
    JUCE_MODAL_LOOPS_PERMITTED=1
    JUCE_WEB_BROWSER=0
    JUCE_USE_CURL=1
    JUCE_LOAD_CURL_SYMBOLS_LAZILY=1
    JUCE_DISPLAY_SPLASH_SCREEN=0
    JUCE_USE_MP3AUDIOFORMAT=1
    JUCE_JACK=1
    JUCE_JACK_CLIENT_NAME="Corvane"
    JUCE_ALSA=1
    JUCE_PLUGINHOST_VST3=1
    JUCE_VST3_CAN_REPLACE_VST2=0
    NDEBUG=1)
target_compile_options(corvane_juce PRIVATE -w)
if(CORVANE_SANITIZE MATCHES "undefined")
    # JUCE copies empty blocks from a null pointer, which harms nobody.
    target_compile_options(corvane_juce PRIVATE -fno-sanitize=nonnull-attribute)
endif()

# Users see the same definitions and headers, as far as they matter there, but don't compile the modules again.
target_compile_definitions(corvane_juce INTERFACE
    "$<FILTER:$<TARGET_PROPERTY:corvane_juce,COMPILE_DEFINITIONS>,EXCLUDE,^JUCE_(STANDALONE_APPLICATION|JACK_CLIENT_NAME)>")
target_include_directories(corvane_juce SYSTEM INTERFACE $<TARGET_PROPERTY:corvane_juce,INCLUDE_DIRECTORIES>)
# languages.cpp says why.
target_link_options(corvane_juce INTERFACE "LINKER:--wrap=towupper,--wrap=towlower,--wrap=strerror")

# Plug-ins are built with copies of two files of JUCE, in each of which a line is mended.
get_target_property(modules juce::juce_audio_plugin_client INTERFACE_JUCE_MODULE_PATH)
function(corvane_mend_juce FILE LINE MENDED)
    file(READ "${modules}/${FILE}" text)
    string(REPLACE "${LINE}" "${MENDED}" mended "${text}")
    if(mended STREQUAL text)
        message(FATAL_ERROR "\"${LINE}\", which is to be mended, isn't in ${modules}/${FILE}")
    endif()
    file(GENERATE OUTPUT "${CMAKE_BINARY_DIR}/vst3/${FILE}" CONTENT "${mended}")
endfunction()

# All windows of a plug-in may share their host's run loop. JUCE forgets it when the first of them closes, which freezes
# the others.
set(wrapper juce_audio_plugin_client/VST3/juce_VST3_Wrapper.cpp)
corvane_mend_juce(${wrapper} "hostRunLoops.erase (runLoop);"
    "if (auto it = hostRunLoops.find (runLoop); it != hostRunLoops.end()) hostRunLoops.erase (it);")
# On its mono tracks Ardour asks for one channel and then brings two, which JUCE answers with silence.
corvane_mend_juce(juce_audio_processors/format_types/juce_VST3Common.h
    "(int) mapIterator->size() != it->numChannels" "(int) mapIterator->size() > it->numChannels")

get_target_property(sources juce_audio_plugin_client_VST3 INTERFACE_SOURCES)
string(REPLACE "${modules}/juce_audio_plugin_client/juce_audio_plugin_client_VST3.cpp"
    "${CMAKE_BINARY_DIR}/vst3/${wrapper}" sources "${sources}")
set_target_properties(juce_audio_plugin_client_VST3 PROPERTIES INTERFACE_SOURCES "${sources}")
target_include_directories(juce_audio_plugin_client_VST3 INTERFACE
    "${CMAKE_BINARY_DIR}/vst3" "${modules}/juce_audio_plugin_client/VST3") # for what the copy includes
