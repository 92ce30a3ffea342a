# The programs and plug-ins that players get.

# What a program of src/app is made of, but for its main.cpp, is a library too, so that tests reach it.
function(corvane_program TARGET FOLDER HIGHEST)
    file(GLOB sources CONFIGURE_DEPENDS "${CMAKE_SOURCE_DIR}/src/app/${FOLDER}/*.cpp")
    list(REMOVE_ITEM sources "${CMAKE_SOURCE_DIR}/src/app/${FOLDER}/main.cpp")
    add_library(corvane_app_${FOLDER} STATIC ${sources})
    corvane_link_rooms(corvane_app_${FOLDER} "${HIGHEST}")
    corvane_precompile(corvane_app_${FOLDER})

    add_executable(${TARGET} "${CMAKE_SOURCE_DIR}/src/app/${FOLDER}/main.cpp")
    target_link_libraries(${TARGET} PRIVATE corvane_app_${FOLDER} corvane_warnings)

    file(GLOB tests CONFIGURE_DEPENDS "${CMAKE_SOURCE_DIR}/tests/app/${FOLDER}/*.cpp")
    if(tests)
        corvane_test_program(test_corvane_app_${FOLDER} "app/${FOLDER}" corvane_app_${FOLDER} ${tests})
    endif()
endfunction()

corvane_program(probehost probehost common)
corvane_program(orlo_sta standalone gui/editor)
corvane_test_windows(test_corvane_app_standalone)
# JUCE finds alsawait.cpp in the place of some functions of ALSA.
foreach(function wait readi readn writei writen)
    target_link_options(corvane_app_standalone INTERFACE
        "LINKER:--wrap=snd_pcm_${function},--undefined=__wrap_snd_pcm_${function}")
endforeach()
add_library(silentcard MODULE "${CMAKE_SOURCE_DIR}/tests/app/standalone/guests/silentcard.c")
set_target_properties(silentcard PROPERTIES PREFIX "" LIBRARY_OUTPUT_DIRECTORY "${CMAKE_RUNTIME_OUTPUT_DIRECTORY}")
target_link_libraries(silentcard PRIVATE PkgConfig::JUCE_DEPENDS)
add_dependencies(test_corvane_app_standalone content silentcard)

# The plug-in of audio workstations. The AAX build needs that platform's SDK, which comes from its maker only.
set(CORVANE_AAX_SDK "" CACHE PATH "Folder of the AAX SDK: builds the plug-in orlo_aax too")

# JUCE builds the bundle in a folder of its own.
function(corvane_copy_bundle TARGET)
    get_target_property(bundle ${TARGET} JUCE_PLUGIN_ARTEFACT_FILE)
    get_filename_component(name "${bundle}" NAME)
    add_custom_command(TARGET ${TARGET} POST_BUILD VERBATIM
        COMMAND "${CMAKE_COMMAND}" -E copy_directory "${bundle}" "${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/${name}")
endfunction()

function(corvane_plugin TARGET FORMAT)
    juce_add_plugin(${TARGET}
        FORMATS ${FORMAT}
        PRODUCT_NAME "${TARGET}"
        PLUGIN_NAME "Corvane"
        COMPANY_NAME "Vexmoor"
        DESCRIPTION "Guitar and bass amplifiers, cabinets and effects"
        BUNDLE_ID "com.vexmoor.corvane"
        PLUGIN_MANUFACTURER_CODE Vexm
        PLUGIN_CODE Crvn
        IS_SYNTH FALSE
        NEEDS_MIDI_INPUT TRUE
        NEEDS_MIDI_OUTPUT FALSE
        IS_MIDI_EFFECT FALSE
        EDITOR_WANTS_KEYBOARD_FOCUS TRUE
        VST3_CATEGORIES Fx Distortion)
    target_sources(${TARGET} PRIVATE "${CMAKE_SOURCE_DIR}/src/app/plugin/plugin.cpp")
    corvane_link_rooms(${TARGET} "gui/editor")

    # The circuit simulator can be started once in a process only, and lives on when a host unloads the plug-in to load
    # it again later: so the plug-in stays in memory, with what it knows of the simulator. Elsewhere the linker has no
    # word for it. On Windows the plug-in has to pin itself when it is loaded (GetModuleHandleEx with
    # GET_MODULE_HANDLE_EX_FLAG_PIN); macOS never unloads a bundle with Objective-C classes, as JUCE's are.
    if(CMAKE_SYSTEM_NAME STREQUAL "Linux")
        target_link_options(${TARGET}_${FORMAT} PRIVATE "LINKER:-z,nodelete")
    endif()

    corvane_copy_bundle(${TARGET}_${FORMAT})
endfunction()

corvane_plugin(orlo_vst VST3)
if(CORVANE_AAX_SDK)
    juce_set_aax_sdk_path("${CORVANE_AAX_SDK}")
    corvane_plugin(orlo_aax AAX)
endif()

corvane_test_program(test_corvane_app_plugin "app/plugin" corvane_storage
                     "${CMAKE_SOURCE_DIR}/tests/app/plugin/plugin_test.cpp")
corvane_test_windows(test_corvane_app_plugin)
add_dependencies(test_corvane_app_plugin orlo_vst_VST3 content)

# Plug-ins of other makers for tests: a good one, and one that never gets through being loaded.
juce_add_plugin(moonstone
    FORMATS VST3
    PRODUCT_NAME "Moonstone"
    PLUGIN_NAME "Moonstone"
    COMPANY_NAME "Tidewater"
    BUNDLE_ID "com.tidewater.moonstone"
    PLUGIN_MANUFACTURER_CODE Tide
    PLUGIN_CODE Moon
    VST3_CATEGORIES Fx)
target_sources(moonstone PRIVATE "${CMAKE_SOURCE_DIR}/tests/app/hosting/guests/moonstone.cpp")
corvane_link_rooms(moonstone "common")
corvane_copy_bundle(moonstone_VST3)
add_library(broken MODULE "${CMAKE_SOURCE_DIR}/tests/app/hosting/guests/broken.cpp")
set_target_properties(broken PROPERTIES PREFIX "" LIBRARY_OUTPUT_DIRECTORY "${CMAKE_RUNTIME_OUTPUT_DIRECTORY}")

corvane_test_program(test_corvane_app_hosting "app/hosting" corvane_engine
                     "${CMAKE_SOURCE_DIR}/tests/app/hosting/hosting_test.cpp")
corvane_test_windows(test_corvane_app_hosting)
add_dependencies(test_corvane_app_hosting moonstone_VST3 broken probehost)
