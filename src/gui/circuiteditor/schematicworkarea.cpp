/*
 * Shows the circuits' panels on a large paper that can be dragged and zoomed within a viewport.
 * Two scales are nested: the wrapper carries the scale of the user interface, the paper inside it
 * the zoom. After a change of zoom or page size the paper is fitted again, and the wrapper follows
 * its size, which tells the viewport how far it can scroll. The wires are computed once, after all
 * panels have been placed, and are kept in the paper's own points, so zooming doesn't touch them.
 */
#include "gui/circuiteditor/schematicworkarea.h"

#include <cmath>

namespace
{
constexpr float firstZoom = 0.25f, leastZoom = 0.125f, mostZoom = 1.0f, zoomStep = 1.2f;

/** Wires that run backwards swing out, long ones hang through. */
juce::Path makeCurve (juce::Point<float> start, juce::Point<float> startHandle, juce::Point<float> end,
                      juce::Point<float> endHandle)
{
    const auto way = start - end;
    float backwards = 1;
    if (way.x > 0)
    {
        // Falls from 1 to 0.1 the further the end lies to the left of the start: 10 points back
        // give 0.6, and from 22.5 on it stays at 0.1. With 0.6 the handles move apart by about 0.4
        // of the height between the ends, each in its own direction.
        backwards = juce::jlimit (0.1f, 1.0f, 1 - 0.04f * way.x);
        const float swing = std::trunc ((1 - backwards) * way.y);
        startHandle.y -= swing;
        endHandle.y += swing;
    }
    if (const float length = std::hypot (way.x, way.y); length > 100)
    {
        // Up to a length of 200 the limit gives 1 and nothing changes; from 290 on it is 0.1. A
        // forward wire 200 across and 150 down has length 250 and tension 0.5, so its start handle
        // moves about 0.5 * 200 * 1.2 = 120 to the right.
        const float tension = juce::jlimit (0.1f, 1.0f, 1 - 0.01f * (length - 200));
        startHandle.x += std::abs (std::trunc ((1 - tension) * way.x * (backwards + 0.2f)));
    }
    juce::Path curve;
    curve.startNewSubPath (start);
    curve.cubicTo (startHandle, endHandle, end);
    return curve;
}
} // namespace

//==== The paper ====
hugeschematicbackground::hugeschematicbackground (juce::Viewport& page) : view (page)
{
    setOpaque (true);
    setTransform (juce::AffineTransform::scale (firstZoom));
}

void hugeschematicbackground::addWire (const pinAnchor& from, const pinAnchor& to)
{
    // A null source means screen coordinates, which is what the anchors hold. The handle is added
    // before the conversion, so it is scaled together with the points.
    const auto toLocal = [this] (juce::Point<float> point) { return getLocalPoint (nullptr, point); };
    const auto start = toLocal (from.point), end = toLocal (to.point);
    wires.push_back ({ makeCurve (start, toLocal (from.point.translated (from.handle, 0)), end,
                                  toLocal (to.point.translated (to.handle, 0))),
                       start, end });
    repaint();
}

void hugeschematicbackground::fitBackgroundToContent()
{
    // The page measured in the paper's points: at zoom 0.25 a page 800 wide needs 3200. This is
    // the least size, so that the paper fills the page even with few panels.
    auto width = (int) (view.getWidth() / getZoom()), height = (int) (view.getHeight() / getZoom());
    for (const auto* child : getChildren())
    {
        width = std::max (width, child->getRight());
        height = std::max (height, child->getBottom());
    }
    setSize (width, height);
}

void hugeschematicbackground::mouseDown (const juce::MouseEvent& event)
{
    // Screen positions, because the paper itself moves during the drag and local ones would move
    // with it.
    lastScreenPosition = event.getScreenPosition();
}

void hugeschematicbackground::mouseDrag (const juce::MouseEvent& event)
{
    const auto position = event.getScreenPosition();
    view.setViewPosition (view.getViewPosition() + lastScreenPosition - position);
    lastScreenPosition = position;
}

