#include "engine/core/audioprocessor.h"

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter() { return new jAudioProcessor(); }
