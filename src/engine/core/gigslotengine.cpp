#include "engine/core/gigslotengine.h"

#include "engine/jcengine/jcengine.h"

void EngineDeleter::operator() (jcEngine* engine) const { deleteEngine (engine); }

bool GigSlotEngine::load (jAudioProcessor& processor, double sampleRate, const juce::String& bankId,
                          const juce::String& presetId)
{
    release();
    engine.reset (createEngine (&processor));
    engine->setSampleRate ((float) sampleRate);
    engine->prepare();
    if (!engine->loadPreset (bankId, presetId))
    {
        release();
        return false;
    }
    bankUuid = bankId;
    presetUuid = presetId;
    return true;
}

void GigSlotEngine::release()
{
    editorRef.deleteAndZero();
    engine.reset();
    presetUuid.clear();
    bankUuid.clear();
}

void GigSlotEngine::swapWith (GigSlotEngine& other)
{
    std::swap (engine, other.engine);
    std::swap (editorRef, other.editorRef);
    std::swap (presetUuid, other.presetUuid);
    std::swap (bankUuid, other.bankUuid);
}
