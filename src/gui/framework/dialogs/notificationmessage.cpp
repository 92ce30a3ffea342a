#include "gui/framework/dialogs/notificationmessage.h"

#include "common/userdoor.h"

void showNotificationMessage (juce::Component*, const juce::String& text, const jSimpleArchive*,
                              const juce::String& title)
{
    notifyUser (title, text);
}
