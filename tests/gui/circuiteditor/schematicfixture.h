/*
 * Gives each test a shared folder of its own, with one symbol in it, and removes it afterwards. A
 * test passes the text of a drawing to addCircuit, which stores it under a new type name, and then
 * has makePanel build the panel that shows it. The panels of a test share the window, the view,
 * the counters and the symbols.
 */
#pragma once

#include "circuit/testmodule.h"
#include "gui/circuiteditor/circuitpanel.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "gui/hand.h"
#include "storage/sharedfolder.h"

#include <gtest/gtest.h>

/** Circuits of a module with drawings of their own. */
class SchematicFixture : public testing::Test
{
protected:
    SchematicFixture()
    {
        installDefaultLookAndFeel();
        setSharedFolder (folder);
        write ("res.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='30' height='80' viewBox='0 0 30 80'>"
                          "<path d='M15 0V80' stroke='#000' stroke-width='2'/></svg>");
        window.setSize (600, 400);
        view.setSize (600, 400);
        window.addAndMakeVisible (view);
    }
    ~SchematicFixture() override { folder.deleteRecursively(); }

    void write (const juce::String& name, const juce::String& text)
    {
        /* Creating the file also creates the folders above it, which don't exist at the first
           call. */
        const auto file = folder.getChildFile ("gui/circuits").getChildFile (name);
        file.create();
        file.replaceWithText (text);
    }

    /** A circuit whose type has this drawing. */
    II_circuit& addCircuit (const juce::String& drawing)
    {
        /* Numbered by the circuits already there, so the first drawing becomes type0.asc and later
           ones don't overwrite it. */
        const auto type = "type" + juce::String (module.circuits.size());
        write (type + ".asc", drawing);
        return module.add<Adder<double>> (type);
    }

    std::unique_ptr<circuitpanel> makePanel (II_circuit& circuit)
    {
        /* Made with the first panel, so a test can still write symbols of its own before that. */
        if (symbols == nullptr)
            symbols = std::make_unique<symbolDrawableCache>();
        return circuit.createCircuitPanel<circuitpanel> (true, &window, &view, &counters, symbols.get());
    }

    static juce::MouseEvent mouseAt (juce::Component& component, juce::Point<float> place, int keys = 0)
    {
        /* A single click without a drag: the press and the event share one place and one time. */
        const juce::Time now;
        return { juce::Desktop::getInstance().getMainMouseSource(),
                 place,
                 keys,
                 0.0f,
                 0.0f,
                 0.0f,
                 0.0f,
                 0.0f,
                 &component,
                 &component,
                 now,
                 place,
                 now,
                 1,
                 false };
    }

    /* This only picks an unused name; the first write makes the folder. */
    const juce::File folder = juce::File::createTempFile ("circuits");
    TestModule module;
    juce::Component window;
    juce::Viewport view;
    componentNameCounters counters;
    std::unique_ptr<symbolDrawableCache> symbols;
};
