#include "gui/act/wizard_actprofiler_v3_analyze.h"

#include "common/userdoor.h"
#include "gui/act/jcontrolanywhere.h"
#include "gui/framework/dialogs/progressbar.h"
#include "storage/sharedfolder.h"

namespace
{
constexpr auto demoOption = "AC_demo", lastStep = "actprofiler_demo_software";
const juce::Rectangle<int> statusArea{ 384, 260, 320, 44 };

/** How a circuit tells its dialog of its work. */
enum Command
{
    dialogShown = 50,
    progressMade = 52,
    messageLeft = 53
};

constexpr auto graphElement =
    R"(  <jGraph x="129" y="253" cx="320" cy="152" MapName="RESPONSE" bToggle="1"
              bFader="0" iMomentaryButtonValue="1" fMin="0" fMax="1" fLog="0"
              bFloatTooltipIsLog="1" fTipMin="0" fTipMax="0" bg="standard"
              bgscale="100" colLabel="bc0d0a1e" fLabelSize="11" typeface=""
              fLabelSizeHorizScale="1" fAmount="1" fAmount2="1" tipformat=""
              tipformat_integer="" bCentreText="0" bGlassyHighlight="204" bUseInfo1="1"
              bUseInfo2="1" bUseInfo3="0" bUseInfo4="0" iCondition1="0" bForceSiblingRefresh="0"/>)";

/** The graph ends at 22.05 kHz, wherever the spectrum does, and has room for 80 dB. */
juce::var makeCurve (const juce::var& spectrum, double sampleRate)
{
    constexpr double highestHz = 22050.0;
    constexpr float range = 80.0f;
    const auto* const block = spectrum.getBinaryData();
    if (block == nullptr || block->isEmpty() || sampleRate <= 0.0)
        return spectrum;

    std::vector<float> levels (block->getSize() / sizeof (float));
    block->copyTo (levels.data(), 0, levels.size() * sizeof (float));
    const float floor = *std::max_element (levels.begin(), levels.end()) - range;
    levels.resize ((size_t) ((double) levels.size() * 2.0 * highestHz / sampleRate), floor);
    for (auto& level : levels)
        level = std::max (level, floor);
    return juce::MemoryBlock (levels.data(), levels.size() * sizeof (float));
}
} // namespace

wizard_actprofiler_v3_analyze::wizard_actprofiler_v3_analyze (CloneCircuit& cloner, genericlistener* wizard)
    : wizardComponentAdvanced (cloner, wizard, analyze),
      graph (
          add (std::make_unique<jControlAnywhere> (this, cloner.getCircuit().getUserData()), { 384, 104, 320, 152 })),
      status (addText ({}, statusArea)),
      cancel (addButton ("CANCEL", { 288, 352, 150, 24 }, [this] { goTo ("done"); })),
      back (addButton ("BACK", { 104, 352, 150, 24 }, [this] { goTo ("start"); })),
      guitar (addButton ("GUITAR", { 64, 304, 104, 24 }, [this] { writeTestToneClip (false); })),
      bass (addButton ("BASS", { 188, 304, 104, 24 }, [this] { writeTestToneClip (true); })),
      load (addButton ("LOAD CLIP", { 472, 308, 150, 24 }, [this] { loadClip(); })),
      next (addButton ("FINALIZE...", { 472, 352, 150, 24 }, [this] { goTo ("finalize"); }))
{
    graph.load (graphElement);
    status.setFont (juce::Font (13.0f)); // three lines, for why an analysis can't start

    using Side = juce::Justification;
    addText ("CREATE TARGET TEST CLIP", { 24, 72, 200, 24 }, Side::centredLeft, true);
    addText (
        "Rig Mirror will need a recorded clip of the amp you wish to clone.\n\nLive amps benefit from Rig Mirror's "
        "generated test tone. Load it into your favourite DAW. Route the test tone to output of the DAW, and plug "
        "it into the target amp. At the same time, record the output of the amp with a Mic. \nThe recorded clip "
        "can then be loaded into the next step, \"LOAD CLIP\".",
        { 24, 102, 320, 186 }, Side::topLeft);
    addText ("DOWNLOAD TEST TONE CLIP:", { 80, 280, 215, 24 });
    addText ("LOAD TARGET CLIP", { 376, 72, 150, 24 }, Side::centredLeft, true);

    auto& demo = add (std::make_unique<juce::ToggleButton> ("Demo"), { 636, 308, 72, 24 });
    demo.setTooltip ("Play a demonstration of the result when done.");
    demo.setToggleState (readOptionFlag (demoOption, true), juce::dontSendNotification);
    demo.onClick = [&demo] { writeOptionFlag (demoOption, demo.getToggleState()); };

    cloner.getCircuit().attachRealtimeDialog (this);
    updateButtons();
    show();
    startTimer (100);
}

