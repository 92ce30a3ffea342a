/*
 * Draws a glass button with a symbol in its middle and opens a file or folder below the shared
 * folder on a click. The button's picture is composed in resized() and only pasted when drawing,
 * while the path is resolved anew at each click.
 */
#include "gui/framework/controls/fields/jcontrolfslaunch.h"

#include "common/openexternally.h"
#include "common/safepaths.h"
#include "gui/framework/lookandfeel/glasspanel.h"
#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/skin/controlbuilder.h"
#include "gui/framework/skin/sharedpictures.h"
#include "storage/sharedfolder.h"

void jControlFSlaunch::set (const juce::String& newPath, const juce::String& newMessage)
{
    path = newPath;
    message = newMessage;
}

void jControlFSlaunch::resized()
{
    // The old picture is dropped first, so the validity check below speaks of the new glass.
    // Without an archive the button stays plain glass.
    picture = {};
    renderGlassPanelImage (this, picture, getWidth(), getHeight());
    if (const auto* archive = getArchive(); archive != nullptr && picture.isValid())
    {
        const auto symbol = loadSharedImage (*archive, "open_fs");
        drawImageOver (picture, symbol, symbol.getBounds().withCentre (picture.getBounds().getCentre()));
    }
    jControl::resized();
}

void jControlFSlaunch::renderControl() { pasteImage (controlImage, picture); }

void jControlFSlaunch::onMouseDown (const juce::MouseEvent&)
{
    // A skin may come from anywhere: it opens what lies in the shared folder, and never runs it.
    const auto target = resolveInSharedFolder (getSharedFolder(), path);
    // An empty file means that the path could not be resolved, and the click ends without message
    // or program.
    if (target == juce::File())
        return;
    // The player is told the full path before the other program is asked to open it.
    if (message.isNotEmpty())
        showNotification (message + "\n\nThe folder is\n\n" + target.getFullPathName());
    openExternally (target.getFullPathName(), "Could not open " + target.getFullPathName());
}

jControl* buildFSlaunch (ControlBuilder& skin)
{
    auto& button = skin.add<jControlFSlaunch>();
    button.set (skin.getText ("cTopLabel"), skin.getText ("cBottomLabel"));
    button.setBounds (skin.getBounds());
    return &button;
}
