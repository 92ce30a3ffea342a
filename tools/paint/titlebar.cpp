/*
 * Draws the title bar's background, tabs and signs, along with the wizard's title and the buttons
 * for adding things. paintTitleBar returns named jobs, and a job writes its files when it is
 * called with a gallery. Tabs and the add button go through forEachState, which calls one painter
 * for each look and supplies the matching file ending. Colours shared by these pictures stand at
 * the top as hex text and become light through colour() at the point of use.
 */
#include "paint/hardware.h"
#include "paint/icons.h"
#include "paint/lettering.h"
#include "paint/shared.h"

namespace
{
// The colours of lists, menus and dialogs.
constexpr auto ground = "13131c", teal = "08d8b0", onInk = "04211c", text = "c9c9cc", bright = "f1f1f1";

// A corner of 0 gives a plain rectangle, which the background uses for its fill, its edges and its
// scale.
juce::Path rounded (Area area, float corner)
{
    juce::Path path;
    path.addRoundedRectangle (area, corner);
    return path;
}

/** 750 x 74: below the first row runs the signal's way, from the input to the output. */
void paintGround (Gallery& gallery)
{
    Canvas canvas (750, 74);
    const auto whole = canvas.wholeArea();
    canvas.layEach (canvas.shape (rounded (whole, 0)), canvas.field (whole),
                    [] (float, float y) -> Material {
                        // No metal and no gloss means that nothing is mirrored, so only the
                        // gradient shows. Its ends lie outside the picture, at -8 and 78, so the
                        // colour is already changing at the top edge.
                        return { mix (colour ("24242a"), colour (ground), smoothStep (-8, 78, y)), 0, 1, 0 };
                    });
    canvas.ink (canvas.shape (rounded (whole.withHeight (1), 0)), colour ("ffffff"), 0.045f);
    // The last unit, 73 to 74, becomes a black line; an empty Rgb is black.
    canvas.ink (canvas.shape (rounded (whole.withTop (73), 0)), {});

    // The last argument, 0, makes the line begin at x = 15. paintTab leaves it out and has its
    // names centred on x.
    const auto name = placeLine (setLine ("corvane", "LeagueSpartan-Bold", 21), 15, 25.5f, 0);
    canvas.ink (canvas.shape (name), colour ("f1ede4"));
    // The dot stands on the baseline like a full stop: 23.1 + 2.4 = 25.5. Measuring from the right
    // edge of the name keeps the gap at 1.8 if the lettering changes.
    canvas.ink (disc (canvas, { name.getBounds().getRight() + 4.2f, 23.1f }, 2.4f), colour (teal));
    // The scale beside the gauge of the processor's load.
    for (int i = 0; i < 5; ++i)
        canvas.ink (canvas.shape (rounded (
                        { i % 2 == 0 ? 732.5f : 734.5f, 7.6f + 5 * (float) i, i % 2 == 0 ? 4.0f : 2.0f, 0.8f }, 0)),
                    colour (text), 0.6f);
    // This is the colour of ground again, written as a juce::Colour; a change to one has to be
    // repeated in the other to keep them equal.
    gallery.photo ("TitleBar/ground.png", canvas, juce::Colour (0xff13131c));
}

/** The name at the top of the cloning wizard, on black. The first 40 pixels lie beyond the edge of the page. */
void paintWizardTitle (Gallery& gallery)
{
    Canvas canvas (301, 44);
    // Starts at 56, which is 16 units inside the visible part of the page.
    const auto name = placeLine (setLine ("rig mirror", "LeagueSpartan-Bold", 27), 56, 30, 0);
    canvas.ink (canvas.shape (name), colour ("f1ede4"));
    gallery.picture ("wizard_title.png", canvas);
}

// The looks of a button; forEachState ties each one to a file ending.
enum class State
{
    off,
    hover,
    on
};

// Calls paint three times before it returns, so callers can pass lambdas that refer to their own
// locals. The ending includes the extension: "Amps" becomes Amps.png, Amps_Hover.png and
// Amps_On.png.
void forEachState (const std::function<void (State, const char* ending)>& paint)
{
    paint (State::off, ".png");
    paint (State::hover, "_Hover.png");
    paint (State::on, "_On.png");
}

/** A flat button that lights up teal when its view is shown. */
void layTab (Canvas& canvas, Area area, State state)
{
    const auto cover = canvas.shape (rounded (area, 4));
    if (state == State::on)
    {
        const auto top = colour ("1ae6be"), bottom = colour ("05b293");
        // Used just for its bounds in pixels, which are the rows to go through.
        const auto painted = canvas.field (area);
        for (auto row = painted.pixels.getY(); row < painted.pixels.getBottom(); ++row)
        {
            // One call of ink takes a single colour, so the gradient is laid row by row. Cutting
            // the rows out of the finished cover keeps the rounded corners and their soft edges.
            auto line = cover.within (painted.pixels.withY (row).withHeight (1));
            // Goes from 0 in the first row to just under 1 in the last: with 48 rows, row 24 gives
            // 0.5 and row 47 gives 0.98.
            const auto part = (float) (row - painted.pixels.getY()) / (float) painted.pixels.getHeight();
            canvas.ink (line, mix (top, bottom, part));
        }
    }
    else
        canvas.ink (cover, colour ("ffffff"), state == State::hover ? 0.14f : 0.07f);
}

/** A tab that counts what is behind it has a small ring where the program writes the number: nothing yet. */
void paintTab (Gallery& gallery, const juce::String& name, float width, float middleOfName, bool isCounted)
{
    forEachState (
        [&] (State state, const char* ending)
        {
            Canvas canvas (width, 24);
            layTab (canvas, canvas.wholeArea(), state);
            // The caller chooses the middle, because a counted tab needs its name left of centre
            // to make room for the ring.
            const auto label = placeLine (setLine (name, "Inter-SemiBold", 10), middleOfName, 15.6f);
            canvas.ink (canvas.shape (label), colour (state == State::on      ? onInk
                                                      : state == State::hover ? bright
                                                                              : text));
            if (isCounted)
            {
                juce::Path ring;
                // The ring's centre keeps 12 units from the right edge: in a tab 67 wide it spans
                // 52 to 58.
                ring.addEllipse (Area (6, 6).withCentre ({ width - 12, 12 }));
                canvas.ink (canvas.line (ring, 1.1f), colour (state == State::on ? onInk : text),
                            state == State::on ? 0.5f : 0.3f);
            }
            gallery.picture ("TitleBar/" + name + ending, canvas);
        });
}

void paintAddButton (Gallery& gallery)
{
    forEachState (
        [&] (State state, const char* ending)
        {
            Canvas canvas (26, 24);
            const auto cover = canvas.shape (rounded (canvas.wholeArea(), 4));
            canvas.ink (cover, colour (teal), state == State::off ? 0.16f : state == State::hover ? 0.30f : 1.0f);
            auto plus = icon ("add");
            // Centres the sign: 24 units become 16.8, which leaves 4.6 on either side of the 26
            // and 3.6 above and below in the 24.
            plus.applyTransform (juce::AffineTransform::scale (0.70f).translated (4.6f, 3.6f));
            // When the button is on, its ground is solid teal and a teal sign would vanish, so the
            // sign turns dark.
            canvas.ink (canvas.shape (plus), colour (state == State::on ? onInk : teal));
            gallery.picture (juce::String ("TitleBar/Add") + ending, canvas);
        });
}

/** The button of the views through which modules are added; shown at half its size. */
void paintAddDevice (Gallery& gallery)
{
    // One row of the table below: the file ending, two colours as hex text, and the opacity of the
    // disc.
    struct Look
    {
        const char* ending;
        const char* ring;
        const char* sign;
        float fill;
    };
    for (const auto& look :
         { Look{ ".png", "3b3b45", "6a6a75", 0.010f }, Look{ "_Light.png", "8a8a90", "c9c9cc", 0.030f },
           Look{ "_Hover.png", teal, teal, 0.05f }, Look{ "_Focused.png", teal, onInk, 1 } })
    {
        Canvas canvas (112, 112);
        const Place centre (56, 56);
        // A fill of exactly 1 also changes the colour: the focused button is solid teal, while the
        // others get a faint white veil.
        canvas.ink (disc (canvas, centre, 46), look.fill == 1 ? colour (teal) : colour ("ffffff"), look.fill);
        juce::Path ring;
        ring.addEllipse (Area (92, 92).withCentre (centre));
        canvas.ink (canvas.line (ring, 4), colour (look.ring));
        auto plus = icon ("add");
        // The order matters: the sign's middle moves to the origin, then it grows to 62.4 units
        // around that point, and only then does it go to the centre of the button. Scaling first
        // would leave it off centre.
        plus.applyTransform (juce::AffineTransform::translation (-12, -12).scaled (2.6f).translated (centre));
        canvas.ink (canvas.shape (plus), colour (look.sign));
        gallery.picture (juce::String ("ImageButton/ImageButton_add_device") + look.ending, canvas);
    }
}
} // namespace

