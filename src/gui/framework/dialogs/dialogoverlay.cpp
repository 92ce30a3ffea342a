/*
 * Draws the dimmed layer and the panel of an open dialog, and follows the host and its own
 * children. paint keeps the result in a picture and renders it again only when the size no longer
 * fits; childBoundsChanged empties the picture to force that. Rendering also registers the panel
 * as a covered area, which the destructor withdraws.
 */
#include "gui/framework/dialogs/dialogoverlay.h"

#include "gui/framework/dialogs/coveredareas.h"
#include "storage/images.h"

namespace
{
juce::Rectangle<int> getContentArea (const juce::Component& parent)
{
    juce::Rectangle<int> area;
    for (const auto* child : parent.getChildren())
        if (child->isVisible())
            area = area.getUnion (child->getBoundsInParent());
    return area;
}
} // namespace

void drawDialogPanel (juce::Graphics& g, juce::Rectangle<int> area)
{
    g.fillAll (juce::Colours::black.withAlpha (0.5f));
    juce::Path panel;
    panel.addRoundedRectangle (area.toFloat(), dialogCorner);
    juce::DropShadow (juce::Colours::black.withAlpha ((juce::uint8) 0x90), 10, {}).drawForPath (g, panel);
    g.setColour (juce::Colour (0xff222226));
    g.fillPath (panel);
}

jInvisibleComponent::jInvisibleComponent (jpseudomodaldialog& ownerToUse, juce::Component& hostToCover,
                                          bool shouldFillWindow)
    : owner (ownerToUse), host (&hostToCover), fillsWindow (shouldFillWindow)
{
    setBounds (hostToCover.getLocalBounds());
    hostToCover.addComponentListener (this);
}

jInvisibleComponent::~jInvisibleComponent()
{
    if (host != nullptr)
        host->removeComponentListener (this);
    unregisterOverlaySnapshotArea (*this);
}

void jInvisibleComponent::setDimming (bool shouldDim)
{
    isDimming = shouldDim;
    repaint();
}

void jInvisibleComponent::coverWhatLiesBehind()
{
    if (!panelArea.isEmpty())
        registerOverlaySnapshotArea (*this, panelArea);
}

void jInvisibleComponent::mouseDown (const juce::MouseEvent&) { owner.closeDone(); }

void jInvisibleComponent::paint (juce::Graphics& g)
{
    if (!isDimming)
        return;
    // An empty picture has size 0 and so fails this test, too.
    if (picture.getWidth() != getWidth() || picture.getHeight() != getHeight())
        renderPanel();
    g.setOpacity (1.0f);
    g.drawImageAt (picture, 0, 0);
}

void jInvisibleComponent::renderPanel()
{
    panelArea = getContentArea (*this).expanded (1);
    picture = createBlankImage (getWidth(), getHeight());
    juce::Graphics g (picture);
    drawDialogPanel (g, panelArea);
    coverWhatLiesBehind();
}

void jInvisibleComponent::childBoundsChanged (juce::Component*)
{
    picture = {};
    if (fillsWindow)
    {
        const auto content = getContentArea (*this);
        // Left edge plus right edge repeats the left margin on the right: content from 10 to 310
        // gives a width of 320. The height works the same way.
        setSize (std::max (0, content.getX() + content.getRight()), std::max (0, content.getY() + content.getBottom()));
    }
    repaint();
}

void jInvisibleComponent::componentMovedOrResized (juce::Component& window, bool, bool wasResized)
{
    // An overlay that fills its own window takes its size from its content, so the host's size
    // must not override it.
    if (wasResized && !fillsWindow)
        setBounds (window.getLocalBounds());
}

void jInvisibleComponent::componentBeingDeleted (juce::Component& window)
{
    window.removeComponentListener (this);
    // Cleared before the owner is told, so that the destructor doesn't turn to the host again.
    host = nullptr;
    owner.hostIsGone(); // may delete this
}
