#pragma once

#include "drawings/circuitplan.h"
#include "paint/gallery.h"

/** The paper that a circuit is drawn on, in pixels: what goes into the drawing file, and what is printed beneath. */
class Paper
{
public:
    void addWire (Node from, Node to);
    void addPart (const Symbol& symbol, const juce::String& word, const juce::String& name, Node corner, Turn turn);
    void addGround (Node place);
    void addPort (const Port& port, Node place);

    /** Prints a symbol that nobody can change. */
    void print (const Symbol& symbol, Node corner, Turn turn);
    void printDot (Node place);
    /** A line of text, as high as the letters of its size; the part of its length that lies left of x is 0 to 1. */
    void printText (const juce::String& text, Node baseline, float size, float part = 0, bool isBold = false);

    void write (Gallery& gallery, const juce::String& typeName, juce::Rectangle<int> frame) const;

private:
    juce::StringArray lines, ports; ///< what lies on top of others comes last in the file: the mouse finds the first
    juce::Path ink;
    juce::Path letters;
};

float measureText (const juce::String& text, float size, bool isBold = false);
