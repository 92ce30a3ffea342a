/*
 * Sends a click through a tone stack, swaps one of its parts through the part's dialog, and
 * listens again. The loudness has to change, and a second module loaded from the state of the
 * first has to sound like the changed one. Each swap starts from a newly loaded module, so the
 * cases don't add up.
 */
#include "engine/modules/moduleworld.h"
#include "gui/circuiteditor/componentdialog.h"
#include "gui/circuiteditor/componentdialogs.h"
#include "gui/framework/panelfixture.h"
#include "gui/menus.h"
#include "models/stagefamilies.h"

#include <numeric>

namespace
{
/** A tone stack in a module that plays, and a player who swaps its parts. */
class PartSwapTest : public PanelFixture, protected ModuleWorld
{
protected:
    void SetUp() override
    {
        // SetUp runs for every test, but the static makes the registration happen once in the
        // process.
        static const bool isRegistered = (registerToneStackCircuits (circuitTypeRegistry::getInstance()), true);
        juce::ignoreUnused (isRegistered);
        open ("");
    }

    std::unique_ptr<jcModule> loadToneStack (const juce::ValueTree& state)
    {
        return load (network ({ "moduleinput:MODULEINPUT=in", "tonestack_passive_british_w_volume:InA=in OutA=out",
                                "moduleoutput:MODULEOUTPUT=out" }),
                     state);
    }

    /** The loudness of a click that went through. */
    static double listen (jcModule& module)
    {
        std::vector<float> click (4096);
        click[0] = 1;
        const auto heard = play (module, click);
        // The root of the summed squares: samples of 0.3 and 0.4 give 0.5. Starting from 0.0 keeps
        // the sum in double.
        return std::sqrt (std::inner_product (heard.begin(), heard.end(), heard.begin(), 0.0));
    }

    /** Chooses a value of a part, closes its dialog, and has the module told as the schematic does. */
    void swap (jcModule& module, schematicElementKind kind, const juce::String& part, const juce::String& choice)
    {
        // The tone stack is the second entry of the network above, after the input.
        auto& circuit = *module.getCircuits()[1];
        auto* const dialog = openComponentDialog (kind, { circuit, part, &window, panel.get() });
        // Looks through all lists of the dialog by text, so a unit such as "pF" is found as well
        // as a value. The choice is sent synchronously and has arrived before the dialog closes.
        for (auto* child : dialog->getChildren())
            if (auto* list = dynamic_cast<juce::ComboBox*> (child))
                for (int i = 0; i < list->getNumItems(); ++i)
                    if (list->getItemText (i) == choice)
                        list->setSelectedItemIndex (i, juce::sendNotificationSync);
        dialog->closeDone();
        circuit.notifyModule();
    }
};
} // namespace

TEST_F (PartSwapTest, AnotherPartIsHeardAndKeptWithThePreset)
{
    const struct
    {
        schematicElementKind kind;
        const char *part, *choice;
    } swaps[]{
        { schematicElementKind::resistor, "R1", "1Meg" },
        { schematicElementKind::capacitor, "C2", "pF" },
        { schematicElementKind::potentiometer, "RPOT_VOLUME", "Log HV = 5%" },
    };
    for (const auto& swapped : swaps)
    {
        SCOPED_TRACE (swapped.part);
        const auto module = loadToneStack (juce::ValueTree ("module"));
        const auto before = listen (*module);
        // Silence would make the ratio below meaningless.
        ASSERT_GT (before, 0.01);
        swap (*module, swapped.kind, swapped.part, swapped.choice);
        const auto after = listen (*module);
        // The logarithm treats louder and quieter alike: a ratio of 1.06 gives 0.058 and passes,
        // 1.04 gives 0.039 and fails.
        EXPECT_GT (std::abs (std::log (after / before)), 0.05) << before << " and " << after;

        const auto reloaded = loadToneStack (module->getStateTree ({}));
        EXPECT_NEAR (listen (*reloaded) / after, 1.0, 1e-3);
    }
}