/** What lies under the mouse stays there, as far as the page can move. */
void hugeschematicbackground::mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    const auto position = event.getEventRelativeTo (this).position;
    // Where the point under the mouse appears in the page before the zoom. After it, the same
    // point of the paper is converted again and the page scrolls by the difference.
    const auto before = view.getLocalPoint (this, position);
    const float steps = wheel.isReversed ? -wheel.deltaY : wheel.deltaY;
    const auto zoom = juce::jlimit (leastZoom, mostZoom, getZoom() * std::pow (zoomStep, steps));
    setTransform (juce::AffineTransform::scale (zoom));
    // Must come before the scrolling, since the viewport limits its position by the size of its
    // content.
    fitBackgroundToContent();
    view.setViewPosition (view.getViewPosition() + (view.getLocalPoint (this, position) - before).roundToInt());
    repaint();
}

void hugeschematicbackground::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colours::white);
    for (const auto& wire : wires)
    {
        const float distance = wire.start.getDistanceFrom (wire.end);
        // Wires up to 400 long are black, longer ones fade: at 1000 the alpha is exp(-1), about
        // 0.37, and it never falls below 0.075.
        const float alpha = juce::jlimit (0.075f, 1.0f, std::exp (-std::max (0.0f, distance - 400) / 600));
        g.setColour (juce::Colours::black.withAlpha (alpha));
        g.strokePath (wire.curve, juce::PathStrokeType (2));
    }
}

//==== The page ====
/** What the page scrolls: always as large as the zoomed paper within. */
class SchematicWorkarea::ComponentWrapper : public juce::Component
{
public:
    explicit ComponentWrapper (juce::Component& content) : wrapped (content)
    {
        addAndMakeVisible (wrapped);
        childBoundsChanged (&wrapped);
    }

    void childBoundsChanged (juce::Component*) override
    {
        // A paper 3200 wide at zoom 0.25 makes the wrapper 800 wide. Setting a position that is
        // already there sends no further message, so this doesn't call itself without end.
        const float zoom = wrapped.getTransform().mat00;
        wrapped.setTopLeftPosition (0, 0);
        setSize ((int) (wrapped.getWidth() * zoom), (int) (wrapped.getHeight() * zoom));
    }

private:
    juce::Component& wrapped;
};

SchematicWorkarea::SchematicWorkarea (juce::Component* dialogHost, const std::vector<II_circuit*>& circuits,
                                      float guiScale)
    : wrapper (std::make_unique<ComponentWrapper> (background))
{
    setOpaque (true);
    wrapper->setTransform (juce::AffineTransform::scale (guiScale));
    // The viewport doesn't own the wrapper; the unique_ptr does. The destructor therefore detaches
    // it while it still exists.
    setViewedComponent (wrapper.get(), false);
    setScrollBarsShown (false, false, false, false);

    for (auto* circuit : circuits)
    {
        // All panels share the counters and the symbols, and keep their addresses. Both are
        // declared before the panels, so they are destroyed after them.
        panels.push_back (circuit->createCircuitPanel<circuitpanel> (true, dialogHost, this, &counters, &symbols));
        const auto place = circuit->getSchematicPosition();
        panels.back()->setTopLeftPosition ((int) place.x, (int) place.y);
        background.addAndMakeVisible (*panels.back());
    }
    background.fitBackgroundToContent();
    addWires (circuits);
}

SchematicWorkarea::~SchematicWorkarea() { setViewedComponent (nullptr, false); }

void SchematicWorkarea::addWires (const std::vector<II_circuit*>& circuits)
{
    for (size_t i = 0; i < circuits.size(); ++i)
        for (int pin = 0; pin < II_circuit::numPins; ++pin)
        {
            II_circuit* source = nullptr;
            juce::String sourcePin;
            const auto& name = circuits[i]->getInputPinName (pin);
            if (name.isEmpty() || !circuits[i]->getInputSource (pin, source, sourcePin))
                continue;
            // A source that isn't among these circuits gets no wire. The position found also
            // serves as the index of the panel, because panels are in the order of the circuits.
            const auto from = std::find (circuits.begin(), circuits.end(), source);
            pinAnchor start, end;
            if (from != circuits.end() &&
                panels[(size_t) (from - circuits.begin())]->findPinAnchor (sourcePin, start) &&
                panels[i]->findPinAnchor (name, end))
                background.addWire (start, end);
        }
}

void SchematicWorkarea::paint (juce::Graphics& g) { g.fillAll (juce::Colours::white); }

void SchematicWorkarea::resized()
{
    background.fitBackgroundToContent();
    juce::Viewport::resized();
}
