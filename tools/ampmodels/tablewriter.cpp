#include "ampmodels/tablewriter.h"

#include <map>

namespace
{
juce::String text (double value)
{
    char buffer[32];
    std::snprintf (buffer, sizeof (buffer), "%.6g", value);
    return buffer;
}

juce::String exactText (double value)
{
    char buffer[32];
    std::snprintf (buffer, sizeof (buffer), "%.10g", value);
    return buffer;
}

/** Gives every curve a name, and equal ones the same. */
class Curves
{
public:
    juce::String getName (TaperCurve curve)
    {
        juce::StringArray points;
        for (const auto& point : curve)
            points.add ("{ " + text (point.x) + ", " + text (point.y) + " }");
        const auto list = points.joinIntoString (", ");
        auto& name = names[list];
        if (name.isEmpty())
        {
            name = "curve" + juce::String (names.size());
            declarations << "constexpr breakpoint " << name << "[]{ " << list << " };\n";
        }
        return name;
    }

    juce::String declarations;

private:
    std::map<juce::String, juce::String> names;
};

class RecordWriter
{
public:
    RecordWriter (Curves& c, const AmpModelRecord& r) : curves (c), record (r) {}

    juce::String write()
    {
        const AmpModelRecord plain;
#define FIELD(name) field (#name, record.name, plain.name)
        FIELD (topologyId);
        FIELD (inputShelfFrequency);
        FIELD (inputShelfGainDb);
        FIELD (gain1ScaleDb);
        FIELD (gain1Taper);
        FIELD (gain2ScaleDb);
        FIELD (gain2Taper);
        FIELD (masterScaleDb);
        FIELD (masterTaper);
        FIELD (toneStackId);
        FIELD (brightFrequency);
        FIELD (brightGainDb);
        FIELD (brightSecondGainDb);
        FIELD (gain1CurveA);
        FIELD (gain1CurveB);
        FIELD (stageGainDb);
        FIELD (shaper);
        FIELD (shaperGainDb);
        FIELD (shaperBias);
        FIELD (couplingGain);
        FIELD (polarityA);
        FIELD (polarityB);
        FIELD (couplingFrequency);
        FIELD (stageLowpassKhz);
        FIELD (stageHighpassHz);
        FIELD (stageShelfHz);
        FIELD (stageShelfGainDb);
        FIELD (stageFilterHz);
        FIELD (stageFilterGainDb);
        FIELD (stageFilterType);
        FIELD (powerDriveScale);
        FIELD (masterExtra);
        FIELD (powerBias);
        FIELD (powerSmoothingGain);
        FIELD (powerFactorA);
        FIELD (powerFactorB);
        FIELD (powerInputGainDb);
        FIELD (powerFactorC);
        FIELD (powerFactorD);
        FIELD (powerFactorE);
        FIELD (powerFactorF);
        FIELD (powerFactorG);
        FIELD (powerFactorH);
        FIELD (powerShaper);
        FIELD (outputHighpassHz);
        FIELD (masterOnePoleKhz);
        FIELD (outputHighpass2Hz);
        FIELD (powerSmoothingFrequency);
        FIELD (sagFrequency);
        FIELD (powerShelfFrequency);
        FIELD (powerShelfGainDb);
        FIELD (outputHighpass3Hz);
        FIELD (presenceFrequency);
        FIELD (presenceGainDb);
        FIELD (presenceBaseFrequency);
        FIELD (presenceDepth);
        FIELD (outputShelfFrequency);
        FIELD (outputShelfGainDb);
        FIELD (envelopeFrequency);
        FIELD (envelopeGainADb);
        FIELD (envelopeGainBDb);
        FIELD (envelopeFactor);
        FIELD (envelopeFlag);
        FIELD (floorDb);
        FIELD (outputLevelDb);
        FIELD (filterSet);
        FIELD (tremolo);
        FIELD (tremoloSmoothingFrequency);
#undef FIELD
        return "    { " + fields.joinIntoString (",\n      ") + " }";
    }

private:
    void field (const char* name, double value, double plain)
    {
        if (text (value) != text (plain))
            add (name, text (value));
    }

    void field (const char* name, TaperCurve curve, TaperCurve)
    {
        if (!curve.empty())
            add (name, curves.getName (curve));
    }

    template <size_t N>
    void field (const char* name, const std::array<double, N>& values, const std::array<double, N>& plain)
    {
        if (values == plain)
            return;
        juce::StringArray list;
        for (const double value : values)
            list.add (text (value));
        add (name, "{ " + list.joinIntoString (", ") + " }");
    }

