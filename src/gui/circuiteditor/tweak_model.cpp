/*
 * Offers the models of one kind of part in a list, and shows a description and, for tubes, a
 * picture of the chosen one. A ModelDialogKind holds the layout and the words, and its libraryKind
 * decides where getChoices looks. The constructor finds the circuit's present model among the
 * choices; after that the list changes only the member model, through showModel. The circuit isn't
 * touched before store(), which compares with storedModel.
 */
#include "gui/circuiteditor/tweak_model.h"

#include "gui/circuiteditor/dialogchildren.h"
#include "spice/diodemodels.h"
#include "spice/tubemodels.h"

// The code tells kinds apart by their address, as in &kind == &tweak_opamp, so a copy would lose
// the special cases. The dialog keeps a reference, so a kind has to outlive it.
struct ModelDialogKind
{
    const char* closeMessage;
    const char* title;
    const char* libraryKind = nullptr; ///< of the tube models; null for diodes
    const char* nothingChosen = "";
    // Stands there until a model is chosen; for diodes it stays, because describe returns it for
    // each of them.
    const char* noDescription = "";
    juce::Rectangle<int> list, description;
    float letterHeight = 15;
    bool hasTubePicture = false;
};

// Leaves out libraryKind, and the null that remains is what marks diodes.
const ModelDialogKind tweak_diode{
    .closeMessage = "tweak_diode",
    .title = "Diode model",
    .nothingChosen = "Please select a diode!",
    .noDescription = "Meta information here...",
    .list = { 16, 40, 216, 24 },
    .description = { 16, 72, 216, 104 },
};
const ModelDialogKind tweak_triode{
    .closeMessage = "tweak_triode",
    .title = "Triode model",
    .libraryKind = "triode",
    .noDescription = "No description available for this subcomponent.",
    .list = { 16, 40, 312, 24 },
    .description = { 16, 80, 176, 312 },
    .letterHeight = 12,
    .hasTubePicture = true,
};
const ModelDialogKind tweak_tetrode{
    .closeMessage = "tweak_tetrode",
    .title = "Tetrode/pentode model",
    .libraryKind = "tetrode",
    .noDescription = "No description \nfor this component",
    .list = { 16, 40, 312, 24 },
    .description = { 16, 80, 176, 296 },
    .letterHeight = 12,
    .hasTubePicture = true,
};
const ModelDialogKind tweak_opamp{
    .closeMessage = "tweak_opamp",
    .title = "Opamp model",
    .libraryKind = "opamp",
    .list = { 16, 40, 256, 24 },
    .description = { 16, 152, 256, 112 },
};

namespace
{
/** An op-amp as it lies on the board: eight pins, the first one beside the dot. */
class ChipPicture : public juce::Component
{
public:
    void paint (juce::Graphics& g) override
    {
        // The measures below are in a drawing of 96 by 93, which the transform fits into the
        // component with its proportions kept.
        constexpr float width = 96, height = 93;
        g.addTransform (juce::RectanglePlacement (juce::RectanglePlacement::centred)
                            .getTransformToFit ({ width, height }, getLocalBounds().toFloat()));

        for (int pin = 0; pin < 4; ++pin)
            for (const float x : { 4.0f, 76.0f })
            {
                // Tops at 12, 32, 52 and 72, on both sides.
                const juce::Rectangle metal (x, 12.0f + 20.0f * (float) pin, 16.0f, 9.0f);
                g.setGradientFill (
                    juce::ColourGradient::vertical (juce::Colour (0xffe8e8ea), juce::Colour (0xff77777c), metal));
                g.fillRoundedRectangle (metal, 1.5f);
            }

        // Painted after the pins: it reaches from 18 to 78 and so covers the inner 2 units of each
        // pin.
        const juce::Rectangle body (18.0f, 3.0f, 60.0f, 87.0f);
        g.setGradientFill (
            juce::ColourGradient::horizontal (juce::Colour (0xff3c3c40), juce::Colour (0xff18181a), body));
        g.fillRoundedRectangle (body, 3.0f);
        g.setColour (juce::Colour (0xff0b0b0c));
        // The notch: a circle of 14 around the middle of the top edge spans -4 to 10, and trimming
        // 7 leaves an ellipse from 3 to 10, inside the body.
        g.fillEllipse (
            juce::Rectangle (14.0f, 14.0f).withCentre ({ body.getCentreX(), body.getY() }).withTrimmedTop (7));
        g.setColour (juce::Colour (0xff8a8a90));
        g.fillEllipse (juce::Rectangle (6.0f, 6.0f).withCentre ({ 27.0f, 16.0f }));
    }
};

struct ModelChoice
{
    // What the list shows, and what the circuit gets.
    juce::String shown, model;
};

// The order of the result is the order of the list, and its indices are used to get from an item
// back to its model. Of the library only records of the variant "dc" count; tetrodes alone are
// shown under a display name.
std::vector<ModelChoice> getChoices (const ModelDialogKind& kind)
{
    std::vector<ModelChoice> choices;
    if (kind.libraryKind == nullptr)
        for (const auto& row : diodeModelTable())
            choices.push_back ({ row.displayName, row.modelName });
    else
        for (const auto& record : tubeModelLibrary())
            if (record.kind.equalsIgnoreCase (kind.libraryKind) && record.variant.equalsIgnoreCase ("dc"))
                choices.push_back (
                    { &kind == &tweak_tetrode ? getTubeModelDisplayName (record.name) : record.name, record.name });
    return choices;
}

/** The same tube has another name on the other side of the ocean. */
juce::String getTriodeText (const juce::String& model)
{
    struct
    {
        const char *name, *text;
    } constexpr triodes[]{
        { "12au7", "The 12AU7 is interchangeable with ECC82. It's a medium gain preamp tube. " },
        { "12at7", "The 12AT7 is interchangeable with ECC81. It's a medium gain preamp tube. " },
        { "12ax7", "The 12AX7 is interchangeable with ECC83. It's a very high gain preamp tube. " },
    };
    // Looks for the name anywhere in the model, so that "12AX7A" gets the text of "12ax7" too.
    // Other triodes get no text of their own.
    for (const auto& triode : triodes)
        if (model.containsIgnoreCase (triode.name))
            return triode.text;
    return {};
}

// For the library's parts the text is the netlist of the model; triodes have words in front of it,
// tetrodes behind it.
juce::String describe (const ModelDialogKind& kind, const juce::String& model)
{
    if (kind.libraryKind == nullptr)
        return kind.noDescription;
    const auto text = getTubeModelNetlist (model);
    if (&kind == &tweak_triode)
        return getTriodeText (model) + text;
    if (&kind == &tweak_tetrode)
        return text + "\n Low and high power tubes are generally *not* interchangeable.";
    return text;
}
} // namespace

