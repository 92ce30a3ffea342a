/*
 * Shows a text with one or two buttons, and can run an action once the player agrees. The
 * constructors estimate the room for the text and size the dialog; paint() then draws the text
 * inside the same margins. Closing is left to the base class, whose afterClose() hook starts the
 * action of askBefore().
 */
#include "gui/framework/dialogs/messagedialogs.h"

#include "gui/framework/control/guiscale.h"
#include "storage/simplearchive.h"

namespace
{
constexpr int mostLines = 100;

juce::Font makeTextFont (double scale) { return juce::Font (15.0f * (float) scale); }

/** Room for a text of any length, in lines of about 300 units. */
juce::Rectangle<int> getTextArea (const juce::String& text, const juce::Font& font, double scale)
{
    // At least 1, as the widths are divided by it.
    const int width = std::max (1, (int) (300 * scale));
    auto lines = text.isEmpty() ? 2.0f : 1.0f;
    // Each paragraph counts as one line plus its width in lines, and one line is spare: 450 wide
    // at scale 1 gives 1 + 1 + 1.5 = 3.5 lines. An empty text has no paragraphs and gets two
    // lines.
    for (const auto& paragraph : juce::StringArray::fromLines (text))
        lines += 1.0f + (float) font.getStringWidth (paragraph) / (float) width;
    return { width, (int) (font.getHeight() * lines) };
}
} // namespace

mindlessMessageDialog::mindlessMessageDialog (juce::Component* host, const jSimpleArchive* archive,
                                              const juce::String& messageToShow, const juce::String& title)
    : jpseudomodaldialog (host, nullptr, archive, title, { { "OK", {} } }, true), message (messageToShow),
      font (makeTextFont (archive != nullptr ? archive->getScale() : getGuiScaling (host)))
{
    // The font is 15 high at scale 1, so its height gives the scale back. The 40 is twice the
    // margin of 20 in paint().
    const auto area = getTextArea (message, font, font.getHeight() / 15.0);
    centreInParent (area.getWidth() + 40, area.getHeight() + 40);
}

void mindlessMessageDialog::mouseDown (const juce::MouseEvent&) { closeDone(); }

void mindlessMessageDialog::paint (juce::Graphics& g)
{
    g.setColour (findColour (juce::Label::textColourId));
    g.setFont (font);
    g.drawFittedText (message, getLocalBounds().reduced (20), juce::Justification::centred, mostLines, 1.0f);
}

mindlessQuestionDialog::mindlessQuestionDialog (juce::Component* host, genericlistener* listener,
                                                const jSimpleArchive* archive, const juce::String& questionToAsk,
                                                const juce::String& title, const Button& first, const Button& second)
    : jpseudomodaldialog (host, listener, archive, title, { first, second }, true), question (questionToAsk),
      font (makeTextFont (archive != nullptr ? archive->getScale() : getGuiScaling (host)))
{
    // The 180 and 100 are twice the margins of 90 and 50 in paint(); change them together.
    const auto area = getTextArea (question, font, font.getHeight() / 15.0);
    centreInParent (area.getWidth() + 180, area.getHeight() + 100);
}

void mindlessQuestionDialog::paint (juce::Graphics& g)
{
    g.setColour (juce::Colours::white);
    g.setFont (font);
    g.drawFittedText (question, getLocalBounds().reduced (90, 50), juce::Justification::centred, mostLines, 1.0f);
}

namespace
{
constexpr auto goAhead = "go ahead";

class QuestionBefore : public mindlessQuestionDialog
{
public:
    QuestionBefore (juce::Component* host, const jSimpleArchive* archive, const juce::String& text,
                    const juce::String& title, const juce::String& label, std::function<void()> whatToDo)
        : mindlessQuestionDialog (host, nullptr, archive, text, title, { label, goAhead }, { "Cancel", {} }),
          action (std::move (whatToDo))
    {
    }

    // The result of the pressed button comes as the first value. "Cancel" brings an empty one and
    // "Done" none, so neither starts the action.
    void afterClose (const juce::String&, const juce::var& answer, const juce::var&, const juce::var&) override
    {
        // The action is moved out before it runs, so it survives even if it deletes this dialog.
        // It mustn't be empty, or the call throws.
        if (answer == juce::var (goAhead))
            std::exchange (action, {})();
    }

private:
    std::function<void()> action;
};
} // namespace

// The button needs a label other than "Close": that one, which also replaces an empty label,
// closes with "Done", and the action wouldn't run. The reference is good until the dialog closes
// and deletes itself.
jpseudomodaldialog& askBefore (juce::Component* host, const jSimpleArchive* archive, const juce::String& question,
                               const juce::String& title, const juce::String& button, std::function<void()> action)
{
    return *new QuestionBefore (host, archive, question, title, button, std::move (action));
}
