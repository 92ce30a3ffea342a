#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

class jSimpleArchive;

constexpr auto notificationTitle = "Notification message";

/** Shows a notice in a dialog over the host, or in a message box without one. The archive gives the dialog its size;
   null stands for the shared one. Message thread only: others call notifyUser(). */
void showNotificationMessage (juce::Component* host, const juce::String& text, const jSimpleArchive* archive = nullptr,
                              const juce::String& title = notificationTitle);