TweakModel::TweakModel (const ModelDialogKind& kindOfPart, const ComponentPlace& place)
    : ComponentDialog (place, kindOfPart.closeMessage), kind (kindOfPart),
      model (place.circuit.getParameterRaw (place.name).toString())
{
    addLabel (*this, { 16, 16, 256, 24 }, kind.title);
    auto& list = addList (*this, kind.list, {}, {});
    list.setTextWhenNothingSelected (kind.nothingChosen);
    description = &addLabel (*this, kind.description, kind.noDescription, juce::Justification::topLeft,
                             juce::Font (kind.letterHeight));
    description->setMinimumHorizontalScale (0.95f);
    if (kind.hasTubePicture)
        picture = &addChild<juce::ImageComponent> (*this, { 200, 80, 125, 200 });
    if (&kind == &tweak_opamp)
    {
        addLabel (*this, { 16, 72, 176, 72 },
                  "An operational amp (op-amp) is a small transistor-based device with hi-fi audio qualities.",
                  juce::Justification::topLeft);
        addChild<ChipPicture> (*this, { 196, 68, 80, 80 });
    }

    // Brings the stored name to the spelling of the table, else the search below might not find
    // the diode.
    if (const auto* diode = findDiodeModel (model); diode != nullptr && kind.libraryKind == nullptr)
        model = diode->modelName;
    const auto choices = getChoices (kind);
    for (size_t i = 0; i < choices.size(); ++i)
    {
        // Ids begin at 1, because 0 means in a ComboBox that nothing is selected.
        list.addItem (choices[i].shown, int (i) + 1);
        // The first match wins: once an item is selected, later ones are only added.
        if (!choices[i].model.equalsIgnoreCase (model) || list.getSelectedId() != 0)
            continue;
        list.setSelectedId (int (i) + 1, juce::dontSendNotification);
        model = choices[i].model; // stages spell it in their own way
    }
    // Taken after the spelling was adapted, so that "12ax7" in the circuit and "12AX7" in the
    // library don't count as a change.
    storedModel = model;
    // The choices are copied into the lambda, since the local vector ends with the constructor.
    list.onChange = [this, &list, choices]
    {
        model = choices[size_t (list.getSelectedItemIndex())].model;
        showModel();
    };
    // An unknown model leaves the list without a selection, and store() writes nothing unless the
    // player chooses.
    if (list.getSelectedId() != 0)
        showModel();
    fitToContent (true, true);
}

void TweakModel::showModel()
{
    description->setText (describe (kind, model), juce::dontSendNotification);
    // The file is named after the model, as in "subcircuit_12AX7.png"; diodes and op-amps have no
    // picture to set.
    if (picture != nullptr)
        picture->setImage (loadDialogPicture (component.circuit, "subcircuit_" + model + ".png"));
}

void TweakModel::store()
{
    if (model != storedModel) // else who only looks would change the preset
        component.circuit.setParameter (component.name, model, false);
}
