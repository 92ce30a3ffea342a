#include "gui/editor/browser/presetmanager.h"

#include "engine/core/engine.h"

presetmanagerPRESETS::presetmanagerPRESETS (juce::Component* parent, jcEngine* engine, genericlistener*)
    : jpseudomodaldialog (parent, nullptr, engine != nullptr ? &engine->getArchive() : nullptr, "Preset Manager")
{
}