wizard_actprofiler_v3_analyze::~wizard_actprofiler_v3_analyze()
{
    stopTimer();
    if (auto* const cloner = getCloner())
    {
        cloner->getCircuit().attachRealtimeDialog (nullptr);
        cloner->cancelAnalysis();
    }
}

void wizard_actprofiler_v3_analyze::updateButtons()
{
    const bool isFree = analysisDone || !analysisRunning;
    const bool isBass = (int) getModuleValue ("CHARACTER") == bassCharacter;
    for (auto* const always : { &cancel, &back, &load })
        always->setEnabled (isFree);
    guitar.setEnabled (isFree && !isBass);
    bass.setEnabled (isFree && isBass);
    next.setEnabled (analysisDone);
}

// Clips
void wizard_actprofiler_v3_analyze::loadClip()
{
    auto* const cloner = getCloner();
    if (cloner == nullptr)
        return;
    cloner->chooseRecordedClips (
        [page = SafePointer<wizard_actprofiler_v3_analyze> (this)] (bool isRunning, const juce::String& reason)
        {
            if (page == nullptr)
                return;
            page->status.setText (reason, juce::dontSendNotification);
            if (!isRunning)
                return;
            page->analysisRunning = true;
            page->analysisDone = false;
            page->updateButtons();
        });
}

void wizard_actprofiler_v3_analyze::writeTestToneClip (bool forBass)
{
    if (auto* const cloner = getCloner())
        cloner->writeTestToneClip (forBass,
                                   [] (bool wasSaved)
                                   {
                                       if (wasSaved)
                                           notifyUser ("Once the recorded amp clip is available, you may continue with "
                                                       "\"LOAD CLIP\".\nIf you need to close this wizard, please "
                                                       "return here at a later time.");
                                   });
}

// The analysis
void wizard_actprofiler_v3_analyze::timerCallback()
{
    auto* const cloner = getCloner();
    if (!analysisRunning || cloner == nullptr)
        return;
    if (!analysisDone && !cloner->isAnalysing()) // it was given up
    {
        analysisRunning = false;
        updateButtons();
    }
    auto& circuit = cloner->getCircuit();
    graph.setValue ("RESPONSE", makeCurve (circuit.getParameterRaw ("FETCH_TARGET"), circuit.sampleRate));
    repaint();
}

void wizard_actprofiler_v3_analyze::handleCommandMessage (int commandId)
{
    if (commandId == dialogShown) // also for each of several clips
    {
        progress = {};
        analysisRunning = true;
        analysisDone = false;
        updateButtons();
    }
    else if (commandId == progressMade && getCloner() != nullptr)
        progress = getCloner()->getCircuit().getRealtimeDialogState();
    else if (commandId == messageLeft)
        return takeMessage();
    else
        return;
    repaint();
}

/** The end of a step: the circuit goes on from here, on the message thread. */
void wizard_actprofiler_v3_analyze::takeMessage()
{
    auto* const cloner = getCloner();
    juce::String name, text;
    if (cloner == nullptr)
        return;
    const SafePointer stillHere (this);
    if (cloner->getCircuit().takeRealtimeMessage (name, text))
        cloner->getCircuit().parameterChanged (name, text);
    if (stillHere == nullptr)
        return;
    if (name.equalsIgnoreCase (lastStep))
    {
        analysisDone = true;
        updateButtons();
    }
    progress.text.clear();
    progress.value = progress.from;
    repaint();
}

void wizard_actprofiler_v3_analyze::paint (juce::Graphics& g)
{
    if (!analysisRunning || analysisDone)
        return;
    g.addTransform (juce::AffineTransform::scale ((float) scale));
    g.setFont (15.0f);
    const auto text = juce::StringArray::fromLines (progress.text)[0];
    g.setColour (juce::Colours::white);
    g.drawFittedText (text, statusArea.withTrimmedBottom (6), juce::Justification::centredTop, 1);

    const auto bar = statusArea.withHeight (20).withY (statusArea.getY() +
                                                       (text.isNotEmpty() ? 20 : statusArea.getHeight() / 2 - 10));
    const double share = juce::jlimit (0.0, 1.0, progress.value / 100.0);
    paintProgressBar (g, bar, share);
    if (progress.value <= 0.0)
        return;
    g.setColour (juce::Colours::white);
    g.drawText (describeProgress (share, progress.value, progress.unit), bar, juce::Justification::centred);
}
