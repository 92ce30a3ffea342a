#include "engine/core/audioprocessor.h"
#include "gui/editor/window/jenginegui.h"

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    installEngineEditor();
    return new jAudioProcessor();
}