Paintings paintTitleBar()
{
    Paintings result{ { "shared", "title bar", paintGround },
                      { "shared", "title of the wizard", paintWizardTitle },
                      { "shared", "add button", paintAddButton },
                      { "shared", "add device", paintAddDevice } };
    // The job runs after this function has returned, so it copies its values; name is copied as a
    // pointer and must lead to a literal.
    const auto addTab = [&] (const char* name, float width, float middleOfName, bool isCounted = false)
    {
        result.push_back ({ "shared", juce::String ("tab ") + name,
                            [=] (Gallery& gallery) { paintTab (gallery, name, width, middleOfName, isCounted); } });
    };
    // In these tabs the name is centred on 25, not on 33.5, to leave the right side to the ring.
    for (const auto* name : { "Stomps", "Amps", "Effects" })
        addTab (name, 67, 25, true);
    // Without a ring the name sits in the true middle, half of the width: 41 / 2 = 20.5, and 47 /
    // 2 = 23.5 below.
    addTab ("Input", 41, 20.5f);
    addTab ("Output", 47, 23.5f);
    result.push_back ({ "shared", "signs of the title bar",
                        [] (Gallery& gallery)
                        {
                            // One job writes ten files, as text and not as pixels. A name here is
                            // both the key of the icon and the name of its file, so it has to be
                            // one that iconAsSvg knows.
                            for (const auto* name : { "save", "clear", "gig", "options", "guide", "about", "previous",
                                                      "next", "guitar", "tuner" })
                                gallery.text ("TitleBar/" + juce::String (name) + ".svg", iconAsSvg (name));
                        } });
    result.push_back ({ "shared", "clear a search",
                        [] (Gallery& gallery)
                        {
                            Canvas canvas (12, 12);
                            auto cross = icon ("clear");
                            // Half of 24 units fills the canvas of 12 exactly, so no shift is
                            // needed.
                            cross.applyTransform (juce::AffineTransform::scale (0.5f));
                            canvas.ink (canvas.shape (cross), colour (bright));
                            gallery.picture ("titlegui_clear.png", canvas);
                        } });
    return result;
}
