#pragma once

#include <juce_core/juce_core.h>

/** The files by which the plug-in scanner and the program that starts it understand each other. They lie beside the
    scanner. A format is a word of its command line, such as "VST". */
namespace scannerfiles
{
/** What was found. */
inline juce::String getPlugins (const juce::String& format) { return format + "_plugins_64bit.xml"; }

/** Where to look. */
inline juce::String getFolders (const juce::String& format) { return format + "_folders_64bit.xml"; }
/** The property in there. JUCE's formats are finer: "VST" and "VST3" are one word. */
inline juce::String getFoldersProperty (const juce::String& juceFormat) { return "lastPluginScanPath_" + juceFormat; }

/** Ends a scan as soon as it is there. */
inline constexpr auto quitMarker = "quit_plugin_scan";
} // namespace scannerfiles
