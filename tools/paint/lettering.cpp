/*
 * Turns text into outlines with HarfBuzz, and fonts into typefaces that JUCE can use. Both ways
 * get a font from openFont, which keeps it open for the whole run, and let drawGlyph append glyphs
 * to an Outline through the callbacks in pen(). setLine shapes a whole line at a given size;
 * makeTypeface takes glyphs singly and finds their kerning by shaping pairs. setSubtitle and
 * placeLine then work on finished paths, whose baseline lies at y = 0.
 */
#include "paint/lettering.h"

#include <hb-ot.h>
#include <hb.h>

#include <iostream>
#include <map>
#include <memory>
#include <mutex>

namespace
{
// Gathers glyphs in one path, in the font's units; HarfBuzz hands it to the callbacks as the
// untyped data pointer. Fonts count y upwards and JUCE downwards, so the callbacks negate it: a
// point 700 above the baseline becomes -700.
struct Outline
{
    juce::Path path;
    float x = 0, y = 0; ///< where the glyph stands

    static void moveTo (hb_draw_funcs_t*, void* data, hb_draw_state_t*, float toX, float toY, void*)
    {
        auto& o = *static_cast<Outline*> (data);
        o.path.startNewSubPath (o.x + toX, -o.y - toY);
    }
    static void lineTo (hb_draw_funcs_t*, void* data, hb_draw_state_t*, float toX, float toY, void*)
    {
        auto& o = *static_cast<Outline*> (data);
        o.path.lineTo (o.x + toX, -o.y - toY);
    }
    static void quadraticTo (hb_draw_funcs_t*, void* data, hb_draw_state_t*, float cx, float cy, float toX, float toY,
                             void*)
    {
        auto& o = *static_cast<Outline*> (data);
        o.path.quadraticTo (o.x + cx, -o.y - cy, o.x + toX, -o.y - toY);
    }
    static void cubicTo (hb_draw_funcs_t*, void* data, hb_draw_state_t*, float ax, float ay, float bx, float by,
                         float toX, float toY, void*)
    {
        auto& o = *static_cast<Outline*> (data);
        o.path.cubicTo (o.x + ax, -o.y - ay, o.x + bx, -o.y - by, o.x + toX, -o.y - toY);
    }
    static void close (hb_draw_funcs_t*, void* data, hb_draw_state_t*, void*)
    {
        static_cast<Outline*> (data)->path.closeSubPath();
    }
};

// Made once, by whichever thread comes first, and kept until the program ends. Being immutable, it
// can serve several threads at a time; all that differs between them is in the Outline.
hb_draw_funcs_t* pen()
{
    static auto* const functions = []
    {
        auto* made = hb_draw_funcs_create();
        hb_draw_funcs_set_move_to_func (made, Outline::moveTo, nullptr, nullptr);
        hb_draw_funcs_set_line_to_func (made, Outline::lineTo, nullptr, nullptr);
        hb_draw_funcs_set_quadratic_to_func (made, Outline::quadraticTo, nullptr, nullptr);
        hb_draw_funcs_set_cubic_to_func (made, Outline::cubicTo, nullptr, nullptr);
        hb_draw_funcs_set_close_path_func (made, Outline::close, nullptr, nullptr);
        hb_draw_funcs_make_immutable (made);
        return made;
    }();
    return functions;
}

void drawGlyph (hb_font_t* font, hb_codepoint_t glyph, Outline& outline)
{
#if HB_VERSION_ATLEAST(7, 0, 0) // it has another name there
    hb_font_draw_glyph (font, glyph, pen(), &outline);
#else
    hb_font_get_glyph_shape (font, glyph, pen(), &outline);
#endif
}

struct CloseFont
{
    void operator() (hb_font_t* font) const { hb_font_destroy (font); }
};

// The cache owns the font, so callers must not destroy it. The lock covers only finding and
// opening it; they go on using it without the lock, which works because it was made immutable.
hb_font_t* openFont (const juce::String& name)
{
    static std::mutex mutex;
    static std::map<juce::String, std::unique_ptr<hb_font_t, CloseFont>> fonts; // open until the program ends
    const std::scoped_lock lock (mutex);
    auto& font = fonts[name];
    if (font == nullptr)
    {
        auto* blob = hb_blob_create_from_file (fontFile (name).getFullPathName().toRawUTF8());
        auto* face = hb_face_create (blob, 0);
        font.reset (hb_font_create (face));
        hb_font_make_immutable (font.get());
        hb_face_destroy (face); // the font holds them now
        hb_blob_destroy (blob);
    }
    return font.get();
}
} // namespace

juce::File fontFile (const juce::String& name)
{
    // Searched once, at the first call. A name must match the file's exactly, and the first match
    // wins.
    static const auto all = juce::File ("/usr/share/fonts").findChildFiles (juce::File::findFiles, true, "*.otf;*.ttf");
    for (const auto& file : all)
        if (file.getFileNameWithoutExtension() == name)
            return file;
    std::cerr << "The font " << name << " isn't installed: ./run and ./test install all that are needed.\n";
    std::exit (1);
}

juce::String programCharacters()
{
    constexpr std::pair<juce::juce_wchar, juce::juce_wchar> ranges[]{
        { ' ', '~' }, { 0xa0, 0x21b }, { 0x370, 0x52f }, { 0x1e00, 0x1eff }
    };
    juce::String text;
    for (const auto& [first, last] : ranges)
        for (auto c = first; c <= last; ++c)
            text << juce::String::charToString (c);
    return text + juce::String::fromUTF8 ("–—‘’“”•…€Ω←↑→↓−∞♭♯");
}

