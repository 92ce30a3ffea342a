/*
 * Produces the browser's small artwork: cancel buttons, icons as SVG text and a fallback picture
 * for modules without one. paintBrowser lists jobs, and nothing is drawn until a job's function is
 * called with a gallery. Bitmaps are inked on a canvas of their own first, while SVG icons reach
 * the gallery as text.
 */
#include "paint/hardware.h"
#include "paint/icons.h"
#include "paint/lettering.h"
#include "paint/shared.h"

namespace
{
void paintSign (Gallery& gallery, const juce::String& file, const juce::String& sign, float size,
                const char* colourOfSign)
{
    // Icons lie on a grid of 24 units, so size / 24 makes them fill the canvas: 14 shrinks the
    // path to about 0.58.
    Canvas canvas (size, size);
    auto path = icon (sign);
    path.applyTransform (juce::AffineTransform::scale (size / 24));
    canvas.ink (canvas.shape (path), colour (colourOfSign));
    gallery.picture (file, canvas);
}

/** What the module picker shows of a module that has no picture: a small grey box with a knob. */
void paintNoPicture (Gallery& gallery)
{
    Canvas canvas (72, 48);
    juce::Path box, knob = icon ("knob");
    box.addRoundedRectangle (6, 4, 60, 38, 5);
    const auto cover = canvas.shape (box);
    // The shadow must come before the box, or it would darken it. It sinks 1.65 units and blurs
    // over about 3.8 more, roughly the 6 units left below.
    canvas.standOn (cover, 3);
    canvas.lay (cover, cover.rounded (2.5f, 2), { colour ("3a3b41"), 0, 0.4f });
    // Moved by (24, 11), the 24-unit icon has its middle at (36, 23), the middle of the box.
    knob.applyTransform (juce::AffineTransform::translation (24, 11));
    canvas.ink (canvas.shape (knob), colour ("9a9aa2"));
    gallery.picture ("select_micro_thumb.png", canvas);
}
} // namespace

Paintings paintBrowser()
{
    return { { "shared", "cancel buttons",
               [] (Gallery& gallery)
               {
                   const juce::String name ("ImageButton/ImageButton_Cancel");
                   paintSign (gallery, name + ".png", "clear", 24, "8a8a90");
                   paintSign (gallery, name + "_Hover.png", "clear", 24, "f1f1f1");
                   paintSign (gallery, name + "_Focused.png", "clear", 24, "08d8b0");
                   paintSign (gallery, "icon_delete_discrete.png", "clear", 14, "8a8a90");
               } },
             { "shared", "signs of the browser",
               [] (Gallery& gallery)
               {
                   gallery.text ("ImageButton/ImageButton_SearchIcon.svg", iconAsSvg ("search"));
                   gallery.text ("SVG/CreateIcon.svg", iconAsSvg ("create"));
                   gallery.text ("SVG/ImportIcon.svg", iconAsSvg ("open"));
                   gallery.text ("SVG/SaveIcon.svg", iconAsSvg ("save as new"));
                   // Here the file name is the sign with a capital first letter: "load" becomes
                   // SVG/LoadIcon.svg.
                   for (const auto* sign : { "load", "unfold", "delete" })
                       gallery.text ("SVG/" + juce::String (sign).substring (0, 1).toUpperCase() +
                                         juce::String (sign).substring (1) + "Icon.svg",
                                     iconAsSvg (sign));
                   gallery.text ("SVG/ExportIcon.svg", iconAsSvg ("export"));
               } },
             { "shared", "no picture", paintNoPicture } };
}
