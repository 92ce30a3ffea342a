// The editor and the panels of modules, with an engine that plays behind them.

#include "app/standalone/gigpanel.h"
#include "drawing.h"
#include "engine/core/audioprocessorgig.h"
#include "engine/jcengine/jcengine.h"
#include "engine/modules/modulecatalogue.h"
#include "gui/editor/module/jmodulegui.h"
#include "gui/editor/title/jtitlegui.h"
#include "gui/editor/window/editorsize.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/framework/dialogs/dialogoverlay.h"
#include "gui/hand.h"
#include "gui/menus.h"
#include "storage/jpresetmanager.h"
#include "storage/sharedfolder.h"

#include <atomic>
#include <iostream>
#include <thread>

namespace
{
/** Plays a low E over and over, in the time that it takes. */
class Player
{
public:
    explicit Player (jAudioProcessor& instrument) : processor (instrument)
    {
        processor.setPlayConfigDetails (2, 2, rate, blockSize);
        processor.prepareToPlay (rate, blockSize);
        // The thread starts last because play() calls processBlock() at once, which needs a
        // prepared processor.
        thread = std::thread ([this] { play(); });
    }

    ~Player()
    {
        // The flag is read once per block, so joining takes about one block, some 11 ms. Only
        // after that may the resources be released, as no block can be in progress any more.
        hasEnded = true;
        thread.join();
        processor.releaseResources();
    }

private:
    void play()
    {
        juce::AudioBuffer<float> block (2, blockSize);
        juce::MidiBuffer noMidi;
        auto next = std::chrono::steady_clock::now();
        for (int time = 0; !hasEnded; time += blockSize)
        {
            for (int i = 0; i < blockSize; ++i)
            {
                // The remainder is taken in whole samples before the division, so the note is
                // struck again each second: sample 72000 gives 24000 / 48000 = 0.5 s.
                const auto seconds = (time + i) % (int) rate / rate;
                // 518 radians per second are 518 / 6.283 = 82.4 Hz. By the end of its second the
                // note has faded from 0.2 to about 0.01, so striking it again makes only a small
                // jump.
                const auto sample = (float) (0.2 * std::exp (-3.0 * seconds) * std::sin (518.0 * seconds));
                block.setSample (0, i, sample);
                block.setSample (1, i, sample);
            }
            processor.processBlock (block, noMidi);
            // A block of 512 samples lasts 10666 microseconds. The deadlines are counted from the
            // start, so the time spent in processBlock() doesn't add up, and after a late block
            // the next ones catch up.
            next += std::chrono::microseconds ((int) (1.0e6 * blockSize / rate));
            std::this_thread::sleep_until (next);
        }
    }

    static constexpr double rate = 48000.0;
    static constexpr int blockSize = 512;
    jAudioProcessor& processor;
    std::atomic<bool> hasEnded{ false };
    std::thread thread;
};

// Construction readies the engine and the sound but opens no window. open() has to follow before
// getWindow(), findPart() or measure() is used, since the editor is null until then. That gap lets
// a derived class put what it wants into the engine before the editor is built.
class DrawnEditor : public Drawing
{
public:
    explicit DrawnEditor (const DrawOptions& options)
    {
        setSharedFolder (options.sharedFolder);
        if (getDefaultGuiArchive() == nullptr)
            throw DrawError ("The editor needs a data folder: --shared build/content");
        // This setting belongs to the class rather than to one editor, and is made before open()
        // creates the editor.
        EditorSize::toolScaling = options.scale;
        setStandaloneMode (!options.isInHost);
        installEngineEditor();
        // DrawnGig relies on this choice: it casts the processor to the gig type.
        if (options.gig.isEmpty())
            processor = std::make_unique<jAudioProcessor>();
        else
            processor = std::make_unique<jAudioProcessorGigEnabled>();

        // A preset that was asked for wins. Otherwise only the plain editor starts with one from
        // the current bank, and the other drawings leave the engine as it is.
        if (options.preset.isNotEmpty())
            loadPreset (options.preset);
        else if (options.isEditor)
            getEngine().setValue ("LOAD_PRESET_FROM_CURRENT_BANK", 0, false, true);
        sound.emplace (*processor);
    }

    ~DrawnEditor() override { editor = nullptr; }

    void open()
    {
        // The time covers building the editor, opening its window and painting it once. It is
        // taken before the wait, so what the editor does afterwards isn't counted.
        const auto start = getWorkTime();
        editor.reset (dynamic_cast<jEngineGUI*> (processor->createEditorIfNeeded()));
        openWindow (*editor);
        editor->createPicture();
        openingTime = getWorkTime() - start;
        wait (100);
    }

    juce::Component& getWindow() override { return *editor; }

