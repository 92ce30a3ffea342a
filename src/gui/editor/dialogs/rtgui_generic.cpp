/*
 * Shows the picture, text and progress of a circuit, all of which it fetches from the listener. A
 * refreshCommand leads through handleCommandMessage to refresh, which asks for each part, has
 * layOut compute the areas and the size, and repaints. paint relies on what layOut left behind, so
 * changed content needs a new layout first. On closing, beforeClose reports the result to the same
 * listener.
 */
#include "gui/editor/dialogs/rtgui_generic.h"

#include "gui/framework/control/guiscale.h"
#include "gui/framework/dialogs/progressbar.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchive.h"

rtgui_generic::rtgui_generic (juce::Component* parent, genericlistener* listener, const jSimpleArchive* archive,
                              const juce::String& nameOfCircuit, const juce::String& button1,
                              const juce::String& button2, const juce::String& button3)
    : jpseudomodaldialog (parent, nullptr, archive, {},
                          { { button1, button1 }, { button2, button2 }, { button3, button3 } }),
      id (nameOfCircuit), teller (listener), pictures (archive != nullptr ? archive : getDefaultGuiArchive()),
      scale (archive != nullptr ? archive->getScale() : getGuiScaling (this))
{
    setTitleBarAndButtonsHidden (true, false); // it has no title
    // A provisional size: nothing is asked for until the first refreshCommand arrives.
    centreInParent (scaled (600), scaled (30));
}

// What it shows
void rtgui_generic::handleCommandMessage (int commandId)
{
    if (commandId == refreshCommand)
        refresh();
    else
        jpseudomodaldialog::handleCommandMessage (commandId);
}

juce::var rtgui_generic::askFor (const juce::String& what)
{
    // Without a listener the answer is void, which reads as an empty string, so text, picture and
    // bar are all left out.
    return teller != nullptr ? teller->ask ("RTGUI", id, what) : juce::var();
}

void rtgui_generic::refresh()
{
    text = askFor ("TEXT").toString();
    // The image is loaded only when its name changes, not at each refresh of the progress. Without
    // an archive it stays invalid, and layOut and paint pass over it.
    if (const auto name = askFor ("IMAGE").toString(); name != pictureName)
    {
        pictureName = name;
        picture = pictures != nullptr ? pictures->loadImage (name) : juce::Image();
    }
    shownProgress.header = askFor ("PROGRESS_HEADER").toString();
    // An empty header hides the bar, and then the other values aren't asked for and keep their
    // last state.
    if (shownProgress.header.isNotEmpty())
    {
        shownProgress.value = askFor ("PROGRESS_VALUE");
        shownProgress.from = askFor ("PROGRESS_FROM");
        shownProgress.to = askFor ("PROGRESS_TO");
        shownProgress.unit = askFor ("PROGRESS_UNIT").toString();
    }
    layOut();
    repaint();
}

/** Picture, text and progress stand below each other, and the dialog is as large as they are. */
void rtgui_generic::layOut()
{
    const int gap = scaled (15);
    // y is the lower end of what has been placed so far. At scale 1, without a picture and with
    // text 40 high, the text stands at 30 to 70, the header at 100 to 115 and the bar at 125 to
    // 146, and the dialog becomes 161 high.
    int width = scaled (600), textWidth = scaled (540), y = gap;
    if (picture.isValid())
    {
        // A wide picture sets the widths: 400 pixels at scale 1 give text of 460 in a dialog of
        // 520. Up to 250 the usual 540 and 600 remain.
        if (picture.getWidth() > scaled (250))
        {
            textWidth = picture.getWidth() + scaled (60);
            width = picture.getWidth() + scaled (120);
        }
        y = gap + picture.getHeight();
    }

    if (text.isNotEmpty())
    {
        juce::AttributedString words (text);
        words.setFont (juce::Font (15.0f * (float) scale));
        words.setColour (findColour (juce::ComboBox::textColourId));
        words.setJustification (juce::Justification::centredTop);
        layout.createLayout (words, (float) textWidth);
        // Rounded up, so that a fraction of a pixel doesn't cut the last line.
        textArea = { (width - textWidth) / 2, y + gap, textWidth, (int) std::ceil (layout.getHeight()) };
        y = textArea.getBottom() + gap;
    }

    if (shownProgress.header.isNotEmpty())
    {
        headerArea = { scaled (30), y + gap, textWidth, gap };
        barArea = { scaled (30), headerArea.getBottom() + scaled (10), textWidth, scaled (21) };
        y = barArea.getBottom();
    }
    y += gap;

    // A refresh that needs the same size leaves the dialog where it is.
    if (getWidth() != width || getHeight() != y)
        centreInParent (width, y);
}

void rtgui_generic::paint (juce::Graphics& g)
{
    // The same 15 as the gap in layOut; both have to change together.
    if (picture.isValid())
        g.drawImageAt (picture, (getWidth() - picture.getWidth()) / 2, scaled (15));
    if (text.isNotEmpty())
        layout.draw (g, textArea.toFloat());
    if (shownProgress.header.isNotEmpty())
        paintProgress (g);
}

void rtgui_generic::paintProgress (juce::Graphics& g) const
{
    const auto& p = shownProgress;
    // From 0 to 200, a value of 50 gives 0.25, and values outside the range stop at its ends. A
    // falling range works too: from 100 to 0, 75 gives 0.25. Equal ends would divide by zero, so
    // the bar is then full above them and else empty.
    const auto fraction =
        p.from != p.to ? juce::jlimit (0.0, 1.0, (p.value - p.from) / (p.to - p.from)) : (p.value > p.from ? 1.0 : 0.0);
    const auto colour = findColour (juce::ComboBox::textColourId);

    g.setColour (colour);
    g.setFont (15.0f * (float) scale);
    g.drawText (p.header, headerArea, juce::Justification::bottomLeft);

    paintProgressBar (g, barArea, fraction);
    // Set again, because the bar was painted with the same graphics context in between.
    g.setColour (colour);
    g.drawText (describeProgress (fraction, p.value, p.unit), barArea, juce::Justification::centred);
}

// How it ends
void rtgui_generic::beforeClose (const juce::String& result, const juce::var& value1, const juce::var&,
                                 const juce::var&)
{
    // A string in value1 takes precedence over the result.
    if (teller != nullptr)
        teller->say ("RTGUI", id, value1.isString() ? value1 : juce::var (result),
                     isClosedByCircuit ? juce::var ("async") : juce::var (""));
}