juce::ReferenceCountedObjectPtr<juce::CustomTypeface> makeTypeface (const juce::String& fontName,
                                                                    const juce::String& characters)
{
    auto* font = openFont (fontName);
    hb_font_extents_t extents;
    hb_font_get_h_extents (font, &extents);
    // The descender is negative, so the difference is the whole height: 950 and -250 give 1/1200,
    // and the ascent below becomes 0.79.
    const auto scale = 1 / (float) (extents.ascender - extents.descender); // JUCE's typefaces are one line high

    juce::ReferenceCountedObjectPtr<juce::CustomTypeface> typeface (new juce::CustomTypeface());
    const auto family = fontName.upToFirstOccurrenceOf ("-", false, false);
    typeface->setCharacteristics (family, fontName.fromFirstOccurrenceOf ("-", false, false),
                                  (float) extents.ascender * scale, '?');

    std::map<juce::juce_wchar, hb_codepoint_t> glyphs;
    const auto widthOf = [&] (const juce::String& text)
    {
        auto* buffer = hb_buffer_create();
        hb_buffer_add_utf8 (buffer, text.toRawUTF8(), -1, 0, -1);
        hb_buffer_guess_segment_properties (buffer);
        // Contextual alternates would swap glyphs and so change the width for reasons other than
        // kerning.
        const hb_feature_t plain{ HB_TAG ('c', 'a', 'l', 't'), 0, 0, (unsigned) -1 };
        hb_shape (font, buffer, &plain, 1);
        unsigned count = 0;
        const auto* positions = hb_buffer_get_glyph_positions (buffer, &count);
        float width = 0;
        for (unsigned i = 0; i < count; ++i)
            width += (float) positions[i].x_advance;
        hb_buffer_destroy (buffer);
        return width * scale;
    };
    for (auto text = characters.getCharPointer(); !text.isEmpty(); ++text)
    {
        hb_codepoint_t glyph = 0;
        if (!hb_font_get_nominal_glyph (font, (hb_codepoint_t) *text, &glyph))
            continue;
        Outline outline;
        drawGlyph (font, glyph, outline);
        outline.path.applyTransform (juce::AffineTransform::scale (scale));
        typeface->addGlyph (*text, outline.path, (float) hb_font_get_glyph_h_advance (font, glyph) * scale);
        glyphs[*text] = glyph;
    }
    // Each ordered pair of ASCII characters is shaped, up to 95 * 95 = 9025 of them with
    // programCharacters(). Without the bound the other letters would multiply that many times
    // over.
    for (const auto& [first, glyph] : glyphs)
        for (const auto& [second, next] : glyphs)
            if (first < 0x7f && second < 0x7f)
            {
                const auto apart =
                    (float) (hb_font_get_glyph_h_advance (font, glyph) + hb_font_get_glyph_h_advance (font, next));
                const auto kerned = widthOf (juce::String::charToString (first) + juce::String::charToString (second));
                // With a scale of 1/1200, a pair that is 1340 wide instead of 1400 gets -0.05.
                if (const auto closer = kerned - apart * scale; std::abs (closer) > 0.0005f)
                    typeface->addKerningPair (first, second, closer);
            }
    return typeface;
}

juce::Path setLine (const juce::String& text, const juce::String& fontName, float size, float spacing)
{
    auto* font = openFont (fontName);
    auto* buffer = hb_buffer_create();
    hb_buffer_add_utf8 (buffer, text.toRawUTF8(), -1, 0, -1);
    hb_buffer_guess_segment_properties (buffer);
    // Letters with extra spacing must stay apart, so ligatures are turned off for them; without
    // spacing the count of 0 makes HarfBuzz ignore this feature.
    const hb_feature_t noLigatures{ HB_TAG ('l', 'i', 'g', 'a'), 0, 0, (unsigned) -1 };
    hb_shape (font, buffer, &noLigatures, spacing != 0 ? 1 : 0);

    unsigned count = 0;
    const auto* glyphs = hb_buffer_get_glyph_infos (buffer, &count);
    const auto* positions = hb_buffer_get_glyph_positions (buffer, &count);
    const auto unitsAnEm = (float) hb_face_get_upem (hb_font_get_face (font));
    Outline outline;
    float x = 0;
    for (unsigned i = 0; i < count; ++i)
    {
        outline.x = x + (float) positions[i].x_offset;
        outline.y = (float) positions[i].y_offset;
        drawGlyph (font, glyphs[i].codepoint, outline);
        // spacing is in the units of size, so it becomes font units here and is scaled back below:
        // 1.4 at size 8.4, with 1000 units an em, is 166.7, and times 0.0084 that is 1.4 again.
        // size must not be 0.
        x += (float) positions[i].x_advance + spacing * unitsAnEm / size;
    }
    hb_buffer_destroy (buffer);

    outline.path.applyTransform (juce::AffineTransform::scale (size / unitsAnEm));
    return outline.path;
}

// A line that is too wide loses height as well: 200 in a room of 150 is scaled by 0.75, as if set
// at 6.3. The baseline stays at 0, since the scaling starts from there.
juce::Path setSubtitle (const juce::String& text, float room)
{
    auto line = setLine (text.toUpperCase(), "Inter-Bold", 8.4f, 1.4f);
    if (const auto width = line.getBounds().getWidth(); width > room)
        line.applyTransform (juce::AffineTransform::scale (room / width));
    return line;
}

// Measures the ink and not the advances: with ink from 2 to 12, x = 50 and the default part, the
// line moves by 43 and covers 45 to 55. Part 0 puts its left edge at x, part 1 its right edge.
juce::Path placeLine (const juce::Path& line, float x, float y, float part)
{
    auto placed = line;
    const auto bounds = line.getBounds();
    placed.applyTransform (juce::AffineTransform::translation (x - bounds.getX() - part * bounds.getWidth(), y));
    return placed;
}
