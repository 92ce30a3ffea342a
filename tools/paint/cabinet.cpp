/*
 * Paints two rack panels, a speaker cabinet with its microphone and a loader for impulse files,
 * and describes their controls. Each painter creates a Panel, lays the fixed parts on its canvas
 * from back to front, and adds controls with attributes and a function that draws an example of
 * their changing content. Controls placed by hand are named to allBut, and what remains goes to
 * placeControls, so a device can gain a control without new layout code here. Writing the panel
 * comes last, once everything has been added.
 */
#include "paint/faces.h"
#include "paint/finish.h"
#include "paint/front.h"
#include "paint/hardware.h"
#include "paint/lettering.h"
#include "paint/prints.h"

namespace
{
constexpr float width = 740, height = 262;

// Works from back to front: covering, cloth, the shade inside the opening, then the piping over
// the seam. Looks that the device doesn't set fall back to the values given here.
void layBox (Canvas& canvas, const Device& device)
{
    const auto seed = device.pick (1000);
    const Area box (0, 0, width, height - 2), hole (18, 15, width - 36, height - 32);
    const auto tint = colour (device.look ("colour", "1a1a1c"));
    layCase (canvas, canvas.shape (roundedRectangle (box, 10)), 8, 7,
             makeFinish (device.look ("covering", "tolex"),
                         { canvas, box, tint, colour (device.look ("thread", "6b4a24")), seed }),
             0.06f);
    // The cloth is laid over the covering rather than cut out of it, and seed + 1 keeps its
    // pattern from sharing the covering's seed.
    const auto opening = canvas.shape (roundedRectangle (hole, 5));
    layCase (canvas, opening, 0.1f, 0,
             makeFinish (device.look ("cloth", "basket"), { canvas, hole, colour (device.look ("cloth1", "23201d")),
                                                            colour (device.look ("cloth2", "6d6250")), seed + 1 }),
             0.05f);
    shadeHole (canvas, opening, hole);
    // The cord's middle runs 1.5 units outside the opening and it is 3.6 thick, so it reaches from
    // 0.3 inside to 3.3 outside and hides the edge of the cloth. The corner radius grows by the
    // same 1.5, from 5 to 6.5, to stay parallel.
    const auto cord = canvas.line (roundedRectangle (hole.expanded (1.5f), 6.5f), 3.6f);
    canvas.standOn (cord, 2);
    canvas.lay (cord, cord.rounded (1.8f, 1.7f), { colour (device.look ("piping", "b9bcc2")), 0.6f, 0.25f });
}

/** The plate at the right, on which everything is chosen. */
void layPlate (Canvas& canvas, const Device& device, Area plate)
{
    const auto cover = canvas.shape (roundedRectangle (plate, 4));
    canvas.standOn (cover, 4);
    layCase (canvas, cover, 1.4f, 1,
             makeFinish ("brushed",
                         { canvas, plate, colour (device.look ("platecolour", "2a2c30")), {}, device.pick (1000) + 2 }),
             0.3f);
    // The last argument comes from the screw's place, so the four differ yet stay the same on
    // every run: on the cabinet's plate, 382.1 at the top left and 1136.3 at the bottom right.
    for (const auto x : { plate.getX() + 9, plate.getRight() - 9 })
        for (const auto y : { plate.getY() + 9, plate.getBottom() - 9 })
            layScrew (canvas, { x, y }, 2.8f, x * 1.3f + y);
}

/** A field that the program fills: pictures show it with an example. */
std::function<void (Canvas&)> fieldWith (const juce::String& example, Area area)
{
    // Example and area are captured by copy, because the returned function outlives this call and
    // its arguments. It draws on the canvas it is handed, not on the panel's own.
    return [=] (Canvas& shown)
    {
        shown.ink (shown.shape (roundedRectangle (area, 2)), colour ("13131c"));
        shown.ink (
            shown.shape (placeLine (setLine (example, "Inter-Bold", 10), area.getX() + 7, area.getCentreY() + 3.6f, 0)),
            colour ("c9c9cc"));
    };
}

// Adds a list bound to a control, with the folder it offers. The example appears only in the
// drawing function and is not set as an attribute.
void addList (Panel& panel, Area area, const juce::String& control, const juce::String& folder,
              const juce::String& example, const juce::String& ink)
{
    auto& list = panel.add ("jControlComboFolderWildcard", area, fieldWith (example, area));
    list.setAttribute ("MapName", control);
    list.setAttribute ("cTopLabel", folder);
    list.setAttribute ("bToggle", 0);
    list.setAttribute ("fLabelSize", 13);
    // The ink has six hex digits; "ff" in front makes it opaque in alpha-first notation.
    list.setAttribute ("colLabel", "ff" + ink);
    list.setAttribute ("bUseInfo1", 1);
}

// The sign of step picks the arrow, and step itself becomes the button's value: 1 shows next, -1
// shows previous. Two of these on one control walk through its list in both directions.
void addStep (Panel& panel, Place middle, const juce::String& control, int step)
{
    auto& button = panel.add ("jControlImageButton", Area (20, 20).withCentre (middle));
    button.setAttribute ("MapName", control);
    button.setAttribute ("bg", step > 0 ? "TitleBar/next.svg" : "TitleBar/previous.svg");
    button.setAttribute ("svgNormalColour", "ffb7b7b7");
    button.setAttribute ("svgHoverColour", "fff1f1f1");
    button.setAttribute ("svgFocusColour", "ff08d8b0");
    button.setAttribute ("iMomentaryButtonValue", step);
}

// Gives the controls whose names are not in placed, in the device's order. The pointers lead into
// device.controls, so the device must stay alive and that list unchanged while they are used.
std::vector<const Control*> allBut (const Device& device, const juce::StringArray& placed)
{
    std::vector<const Control*> rest;
    for (const auto& control : device.controls)
        if (!placed.contains (control.name))
            rest.push_back (&control);
    return rest;
}

// fromLamp is the way from the lamp to the push button, so it is subtracted: { 0, 28 } puts the
// lamp 28 units above the button, { 30, 0 } puts it 30 to the left.
void addPower (Panel& panel, const Device& device, Place at, Place fromLamp)
{
    panel.addLamp (at - fromLamp, device.look ("lamp", "green"), false, "MODULE_ENABLE");
    panel.addPush (at);
}
} // namespace

