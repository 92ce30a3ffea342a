/*
 * Turns short line drawings, kept as text in a table, into filled outlines. icon looks up the
 * text, reads it command by command into one path for lines and one for dots, strokes the lines
 * and adds the dots as they are. iconAsSvg wraps that outline in an SVG document.
 */
#include "paint/icons.h"

#include <map>

namespace
{
constexpr float pen = 2.0f;

/** Lines and circles as a draughtsman would put them down: "M 12 4 L 12 15", "O x y radius", "* x y radius" for a dot.
 */
const std::map<juce::String, const char*> drawings{
    { "save", "M 12 3.5 L 12 14 M 7.5 10 L 12 14.5 L 16.5 10 M 4 15.5 L 4 20 L 20 20 L 20 15.5" },
    { "save as new", "M 12 3 L 12 12.5 M 7.2 7.8 L 16.8 7.8 M 4 15.5 L 4 20 L 20 20 L 20 15.5" },
    { "export", "M 13 4 L 20 4 L 20 11 M 19.5 4.5 L 11 13 M 9.5 6 L 4 6 L 4 20 L 18 20 L 18 14.5" },
    { "tuner", "M 8 3.5 L 8 9.5 L 9.2 12.2 L 12 13.5 L 14.8 12.2 L 16 9.5 L 16 3.5 M 12 13.5 L 12 20.5" },
    { "open", "M 12 14.5 L 12 4 M 7.5 8.5 L 12 4 L 16.5 8.5 M 4 15.5 L 4 20 L 20 20 L 20 15.5" },
    { "clear", "M 5.5 5.5 L 18.5 18.5 M 18.5 5.5 L 5.5 18.5" },
    { "gig", "M 4.5 19 L 4.5 5 M 9.5 19 L 9.5 9.5 M 14.5 19 L 14.5 5 M 19.5 19 L 19.5 12" },
    { "options", "M 3.5 6 L 6.6 6 M 11.4 6 L 20.5 6 O 9 6 2.4 M 3.5 12 L 12.6 12 M 17.4 12 L 20.5 12 O 15 12 2.4 "
                 "M 3.5 18 L 5.1 18 M 9.9 18 L 20.5 18 O 7.5 18 2.4" },
    { "guide",
      "M 5 3.5 L 16 3.5 L 19 6.5 L 19 20.5 L 5 20.5 L 5 3.5 M 8.8 9 L 15.2 9 M 8.8 13 L 15.2 13 M 8.8 17 L 13 17" },
    { "about", "O 12 12 8.6 M 12 11.5 L 12 16.5 * 12 7.9 1.35" },
    { "add", "M 12 4.5 L 12 19.5 M 4.5 12 L 19.5 12" },
    { "next", "M 9 5 L 16 12 L 9 19" },
    { "previous", "M 15 5 L 8 12 L 15 19" },
    { "guitar", "O 8.2 15.8 5 * 8.2 15.8 1.4 M 11.9 12.1 L 20 4 M 18 3.2 L 20.8 6" },
    { "search", "O 10.5 10.5 6.3 M 15.3 15.3 L 20.5 20.5" },
    { "create",
      "M 6 3.5 L 14 3.5 L 19 8.5 L 19 20.5 L 5 20.5 L 5 3.5 L 6 3.5 M 12 9.5 L 12 17 M 8.3 13.2 L 15.7 13.2" },
    { "delete", "M 4 6.5 L 20 6.5 M 9 6 L 9 3.5 L 15 3.5 L 15 6 M 6 7 L 7 20.5 L 17 20.5 L 18 7 M 10.2 11 L 10.2 16.5 "
                "M 13.8 11 L 13.8 16.5" },
    { "unfold", "M 5 9 L 12 16 L 19 9" },
    { "load", "M 8 4.5 L 19 12 L 8 19.5 L 8 4.5" },
    { "knob", "O 12 13 7.5 M 12 13 L 12 6.5" },
};

} // namespace

juce::Path icon (const juce::String& name)
{
    const auto found = drawings.find (name);
    if (found == drawings.end())
        return {};

    juce::Path lines, dots;
    // The reading pointer below points into this string, which must live until the last command is
    // read.
    const juce::String drawing (found->second);
    auto text = drawing.getCharPointer();
    const auto next = [&]
    {
        text = text.findEndOfWhitespace();
        return (float) juce::CharacterFunctions::readDoubleValue (text);
    };
    while (!text.isEmpty())
    {
        const auto command = text.getAndAdvance();
        if (command == ' ')
            continue;
        // Each call moves on past one number. Two declarations fix that x is read before y; as
        // arguments of one call their order would be open.
        const auto x = next(), y = next();
        // A run of lines must start with M. Whatever is neither M nor L is taken for a circle with
        // a third number, and only the star goes to the dots.
        if (command == 'M')
            lines.startNewSubPath (x, y);
        else if (command == 'L')
            lines.lineTo (x, y);
        else
        {
            const auto radius = next();
            (command == '*' ? dots : lines).addEllipse (x - radius, y - radius, 2 * radius, 2 * radius);
        }
    }
    juce::Path outline;
    // Stroking replaces what the outline held, so the dots are added afterwards; among the lines a
    // dot would become a ring. The 8 has curves split more finely, which keeps them smooth when
    // enlarged.
    juce::PathStrokeType (pen, juce::PathStrokeType::curved, juce::PathStrokeType::rounded)
        .createStrokedPath (outline, lines, {}, 8);
    outline.addPath (dots);
    return outline;
}

// An unknown name gives an empty square and no error.
juce::String iconAsSvg (const juce::String& name)
{
    // JUCE writes a path as SVG does, but for small letters where the places are absolute. The empty square keeps the
    // margins: the program fits what is drawn into the control.
    return "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"24\" height=\"24\" viewBox=\"0 0 24 24\">"
           "<rect width=\"24\" height=\"24\" fill=\"none\"/><path fill=\"#000000\" d=\"" +
           icon (name).toString().toUpperCase() + "\"/></svg>\n";
}
