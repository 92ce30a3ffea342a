/*
 * Plays sines through equaliser pedals and compares the level that comes out with the decibels the
 * knobs promise. The first test works from tables: a row names knobs, a frequency and an expected
 * level, and a new player is built for each row and sample rate, so no setting or filter memory
 * leaks into the next one. The second test keeps one player running while a knob jumps, and looks
 * for a kink in the wave.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

namespace
{
// One row of a table. Knobs that it doesn't name stay at the pedal's defaults, and hz is both the
// note played and the frequency measured.
struct Response
{
    std::vector<std::pair<const char*, double>> knobs;
    double hz, decibels;
};

void expectResponses (FxPlayer::Register registerTypes, const char* type, std::initializer_list<Response> responses)
{
    for (const double rate : { 24000.0, 48000.0, 96000.0 })
        for (const auto& [knobs, hz, decibels] : responses)
        {
            juce::String trace;
            trace << type << " at " << rate << ": " << hz << " Hz";
            FxPlayer player (registerTypes, type, rate);
            for (const auto& [name, value] : knobs)
            {
                player.set (name, value);
                trace << ", " << name << " " << value;
            }
            SCOPED_TRACE (trace);
            // The level is taken at the end of a full second, when the filters have settled.
            // Dividing by the peak of 0.1 makes 0 dB mean "unchanged"; a row of -20 expects a peak
            // of 0.01.
            const auto samples = player.playSine (hz, 1, 0.1);
            EXPECT_NEAR (toDecibels (measurePeakAt (getEnd (samples), hz, rate) / 0.1), decibels, 0.4);
        }
}
} // namespace

TEST (Equalisers, BoostAndCutAsTheKnobsSay)
{
    // An iType1 of -1 must act like the untouched default. Types 2, 3 and 4 are all 3 dB down at
    // 100 Hz and get steeper: an octave lower, Butterworth filters of order 1, 2 and 4 lose 10
    // log10 (1 + 4), (1 + 16) and (1 + 256), which is 7, 12.3 and 24.1 dB.
    expectResponses (registerParaEQSESPCircuit, "ParaEQSESP_circuit",
                     { { {}, 40, 0 },
                       { {}, 5000, 0 },
                       { { { "fGain1", 12 } }, 20, 12 }, // a shelf
                       { { { "fGain1", 12 }, { "iType1", -1 } }, 20, 12 },
                       { { { "fGain1", 12 }, { "iType1", 1 } }, 100, 12 },
                       { { { "fGain1", 12 }, { "iType1", 1 } }, 20, 0.8 },
                       { { { "iType1", 2 } }, 100, -3 },
                       { { { "iType1", 2 } }, 50, -7 },
                       { { { "iType1", 3 } }, 50, -12.3 },
                       { { { "iType1", 4 } }, 100, -3 },
                       { { { "iType1", 4 } }, 50, -24.1 },
                       { { { "iType1", 5 } }, 200, -2.4 },
                       { { { "fGain2", -9 }, { "fFreq2", 700 }, { "fQ2", 4 } }, 700, -9 },
                       { { { "fGain3", 9 }, { "fFreq3", 700 }, { "fQ3", 4 } }, 350, 0.5 },
                       { { { "fGain4", -12 }, { "fFreq4", 1000 } }, 8000, -12 },
                       { { { "iType4", 4 }, { "fFreq4", 500 } }, 500, -3 },
                       { { { "iType4", 4 }, { "fFreq4", 500 } }, 1000, -24.1 } });
    expectResponses (registerGraphicEQCircuit, "GraphicEQ_circuit",
                     { { {}, 370, 0 },
                       { { { "fGain", -20 } }, 370, -20 },
                       { { { "fLoGain", 15 } }, 20, 15 },
                       { { { "fLoMidGain", 6 } }, 370, 6 },
                       { { { "fMidGain", 6 } }, 800, 6 },
                       { { { "fHiMidGain", -6 } }, 2000, -6 },
                       { { { "fHiGain", 6 } }, 10000, 6 } });
    expectResponses (registerBassEQCircuit, "BassEQ_circuit",
                     { { {}, 4040, -10 },
                       { {}, 50, 0 },
                       { { { "iKind", 1 } }, 7000, -20 },
                       { { { "iKind", 2 } }, 4040, -10 },
                       { { { "fFrequency", 1 } }, 120, -10 },
                       { { { "fFrequency", 1 }, { "iKind", 1 } }, 200, -20 },
                       { { { "fLevel", 0 } }, 50, -20 },
                       { { { "fLevel", 1 } }, 50, 6 } });
}

TEST (Equalisers, SlidersMoveWithoutAClick)
{
    const struct
    {
        FxPlayer::Register registerTypes;
        const char *type, *knob;
        double from, to;
    } knobs[] = { { registerParaEQSESPCircuit, "ParaEQSESP_circuit", "fGain2", 18, -18 },
                  { registerParaEQSESPCircuit, "ParaEQSESP_circuit", "fQ1", 0.5, 5 },
                  { registerParaEQSESPCircuit, "ParaEQSESP_circuit", "iType1", 0, 4 },
                  { registerParaEQSESPCircuit, "ParaEQSESP_circuit", "iType1", 3, 1 },
                  { registerParaEQSESPCircuit, "ParaEQSESP_circuit", "iType4", 4, 0 },
                  { registerBassEQCircuit, "BassEQ_circuit", "iKind", 0, 1 },
                  { registerParaEQSESPCircuit, "ParaEQSESP_circuit", "fFreq1", 20, 2000 },
                  { registerGraphicEQCircuit, "GraphicEQ_circuit", "fLoMidGain", 15, -15 },
                  { registerBassEQCircuit, "BassEQ_circuit", "fFrequency", 0, 1 } };
    for (const auto& [registerTypes, type, knob, from, to] : knobs)
    {
        FxPlayer player (registerTypes, type, 48000);
        // Band 1 is raised by 12 dB because moving the frequency or Q of a flat band could go
        // unheard. Half a second of 220 Hz is 110 whole periods, so the next sine joins on without
        // a step of its own.
        player.set (knob, from).set ("fGain1", 12).playSine (220, 0.5, 0.05);
        EXPECT_LT (measureKink (player.set (knob, to).playSine (220, 0.5, 0.05)), 0.0005) << type << " " << knob;
    }
}
