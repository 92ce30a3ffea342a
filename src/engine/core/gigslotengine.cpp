/*
 * Creates, frees and exchanges the engine that a slot owns; load() empties the slot first, so
 * after a failed load the old engine is gone as well.
 */
#include "engine/core/gigslotengine.h"

#include "engine/jcengine/jcengine.h"

void EngineDeleter::operator() (jcEngine* engine) const { deleteEngine (engine); }

bool GigSlotEngine::load (jAudioProcessor& processor, double sampleRate, const PresetIds& ids)
{
    release();
    engine.reset (createEngine (&processor));
    engine->setSampleRate ((float) sampleRate);
    engine->prepare();
    if (!engine->loadPreset (ids))
    {
        release();
        return false;
    }
    return true;
}

void GigSlotEngine::release()
{
    // The editor is deleted while its engine still exists, and nothing happens here when it has
    // closed already.
    editorRef.deleteAndZero();
    engine.reset();
}

void GigSlotEngine::swapWith (GigSlotEngine& other)
{
    std::swap (engine, other.engine);
    std::swap (editorRef, other.editorRef);
    std::swap (pedalMoves, other.pedalMoves);
}

PresetIds GigSlotEngine::getPresetIds() const
{
    return engine != nullptr ? engine->getCurrentPresetIds() : PresetIds();
}