    /** In an open menu, the dialog on top, then the title bar, then the panels, then other windows. */
    juce::Component* findPart (const juce::String& name) override
    {
        if (auto* const line = findMenuLine (name))
            return line;
        // Later children lie on top, so the search runs backwards. The first visible overlay
        // settles the answer even when it lacks the name: null is returned, and what lies behind a
        // dialog can't be reached, as for a real hand.
        for (int i = editor->getNumChildComponents(); --i >= 0;)
            if (auto* const overlay = dynamic_cast<jInvisibleComponent*> (editor->getChildComponent (i));
                overlay != nullptr && overlay->isVisible())
                return findBelow (*overlay, name);
        // The title bar is asked before the whole editor, so its control wins when a panel has one
        // of the same name.
        if (auto* const control = findBelow (*editor->getTitleBar(), name))
            return control;
        if (auto* const part = findBelow (*editor, name))
            return part;
        return findComponent<juce::Component> ([&name] (auto& part) { return part.getName() == name; });
    }

    juce::String getValue (const juce::String& name) override
    {
        // A name that leads to no jControl, be it nothing or a plain component, is looked up as a
        // value of the engine.
        const auto* const control = dynamic_cast<jControl*> (findPart (name));
        return (control != nullptr ? control->getMapping().value : getEngine().getValue (name)).toString();
    }

    void measure() override
    {
        std::cout << juce::String (openingTime, 0) << " ms of work to open the editor" << std::endl;
        wait (3000); // meanwhile it gets the other views ready
        const auto start = getWorkTime();
        wait (5000);
        // Milliseconds of work in 5000 ms, divided by 50, are a percentage: 250 ms of work give 5
        // %.
        std::cout << juce::String ((getWorkTime() - start) / 50.0, 1) << " % of a core with hands off" << std::endl;
        // The first view comes again at the end, which gives the cost of going back to a view that
        // was shown before. look() paints within the measured time, so the figure includes the
        // drawing.
        for (const auto* view : { "stomps_a", "amps_a", "effects_a", "stomps_a" })
        {
            const auto begun = getWorkTime();
            editor->getTitleBar()->say ("jControl", view, 1);
            look();
            std::cout << juce::String (getWorkTime() - begun, 1) << " ms to show " << view << std::endl;
        }
    }

protected:
    jcEngine& getEngine() const { return processor->getEngine(); }

    /** By its name in one of the banks. */
    static PresetIds findPreset (const juce::String& name)
    {
        // Names can occur in several banks; the first match in the order of the banks is taken.
        // Without a match, the ids are empty, and callers have to check for that.
        for (const auto& bank : jPresetManager::getInstance().getBanks())
            for (const auto& preset : bank.presets)
                if (preset.getName() == name)
                    return preset.getIds();
        return {};
    }

    /** Its name in one of the banks, or its file. */
    void loadPreset (const juce::String& nameOrPath)
    {
        // A name in a bank goes before a file of the same name. If the preset of the bank fails to
        // load, the word is still tried as a file.
        if (const auto ids = findPreset (nameOrPath); ids.isInBank() && getEngine().loadPreset (ids))
            return;

        juce::MemoryBlock state;
        // A relative path starts at the working directory, while getChildFile() takes an absolute
        // one as it is, which photograph() makes use of.
        if (!juce::File::getCurrentWorkingDirectory().getChildFile (nameOrPath).loadFileAsData (state) ||
            !getEngine().setPresetToEngine (state))
            throw DrawError (nameOrPath + " is neither a preset of a bank nor the file of one.");
    }

    // Searches depth first and tests each child before what lies in it. Hidden children are
    // skipped with all that they contain. A jControl is known by its map name in upper or lower
    // case, any other component by its exact name. A control that only displays is never the
    // answer, but its children are still searched.
    static juce::Component* findBelow (juce::Component& parent, const juce::String& name)
    {
        for (auto* const child : parent.getChildren())
        {
            if (!child->isVisible())
                continue;
            const auto* const control = dynamic_cast<jControl*> (child);
            if (control != nullptr ? control->getMapName().equalsIgnoreCase (name) && !control->isDisplayOnly()
                                   : child->getName() == name)
                return child;
            if (auto* const part = findBelow (*child, name))
                return part;
        }
        return nullptr;
    }

    // The player and the editor both use the processor, so it is declared first and destroyed
    // last. The player has joined its thread by then.
    std::unique_ptr<jAudioProcessor> processor;
    std::optional<Player> sound;
    std::unique_ptr<jEngineGUI> editor;
    double openingTime = 0;
};

/** The editor while it goes through a bank. */
class Photographer : public DrawnEditor
{
public:
    using DrawnEditor::DrawnEditor;