    template <size_t N>
    void field (const char* name, const std::array<WaveshaperDescriptor, N>& shapers,
                const std::array<WaveshaperDescriptor, N>&)
    {
        juce::StringArray list;
        for (const auto& shaper : shapers)
            if (shaper.size > 0)
                list.add ("{ " + juce::String (shaper.size) + ", " + exactText (shaper.inputMin) + ", " +
                          exactText (shaper.inputMax) + ", " + curves.getName (shaper.points) + " }");
            else
                list.add ("{}");
        while (list[list.size() - 1] == "{}")
            list.remove (list.size() - 1);
        add (name, "{ { " + list.joinIntoString (", ") + " } }");
    }

    void field (const char* name, const std::array<FilterParameterSet, 2>& sets,
                const std::array<FilterParameterSet, 2>&)
    {
        juce::StringArray list;
        for (const auto& set : sets)
            list.add ("{ BiquadType (" + juce::String ((int) set.type) + "), " + text (set.frequency) + ", " +
                      text (set.gainDb) + ", " + text (set.outputGainDb) + ", " + text (set.q) + " }");
        add (name, "{ { " + list.joinIntoString (", ") + " } }");
    }

    void add (const char* name, const juce::String& value) { fields.add ("." + juce::String (name) + " = " + value); }

    Curves& curves;
    const AmpModelRecord& record;
    juce::StringArray fields;
};

juce::String writePosition (const StackPosition& p)
{
    constexpr std::array names{ "fixed", "treble", "middle", "bass", "presence", "fifth" };
    return "{ StackPosition::" + juce::String (names[p.source]) + ", " + juce::String (p.taper) + ", " +
           text (p.scale) + ", " + text (p.offset) + " }";
}
} // namespace

juce::String writeModelTables (const ModelTables& tables)
{
    Curves curves;
    juce::StringArray records, stacks, tapers;
    for (const auto& record : tables.records)
        records.add (RecordWriter (curves, record).write());
    for (int i = 1; i <= 13; ++i)
        tapers.add (curves.getName (getStackTaper (i)));

    juce::String terms;
    for (const auto& stack : tables.stacks)
    {
        const auto name = "stack" + juce::String (stack.topologyId);
        juce::StringArray list;
        for (const auto& term : stack.terms)
            list.add ("{ " + juce::String (term.denominator ? 1 : 0) + ", " + juce::String (term.power) + ", " +
                      juce::String (term.t) + ", " + juce::String (term.m) + ", " + juce::String (term.l) + ", " +
                      juce::String (term.x) + ", " + exactText (term.value) + " }");
        terms << "constexpr StackTerm " << name << "[]{ " << list.joinIntoString (", ") << " };\n";
        stacks.add ("    { " + juce::String (stack.topologyId) + ", " + (stack.useSlot2 ? "true" : "false") + ", " +
                    exactText (stack.gain) + ", " + writePosition (stack.t) + ", " + writePosition (stack.m) + ", " +
                    writePosition (stack.l) + ", " + writePosition (stack.x) + ", " + name + " }");
    }

    juce::String source;
    source << "// Made by tools/ampmodels out of the sheets there. Change those and let it write this file again.\n"
              "// clang-format off\n\n"
              "#include \"amps/simulation/ampmodelrecord.h\"\n"
              "#include \"amps/simulation/tonestackcoefs.h\"\n\n"
              "namespace\n{\n"
           << curves.declarations << "\n"
           << "const std::array<AmpModelRecord, ampModelCount> records{ {\n"
           << records.joinIntoString (",\n") << "\n} };\n\n"
           << "// denominator, power of s, powers of the shares, value\n"
           << terms << "\nconst ToneStackFormula stacks[]{\n"
           << stacks.joinIntoString (",\n") << "\n};\n\n"
           << "const TaperCurve stackTapers[]{ " << tapers.joinIntoString (", ") << " };\n"
           << "} // namespace\n\n"
              "const AmpModelRecord& getAmpModelRecord (int modelNumber) { return records[(size_t) modelNumber]; }\n\n"
              "const ToneStackFormula* findToneStackFormula (int topologyId)\n{\n"
              "    for (const auto& stack : stacks)\n"
              "        if (stack.topologyId == topologyId)\n"
              "            return &stack;\n"
              "    return nullptr;\n}\n\n"
              "TaperCurve getStackTaper (int number) { return stackTapers[number - 1]; }\n";
    return source;
}
