#include "gui/act/profilingprogress.h"

#include "engine/core/signalpath.h"
#include "engine/jcengine/jcengine.h"
#include "gui/framework/control/guiscale.h"
#include "gui/framework/dialogs/progressbar.h"

namespace
{
constexpr auto routing = "global_streaming_routing";
}

profilingprogress::profilingprogress (juce::Component* parent, jcEngine& engineToAsk, bool ofInstrument)
    : jpseudomodaldialog (parent, nullptr, &engineToAsk.getArchive(),
                          ofInstrument ? "Profiling sound of guitar..." : "Profiling sound of preset..."),
      engine (engineToAsk), isInstrument (ofInstrument)
{
    if (isInstrument)
    {
        routingBefore = engine.getValue (routing);
        engine.setValue (routing, SignalPath::pickupProfiling, true, true);
    }
    const auto scale = getGuiScaling (this);
    centreInParent ((int) (500 * scale), (int) (200 * scale));
    startTimer (25);
}

profilingprogress::~profilingprogress()
{
    finish (false);
    if (isInstrument)
        engine.setValue (routing, routingBefore, true, true);
}

void profilingprogress::finish (bool goesOn)
{
    if (std::exchange (isFinished, true))
        return;
    stopTimer();
    if (isInstrument)
        engine.finishInputProfiling (goesOn);
    else
        engine.finishOutputProfiling (goesOn);
}

void profilingprogress::timerCallback()
{
    const auto query = juce::String (isInstrument ? "pickupprofileprogress" : "profileprogress");
    const double progress = engine.getValue (query);
    level = progress >= level ? progress : 0.75 * level + 0.25 * progress;
    isTooQuiet = (int) engine.getValue (query + "_status") == 1;
    if (progress > 1.5 && isShownComplete)
    {
        finish (true);
        closeAsync ({});
    }
    else
        repaint();
}

void profilingprogress::paint (juce::Graphics& g)
{
    const auto scale = getGuiScaling (this);
    const int x = (int) (getWidth() * 0.1), width = (int) (getWidth() * 0.8);
    const juce::Rectangle bar (x, (int) (115 * scale), width, (int) (21 * scale));
    isShownComplete = isShownComplete || level > 1.0;

    const auto share = juce::jlimit (0.0, 1.0, level);
    paintProgressBar (g, bar, share, isTooQuiet);

    g.setFont ((float) (14 * scale));
    g.setColour (findColour (juce::ComboBox::textColourId));
    g.drawFittedText ("Please play something on all strings of the instrument!\n(Or allow the plug-in host to run the "
                      "track.)\n\nTry to hit as many notes as you can.",
                      { x, (int) (30 * scale), width, (int) (60 * scale) }, juce::Justification::centred, 5);
    if (isShownComplete)
        return;
    if (isTooQuiet)
        g.setFont (g.getCurrentFont().boldened());
    g.drawText (isTooQuiet ? "Insufficient volume!" : juce::String ((int) (share * 100)) + "%", bar,
                juce::Justification::centred);
}
