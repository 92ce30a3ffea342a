/*
 * Draws the levers, slides, push buttons and fader caps that skins share. paintSwitches just lists
 * the work: an entry pairs a name with a function, and drawing starts when that function is called
 * with a gallery. The function asks the gallery for a button or a strip and hands over a lambda
 * that paints one state, told by a flag or by a place. Within a picture the order runs from back
 * to front, as later paint covers earlier paint.
 */
#include "paint/hardware.h"
#include "paint/shared.h"

namespace
{
juce::Path plate (Area area, float corner)
{
    juce::Path path;
    path.addRoundedRectangle (area, corner);
    return path;
}

/** The mains switch of an amplifier: up is on. */
void paintPower (Gallery& gallery)
{
    gallery.button ("Power Bat", 30, 44,
                    [] (Canvas& canvas, bool isOn) {
                        // The flag picks one of the two ends of the lever's throw, the same -1 to
                        // +1 that paintBat sweeps through.
                        layBat (canvas, { 15, 21 }, 24, isOn ? 1.0f : -1.0f);
                    });
}

void paintBat (Gallery& gallery)
{
    gallery.strip ("Bat_E.r.filmstrip", 30, 44, 13,
                   [] (Canvas& canvas, float place) {
                       // Places from 0 to 1 are spread over the whole throw: 0 gives -1, 0.5 gives
                       // 0 and 1 gives +1.
                       layBat (canvas, { 15, 21 }, 24, 2 * place - 1);
                   });
}

/** A slider the size of a fingernail in a black frame, for two or three settings. */
void paintSlide (Gallery& gallery)
{
    gallery.strip ("Slide_E.r.filmstrip", 24, 40, 13,
                   [] (Canvas& canvas, float place)
                   {
                       const Area frame (6, 5, 12, 28), slot (8, 7, 8, 24);
                       const auto body = canvas.shape (plate (frame, 2));
                       canvas.standOn (body, 2);
                       canvas.lay (body, body.rounded (1.2f, 1.0f), { colour ("2a2b2e"), 0, 0.4f });
                       canvas.ink (canvas.shape (plate (slot, 1)), colour ("060607"));

                       // Place 1 puts the cap at the top, y 7.5 to 19, and place 0 at the bottom,
                       // 19 to 30.5. The slot runs from 7 to 31, so half a unit stays free at
                       // either end; a longer cap needs a shorter travel.
                       const Area cap (8.5f, 7.5f + 11.5f * (1 - place), 7, 11.5f);
                       const auto cover = canvas.shape (plate (cap, 1.2f));
                       canvas.standOn (cover, 3);
                       auto height = cover.rounded (1.4f, 1.6f);
                       // The cosine adds ridges about 1.85 units apart (2 pi / 3.4), measured from
                       // the cap's own centre so that they travel with it.
                       height.add (canvas.field (cap).fill (
                           [&] (float, float y) { return 0.30f * std::cos ((y - cap.getCentreY()) * 3.4f); }));
                       canvas.lay (cover, height, { colour ("d9d6cc"), 0, 0.3f });
                   });
}

void paintPush (Gallery& gallery, const juce::String& name, Rgb light)
{
    // The lambda refers to light and does not copy it, so it may be used only while this call
    // lasts.
    gallery.button (name, 34, 24, [&] (Canvas& canvas, bool isOn) { layPush (canvas, { 17, 11 }, light, isOn); });
}

/** The cap of a fader, with a line across that shows its place. */
void paintFader (Gallery& gallery, const juce::String& name, bool isHorizontal, Rgb body, Rgb mark)
{
    const auto width = isHorizontal ? 32 : 22, height = isHorizontal ? 22 : 32;
    // Both directions of a cream or black fader pass the same name, and the ending keeps their
    // files apart.
    gallery.strip (name + (isHorizontal ? "_E.h.filmstrip" : "_E.v.filmstrip"), width, height, 1,
                   [&] (Canvas& canvas, float)
                   {
                       // Either way round, the cap leaves 4 units at the sides, 3 above and 5
                       // below: 32 - 4 - 24 = 4 and 22 - 3 - 14 = 5.
                       const auto cap = isHorizontal ? Area (4, 3, 24, 14) : Area (4, 3, 14, 24);
                       const auto cover = canvas.shape (plate (cap, 2));
                       canvas.standOn (cover, 5);
                       const auto middle = cap.getCentre();
                       // Distance from the middle along the cap's long side, -12 to 12, so that
                       // one formula serves both directions.
                       const auto along = [&] (float x, float y) { return isHorizontal ? x - middle.x : y - middle.y; };
                       // Two slopes that fall towards the middle, where the finger lies.
                       auto shape = cover.rounded (1.5f, 1.4f);
                       shape.add (canvas.field (cap).fill (
                           [&] (float x, float y)
                           {
                               // Height grows by 0.16 per unit to 1.92 at the end, where the last
                               // term takes 0.6 off again, starting at 9.5. Ridges about 1.96
                               // apart fade in between 2 and 3, which keeps the mark, 0.8 to
                               // either side, free of them.
                               const auto a = std::abs (along (x, y));
                               return 0.16f * a + 0.14f * std::cos (a * 3.2f) * smoothStep (2, 3, a) -
                                      0.6f * smoothStep (9.5f, 12, a);
                           }));
                       canvas.layEach (cover, shape,
                                       [&] (float x, float y) -> Material
                                       {
                                           const auto isMark = std::abs (along (x, y)) < 0.8f;
                                           return { isMark ? mark : body, 0, isMark ? 0.5f : 0.28f };
                                       });
                   });
}
} // namespace

Paintings paintSwitches()
{
    Paintings result;
    // Takes a plain literal as the name. A name joined together as a juce::String does not convert
    // to one, so the cream and black faders go to push_back directly.
    const auto add = [&] (const char* name, std::function<void (Gallery&)> paint) {
        result.push_back ({ "shared", name, std::move (paint) });
    };

    add ("Power Bat", paintPower);
    add ("Bat", paintBat);
    add ("Slide", paintSlide);
    add ("Push Teal", [] (Gallery& gallery) { paintPush (gallery, "Push Teal", colour ("08d8b0")); });
    add ("Push Amber", [] (Gallery& gallery) { paintPush (gallery, "Push Amber", colour ("febf3a")); });
    add ("Push Red", [] (Gallery& gallery) { paintPush (gallery, "Push Red", colour ("ff4a35")); });
    add ("Push White", [] (Gallery& gallery) { paintPush (gallery, "Push White", colour ("f4f1e6")); });
    for (const auto isHorizontal : { true, false })
    {
        const auto direction = isHorizontal ? " across" : " down";
        const auto* standard = isHorizontal ? "horizdefaultfader" : "vertdefaultfader";
        // This runs after the loop has ended, so it copies the direction and the pointer; the
        // pointer stays valid because it leads to a literal.
        add (standard, [=] (Gallery& gallery)
             { paintFader (gallery, standard, isHorizontal, colour ("26272b"), colour ("08d8b0")); });
        result.push_back ({ "shared", juce::String ("Fader Cream") + direction, [=] (Gallery& gallery) {
                               paintFader (gallery, "Fader Cream", isHorizontal, colour ("e8dfc8"), colour ("3a2417"));
                           } });
        result.push_back ({ "shared", juce::String ("Fader Black") + direction, [=] (Gallery& gallery) {
                               paintFader (gallery, "Fader Black", isHorizontal, colour ("1c1d20"), colour ("f2eee2"));
                           } });
    }
    return result;
}
