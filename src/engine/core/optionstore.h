#pragma once

#include <juce_core/juce_core.h>
#include <functional>

/** The player's choices from the options file, for everything in this process that reads them. Safe on any thread. */

/** Upsample modules at every sample rate. */
bool getQualityModeIgnoreSR();
void setQualityModeIgnoreSR (bool shouldIgnore);

/** No notice about ACT profiles that an earlier method made. */
bool getIgnoreOldActProfiles();
void setIgnoreOldActProfiles (bool shouldIgnore);

/** Windows of hosted plug-ins stay in front of everything. */
bool getAlwaysOnTopPlugins();
void setAlwaysOnTopPlugins (bool shouldBeOnTop);

/** Fields for text take the keyboard back when the host has taken it. */
bool getRetainTextEditorFocus();
void setRetainTextEditorFocus (bool shouldRetain);

/** After ACT profiling the player may compare the sound before and after. */
bool getAllowActComboAbDemo();
void setAllowActComboAbDemo (bool shouldAllow);

/** Reads the options file of the shared folder. Without one everything stays as it is. */
void readOptionsFile();

/** The "options" element of the file. Without a file it is empty, and every option has its default. */
juce::XmlElement loadOptions();

/** Changes the "options" element and writes the file as a whole or not at all. What the change doesn't touch stays as it
    is. The options that are in force don't change. */
juce::Result changeOptionsFile (const std::function<void (juce::XmlElement&)>& change);
