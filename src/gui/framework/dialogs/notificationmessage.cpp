/*
 * Shows the user a notice, as a plain message box when there is no host and as a dialog over the
 * host otherwise.
 */
#include "gui/framework/dialogs/notificationmessage.h"

#include "common/userdoor.h"
#include "gui/framework/dialogs/messagedialogs.h"

void showNotificationMessage (juce::Component* host, const juce::String& text, const jSimpleArchive* archive,
                              const juce::String& title)
{
    if (host == nullptr)
        notifyUser (title, text);
    else
        new mindlessMessageDialog (host, archive, text, title); // belongs to the window
}
