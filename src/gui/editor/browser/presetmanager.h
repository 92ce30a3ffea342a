#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

class jcEngine;

/** The banks and presets of the player. With a listener it only picks one. */
class presetmanagerPRESETS : public jpseudomodaldialog
{
public:
    presetmanagerPRESETS (juce::Component* parent, jcEngine* engine, genericlistener* listener);
};
