#include "gui/framework/dialogs/filechoosers.h"

#include "gui/framework/control/guiscale.h"
#include "gui/framework/control/windowevents.h"
#include "gui/framework/dialogs/dialogoverlay.h"

#include <algorithm>

namespace
{
const juce::Identifier dressed ("DRESSED");

/** What lies between a file chooser and the window. It goes with the chooser. */
class FileChooserShade : public juce::Component, private juce::ComponentListener
{
public:
    explicit FileChooserShade (juce::Component& chooserToShow) : chooser (chooserToShow)
    {
        auto& window = *chooser.getParentComponent();
        setAlwaysOnTop (chooser.isAlwaysOnTop());
        setBounds (window.getLocalBounds());
        window.addAndMakeVisible (this, window.getIndexOfChildComponent (&chooser));
        chooser.addComponentListener (this);
    }

    void paint (juce::Graphics& g) override
    {
        const auto area = chooser.getBoundsInParent().expanded (10);
        drawDialogPanel (g, area);
        g.setColour (juce::Colours::white.withAlpha (0.2f));
        g.drawRoundedRectangle (area.toFloat().reduced (0.5f), dialogCorner, 1);
    }

private:
    void componentMovedOrResized (juce::Component&, bool, bool) override { repaint(); }
    void componentBeingDeleted (juce::Component&) override { delete this; }

    juce::Component& chooser;
};

/** Whoever saves a file can type its name at once. Escape closes the chooser there, too. */
void prepareNameField (juce::Component& part)
{
    const auto* const browser = dynamic_cast<juce::FileBrowserComponent*> (part.getParentComponent());
    if (auto* const name = dynamic_cast<juce::TextEditor*> (&part); name != nullptr && browser != nullptr)
    {
        name->onEscapeKey = [name]
        { name->findParentComponentOfClass<juce::FileChooserDialogBox>()->exitModalState(); };
        if (browser->isSaveMode())
        {
            name->grabKeyboardFocus();
            name->selectAll();
        }
    }
    for (auto* const child : part.getChildren())
        prepareNameField (*child);
}
} // namespace

void dressFileChoosers (juce::Component& parent, double scale)
{
    constexpr double width = 620, height = 520; // with a little air around it
    const auto factor = (float) std::min ({ scale, parent.getWidth() / width, parent.getHeight() / height });
    const auto centre = parent.getLocalBounds().getCentre();
    for (auto* const child : juce::Array<juce::Component*> (parent.getChildren()))
    {
        if (dynamic_cast<juce::FileChooserDialogBox*> (child) == nullptr || child->getProperties().contains (dressed))
            continue;
        child->getProperties().set (dressed, true);
        setGuiScalingOfTree (*child, 1.0);
        child->setTransform (juce::AffineTransform::scale (factor, factor, (float) centre.x, (float) centre.y));
        new FileChooserShade (*child);
        juce::MessageManager::callAsync ( // JUCE gives it its size and place after this
            [chooser = juce::Component::SafePointer (child), centre]
            {
                WindowEvents::deliver(); // the menu that opened it gives the keyboard back to what had it before
                if (chooser == nullptr)
                    return;
                chooser->setCentrePosition (centre);
                prepareNameField (*chooser);
            });
    }
}
