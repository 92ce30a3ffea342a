/*
 * Wraps a mixerio_panel in a dialog and shrinks it to fit the parent's height.
 */
#include "gui/act/mixerio_forced.h"

#include "engine/jcengine/jcengine.h"

mixerio_forced::mixerio_forced (juce::Component* parent, jcEngine& engine, bool isInput, bool isInstrumentModeler)
    : jpseudomodaldialog (parent, nullptr, &engine.getArchive(), isInput ? "Input Mixer" : "Output Mixer"),
      panel (parent, engine, isInput, isInstrumentModeler)
{
    if (isInstrumentModeler)
        setTitleBarAndButtonsHidden (true, false);
    addAndMakeVisible (panel);

    // At least 1, as it divides below. A panel 1400 high in a parent of 1000 gets 700 / 1400 =
    // 0.5.
    const int width = panel.getWidth(), height = std::max (1, panel.getHeight());
    const double scale = std::min ((int) (0.7 * getParentHeight()), height) / (double) height;
    if (scale < 1.0)
        panel.setTransform (juce::AffineTransform::scale ((float) scale));
    centreInParent ((int) (width * scale), (int) (height * scale));
}