void paintCabinet (Gallery& gallery, const Device& device)
{
    Panel panel ("rack", 750, (int) height);
    auto& canvas = panel.canvas;
    layBox (canvas, device);

    // A round opening in the cloth shows the loudspeaker, and where the microphone stands before it.
    constexpr float speaker = 212;
    // The middle is (138, 130): the cloth runs from 15 to 245 down the picture, and 14 units stay
    // free between its left edge and the speaker, as between the speaker and the plate.
    const Place cone (18 + 14 + speaker / 2, height / 2 - 1);
    canvas.ink (disc (canvas, cone, speaker / 2 - 1), colour ("050506"));
    const auto hole = Area (speaker, speaker).withCentre (cone);
    // paste copies pixels without resizing, so the loudspeaker has to be painted at a scale where
    // loudspeakerSize units fill exactly the width of the hole. The microphone below follows the
    // same rule.
    auto& picture = panel.add (
        "jControlCab", hole,
        [hole] (Canvas& shown)
        { shown.paste (paintLoudspeaker (shown.scale * hole.getWidth() / loudspeakerSize), hole.getPosition()); });
    picture.setAttribute ("MapName", "CABINET");
    picture.setAttribute ("MapName2nd", "MICROPHONE_PLACE");
    picture.setAttribute ("bUseInfo2", 1);

    const Area plate (258, 26, 452, height - 54);
    layPlate (canvas, device, plate);
    const auto ink = device.look ("ink", "e8e6df");
    const Area window (plate.getX() + 14, plate.getY() + 15, 84, 84),
        box (window.getRight() + 8, window.getY(), 112, 84);
    for (const auto& frame : { window, box })
        canvas.ink (canvas.shape (roundedRectangle (frame.expanded (2), 5)), colour ("0a0a0c"));
    auto& microphone = panel.add (
        "jControlMikes", window,
        [window] (Canvas& shown)
        { shown.paste (paintMicrophone (shown.scale * window.getWidth() / microphoneSize), window.getPosition()); });
    microphone.setAttribute ("MapName", "MICROPHONE");
    auto& cabinet = panel.add ("jControlCab", box,
                               [box] (Canvas& shown)
                               {
                                   // The painted front may have other proportions than the frame,
                                   // so it is centred by its real size. Columns and rows are
                                   // pixels; dividing by twice the scale gives half the size in
                                   // units, so 400 columns at scale 4 give 50.
                                   const auto front =
                                       paintLoudspeakerBox (box.getBottomRight() - box.getPosition(), shown.scale);
                                   const Place size ((float) front.columns, (float) front.rows);
                                   shown.paste (front, box.getCentre() - size / (2 * shown.scale));
                               });
    cabinet.setAttribute ("MapName", "CABINET");
    cabinet.setAttribute ("bUseInfo1", 1);

    // The lists get what lies between the cabinet picture and the 64 units kept at the right for
    // lamp and push button: here from 490 to 646.
    const auto left = box.getRight() + 14, right = plate.getRight() - 64;
    int row = 0;
    for (const auto& [title, control, folder, example] :
         { std::tuple ("CABINET", "CABINET", "composite ir/cabs", "tq47 2x12 Combo"),
           std::tuple ("MICROPHONE", "MICROPHONE", "composite ir/mikes", "MD421 (M)") })
    {
        // Rows are 47 units apart, at 39 and 86. Each has a label and two arrows above its list;
        // the arrows are 22 units apart, which leaves 2 between buttons 20 wide.
        const auto y = plate.getY() + 13 + 47 * (float) row++;
        panel.addLabel (title, { left + widthOfLabel (title, 10) / 2, y }, 10, ink);
        addList (panel, { left, y + 17, right - left, 24 }, control, folder, example, ink);
        addStep (panel, { right - 30, y + 6 }, juce::String (control) + "_STEP", -1);
        addStep (panel, { right - 8, y + 6 }, juce::String (control) + "_STEP", 1);
    }
    addPower (panel, device, { plate.getRight() - 32, plate.getY() + 54 }, { 0, 28 });

    // These already have their place above, MICROPHONE_PLACE as the second control of the
    // loudspeaker picture. A name left out here would be laid on the plate a second time.
    const auto rest =
        allBut (device, { "CABINET", "CABINET_STEP", "MICROPHONE", "MICROPHONE_STEP", "MICROPHONE_PLACE" });
    // withTop keeps the lower edge, so this is the bottom 82 units of the plate, from 152 to 234,
    // clear of the lists that end at 127.
    placeControls (panel, device, rest, plate.withTop (plate.getBottom() - 82).reduced (14, 0), ink);
    panel.write (gallery, true);
}

