#pragma once

#include "ampmodels/ampsheet.h"
#include "ampmodels/comparison.h"
#include "spice/spicecircuit.h"

#include <complex>
#include <map>

using Responses = std::vector<std::complex<double>>;

/** The circuits of a sheet, wired like those of a module: they measure each other's loads and voltages, and play. */
class AmpNetwork : public Player
{
public:
    using Stage = spicecircuit<double>;

    explicit AmpNetwork (const AmpSheet&);

    /** Brings everything to its operating point. */
    void prepare();

    bool hasKnob (const juce::String& name) const;
    void setKnob (const juce::String& name, double position);

    /** What the output transformer sees takes the place of the samples. */
    void play (std::span<float> samples) override;

    /** Those that bend the signal, in the order of the signal, then the splitter and the power stage. */
    const std::vector<Stage*>& getTubes() const { return tubes; }
    Stage& getSplitter() const { return *tubes[tubes.size() - 2]; }
    Stage& getPowerStage() const { return *tubes.back(); }
    Stage& getSupply() const { return static_cast<Stage&> (*circuits.back()); }

    /** How the plate of a tube follows a net for small signals, through all that isn't bent on the way. The nets are
        "in", the plates of other tubes and "feedback". */
    Responses measure (const juce::String& net, Stage& to, std::span<const double> frequencies,
                       const char* plate = "OutA");
    /** From the input of a stage to one of its nodes, alone. */
    Responses measureOpenLoop (Stage&, std::span<const double> frequencies, const char* node = "OutA");
    /** From the plate to the output, for stages that have their coupling capacitor behind it. */
    Responses measurePlateCoupling (Stage&, std::span<const double> frequencies);
    juce::String getPlateNet (const Stage& tube) const { return tube.getOutputNetName (0); }

    /** The same network for "render --network". */
    std::unique_ptr<juce::XmlElement> toXml() const;

private:
    struct Connection
    {
        II_circuit* circuit;
        juce::String parameter;
    };

    II_circuit& add (const AmpSheet::Stage&);
    void addSupply (const AmpSheet::Stage&);
    void connect();
    void reset();
    Responses measureStage (Stage&, const juce::String& input, const juce::String& node,
                            std::span<const double> frequencies);

    std::vector<std::unique_ptr<II_circuit>> circuits;
    std::vector<Stage*> tubes;
    std::map<juce::String, std::vector<Connection>> knobs;
    std::map<II_circuit*, juce::StringArray> given; // the values that the sheet names
    std::map<std::pair<II_circuit*, juce::String>, Responses> measured;
    SamplePair input;
    const SamplePair* output = &input;
};