    // Expects a folder with preset.dat in it and puts screenshot.jpg beside that, replacing an
    // older one. A preset without any amplifier in the first chain is shown by its pedals.
    void photograph (const juce::File& preset)
    {
        loadPreset (preset.getChildFile ("preset.dat").getFullPathName());
        const auto isAmplified = getEngine().getModuleCount (0, jEngineGUI::amps) > 0;
        editor->setShownView (0, isAmplified ? jEngineGUI::amps : jEngineGUI::stomps);
        wait (150);

        // Without the title bar, which tells nothing about the sound, as far as an amplifier and its cabinet reach.
        const auto picture = editor->createPicture();
        // The height follows from the width: a picture 1000 wide is cut to 685 below the title
        // bar, or to less where the picture itself ends.
        const auto seen = picture.getBounds().withTop (editor->getTitleBar()->getBottom());
        juce::MemoryOutputStream jpeg;
        juce::JPEGImageFormat().writeImageToStream (
            picture.getClippedImage (seen.withHeight (juce::roundToInt (0.685 * seen.getWidth()))), jpeg);
        if (!preset.getChildFile ("screenshot.jpg").replaceWithData (jpeg.getData(), jpeg.getDataSize()))
            throw DrawError ("Can't write into " + preset.getFullPathName());
    }
};

/** The program in gig mode. */
class DrawnGig : public DrawnEditor
{
public:
    explicit DrawnGig (const DrawOptions& options) : DrawnEditor (options)
    {
        // The panel is built on the editor, so the editor has to be open first.
        open();
        auto& gig = dynamic_cast<jAudioProcessorGigEnabled&> (*processor);
        // Names beyond the number of slots are ignored, but an unknown name within it ends the
        // drawing.
        for (int i = 0; i < std::min (options.gig.size(), jAudioProcessorGigEnabled::slotCount); ++i)
            if (!gig.loadGigSlot (i, findPreset (options.gig[i])))
                throw DrawError ("No bank has a preset " + options.gig[i] + ".");

        panel = std::make_unique<gigPanel> (*editor, gig, *editor);
        // The strip at the top grows with the editor: at a scaling of 1.5, 54 pixels stay
        // uncovered.
        panel->setBounds (editor->getLocalBounds().withTrimmedTop ((int) (36 * getGuiScaling (editor.get()))));
        editor->addAndMakeVisible (*panel);
        // Processor and editor each keep a gig mode, and both have to be switched. The slot is
        // selected before the panel is told to show the playing one.
        gig.setGigMode (true);
        editor->setGigMode (true);
        gig.selectGigSlot (0);
        panel->showPlayingSlot();
        wait (1200); // until the slots have seen what is in them
    }

private:
    // As a member of the derived class, the panel is gone before the base destroys the editor that
    // it refers to.
    std::unique_ptr<gigPanel> panel;
};

/** One module in the view where it belongs. Only its panel is seen. */
class DrawnModule : public DrawnEditor
{
public:
    explicit DrawnModule (const DrawOptions& options) : DrawnEditor (options)
    {
        const auto* const entry = moduleCatalogue::getInstance().findByName (options.module);
        if (entry == nullptr)
            throw DrawError (moduleCatalogue::getInstance().explainMissing (options.module) + ".");
        // The order of the tests decides: a module with a pedal panel goes to the pedals even if
        // it is also listed under Effects, and whatever is neither goes to the amplifiers.
        const auto kind = entry->hasPedalGui                             ? jEngineGUI::stomps
                          : entry->categories.contains ("Effects", true) ? jEngineGUI::effects
                                                                         : jEngineGUI::amps;
        // The base may have loaded a preset, so its modules are cleared away and the new one
        // stands alone.
        getEngine().clearChains();
        module = getEngine().insertModule (entry->uuid, 0, kind);
        if (module == nullptr)
            throw DrawError (options.module + " can't be played.");
        // The values are set before open(), so the panel is built with them already in place.
        for (const auto& [name, value] : options.values)
            module->setParameter (name, value);
        open();
        editor->setShownView (0, kind);
        wait (100);
    }

    juce::Component& getWindow() override { return *module->getGUI(); }
    juce::Component* findPart (const juce::String& name) override { return findBelow (getWindow(), name); }
    // Here a name means a parameter of the module, not a control on its panel, so values can be
    // read that no control shows.
    juce::String getValue (const juce::String& name) override { return module->getParameter (name).toString(); }

private:
    // The engine owns the module, so the pointer holds only as long as the chains are left as they
    // are.
    jcModule* module;
};
} // namespace

std::unique_ptr<Drawing> drawEditor (const DrawOptions& options)
{
    auto drawn = std::make_unique<DrawnEditor> (options);
    // The constructor leaves this to its caller, whereas DrawnGig and DrawnModule open themselves
    // once they are built.
    drawn->open();
    return drawn;
}

std::unique_ptr<Drawing> drawGig (const DrawOptions& options) { return std::make_unique<DrawnGig> (options); }

void photographBank (const DrawOptions& options)
{
    Photographer camera (options);
    camera.open();
    // Each folder directly inside the bank counts as a preset; deeper ones are not visited. One
    // editor serves them all. The first preset that can't be loaded or written ends the run, and
    // the pictures taken before it remain.
    for (const auto& preset : options.bank.findChildFiles (juce::File::findDirectories, false))
        camera.photograph (preset);
}

std::unique_ptr<Drawing> drawModule (const DrawOptions& options) { return std::make_unique<DrawnModule> (options); }