void paintImpulseLoader (Gallery& gallery, const Device& device)
{
    Panel panel ("rack", 750, 144);
    auto& canvas = panel.canvas;
    const Area body (1, 1, width - 2, 141);
    const auto tint = colour (device.look ("colour", "3a3d42"));
    layCase (canvas, canvas.shape (roundedRectangle (body, 3)), 1.8f, 1.4f,
             makeFinish (device.look ("finish", "brushed"), { canvas, body, tint, tint, device.pick (1000) }), 0.35f);
    for (const auto x : { 15.0f, width - 15 })
        for (const auto y : { 17.0f, 125.0f })
            layScrew (canvas, { x, y }, 4.2f, x + y);
    const auto ink = device.look ("ink", "e8e6df");
    canvas.ink (
        canvas.shape (placeLine (
            setLine (device.look ("word", device.name), letteringFont (device.look ("font", "plain")), 25), 40, 44, 0)),
        colour (ink));

    // The field's middle is at 35, the height of the arrows beside it; it ends at 600, and the
    // first arrow's button begins at 606.
    const Area field (270, 22, 330, 26);
    auto& file = panel.add ("jControlFileSelector", field, fieldWith ("My cabinet.wav", field));
    file.setAttribute ("MapName", "FILE");
    file.setAttribute ("cTopLabel", "impulses");
    file.setAttribute ("cBottomLabel", "*.wav;*.ogg;*.opus;*.aif;*.flac");
    addStep (panel, { 616, 35 }, "FILE_STEP", -1);
    addStep (panel, { 638, 35 }, "FILE_STEP", 1);
    addPower (panel, device, { width - 44, 34 }, { 30, 0 });

    // Every module can copy the player's recordings into the data folder; this one plays them.
    Control import;
    import.name = "import_user_irs";
    import.label = "import";
    import.isInteger = true;
    import.look = "push";
    import.texts = { "", "Plays a recording of your own cabinet. It stays in the list above, under User Impulses." };
    auto controls = allBut (device, { "FILE", "FILE_STEP" });
    // The device doesn't list this control, so it is put in by hand, ahead of the others. The
    // vector holds its address, so import must live at least as long as controls is used.
    controls.insert (controls.begin(), &import);
    placeControls (panel, device, controls, { 200, 60, 480, 82 }, ink);
    panel.write (gallery, true);
}
