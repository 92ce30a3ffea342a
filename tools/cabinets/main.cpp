// Records loudspeaker cabinets that never stood in a room: paper, magnets, boxes and microphones out of tables.

#include "cabinets/cabinet.h"
#include "cabinets/impulse.h"

#include <future>
#include <iostream>
#include <stdexcept>

namespace
{
constexpr auto usage = R"(cabinets TABLES FOLDER   makes the cabinets, microphones and impulses of a data folder

TABLES holds loudspeakers.txt and library.xml.
)";

using Failure = std::runtime_error;

constexpr double inch = 0.0254;

/** What lies below a guitar. Microphones for guitars take the other half of it. */
constexpr auto guitarCut = "high 80 1.35";

constexpr int impulseLength = 2048; // 43 ms, until the box has rung out

/** Where the microphone stands: on the picture of a cone, whose radius is 42, and how much further away than usual. */
struct Spot
{
    double x, y, inches;
    double findRadius() const { return std::hypot (x, y); }
};
// Only the last one stands further away, by 10 inches. Its place in this list is a spot's number
// in file names and in the meta data.
constexpr std::array<Spot, 5> spots{ { { 0, 0, 0 }, { 13, 0, 0 }, { 27, 0, 0 }, { 40, 0, 0 }, { 0, -20, 10 } } };

// The order has to match the names in `hearings` and the three places that record() adds for each
// spot.
enum Hearing
{
    onAxis,
    offAxis,
    omni
};
constexpr std::array hearings{ "onaxis", "offaxis", "omni" };

/** Inches between microphone and paper, as the program assumes them when it adds what a nearer one hears: the cone is
    deep in the middle. */
double findDistance (const Spot& spot)
{
    // Level up to 13, then falling to 0.8 inches at the rim: a spot at 27 gets 3.2 - 14 * 2.4 / 29
    // = 2.04.
    const double r = spot.findRadius();
    return (r <= 13 ? 3.2 : 3.2 - (r - 13) * 2.4 / 29) + spot.inches;
}

/** A directional microphone gains bass close to a small source. A cone is never nearer than it is wide. */
std::complex<double> findProximity (double inches, double coneRadius, double frequency)
{
    // The gain settles at 1 towards the treble and stops growing below 12.5 Hz. With 3.2 inches
    // and a radius of 0.14 m, the root is 5.67, and at 100 Hz the result has a size of 1.81, or 5
    // dB.
    return 1.0 + 63.78 / std::hypot (inches, 0.85 * coneRadius / inch) / std::complex<double> (1, frequency / 12.5);
}

/** A table of words: the first line names the columns. */
std::map<juce::String, juce::XmlElement> readTable (const juce::File& file)
{
    juce::StringArray lines;
    file.readLines (lines);
    std::map<juce::String, juce::XmlElement> rows;
    juce::StringArray columns;
    for (const auto& line : lines)
    {
        auto words = juce::StringArray::fromTokens (line, " ", "");
        words.removeEmptyStrings();
        if (words.isEmpty() || words[0].startsWith ("#"))
            continue;
        if (columns.isEmpty())
        {
            columns = words;
            continue;
        }
        // Words are split at spaces, so a value can't contain one; it would count as two and end
        // up here.
        if (words.size() != columns.size())
            throw Failure ((file.getFullPathName() + ": a row has to fill all columns, unlike\n" + line).toStdString());
        juce::XmlElement row ("loudspeaker");
        for (int i = 0; i < words.size(); ++i)
            row.setAttribute (columns[i], words[i]);
        // The first column is the key. If a name comes twice, emplace keeps the first row.
        rows.emplace (words[0], row);
    }
    return rows;
}

struct Recordings
{
    // First by spot, then by Hearing, with one value for each step of a Response.
    std::array<std::array<Response, hearings.size()>, spots.size()> atSpots;
    Response port;
    std::vector<double> impedance = std::vector<double> (Response::steps);
};

// Runs in a thread of its own for each cabinet. It only reads the two rows, which have to live
// until it is done.
Recordings record (const juce::XmlElement& row, const juce::XmlElement& loudspeaker)
{
    const Cabinet cabinet (row, loudspeaker);
    const double radius = cabinet.getConeRadius();
    std::vector<MicrophonePlace> places;
    for (const auto& spot : spots)
    {
        // Scales the picture to the real cone: 13 of 42 on a radius of 0.14 m is 0.043 m beside
        // the middle. The distance is counted from the front of the cone, while findDistance()
        // counts from the paper and serves the proximity alone.
        const double beside = spot.findRadius() / 42 * radius, ahead = 0.02 + spot.inches * inch;
        places.push_back ({ beside, ahead, 0 });
        // Off axis, the microphone is turned by 0.7 radians, about 40 degrees, and stands 1.41
        // times as far away; the proximity below uses the same factor.
        places.push_back ({ beside + 0.02, 1.41 * ahead, 0.7 });
        places.push_back ({ beside, ahead + 0.04, 0 });
    }

    Recordings recordings;
    const bool isForBass = row.getBoolAttribute ("bass");
    for (int step = 0; step < Response::steps; ++step)
    {
        const double frequency = Response::frequencyOf (step);
        const auto i = (size_t) step;
        const auto sound = cabinet.play (frequency, places);
        // Applies to the places in front of the cone; the port and the impedance stay without it.
        const auto cut = isForBass ? 1.0 : filterAt (guitarCut, frequency);
        for (size_t place = 0; place < places.size(); ++place)
        {
            // Undoes the order in which the places were added: place 7 is spot 2, off axis.
            const auto spot = place / hearings.size(), hearing = place % hearings.size();
            const auto near =
                hearing == omni
                    ? 1.0
                    : findProximity (findDistance (spots[spot]) * (hearing == offAxis ? 1.41 : 1), radius, frequency);
            recordings.atSpots[spot][hearing].values[i] = sound.atPlaces[place] * near * cut;
        }
        recordings.port.values[i] = sound.atPort;
        recordings.impedance[i] = sound.impedance;
    }
    return recordings;
}

/** How the loudspeaker loads an amplifier: a hill at its resonance, and the coil towards the treble. */
juce::String describeImpedance (const std::vector<double>& impedance)
{
    // Steps are a 48th of an octave, so 30 Hz is step 76 and 250 Hz step 223.
    const auto stepOf = [] (double frequency)
    { return (int) std::lround (48 * std::log2 (frequency / Response::lowest)); };
    // The impedance is given in parts of the resistance, so the bare resistance is 0 dB.
    const auto decibels = [&] (int step) { return 20 * std::log10 (impedance[(size_t) step]); };
    // Looks for the hill between 30 and 250 Hz only, so that the rise of the coil towards the
    // treble can't be taken for it.
    int top = stepOf (30);
    for (int step = top; step < stepOf (250); ++step)
        if (decibels (step) > decibels (top))
            top = step;
    // Walks down both sides to half the hill's decibels. The limits end the walk where a side
    // never falls that far.
    int from = top, to = top;
    while (from > 0 && decibels (from) > decibels (top) / 2)
        --from;
    while (to < stepOf (400) && decibels (to) > decibels (top) / 2)
        ++to;
    // Turns the width into a Q: 48 steps are an octave and give 1 / (1.414 - 0.707) = 1.41, which
    // the limits below reduce to 1.2.
    const double hill = Response::frequencyOf (top),
                 q = 1 / (std::exp2 ((to - from) / 96.0) - std::exp2 ((from - to) / 96.0));
    // An amplifier has some resistance of its own.
    return "t=eq f=" + juce::String (juce::roundToInt (hill)) + " q=" + juce::String (std::clamp (q, 0.7, 1.2), 1) +
           " db=" + juce::String (std::clamp (decibels (top) * 0.5, 5.0, 9.0), 1) +
           ", t=hs f=2200 q=0.5 db=" + juce::String (std::clamp (decibels (stepOf (8000)), 4.0, 6.0), 1);
}

/** A horn for the treble: sound comes back from its mouth. */
double hornGain (double frequency)
{
    // The echo travels 0.11 m twice. Where it returns against the sound, first near 780 Hz, the
    // gain is 1 / 0.75 = 1.33; where it returns in step, 1 / 1.25 = 0.8.
    const auto echo = std::polar (0.25, -4 * M_PI * frequency * 0.11 / 343);
    return std::abs (filterAt ("high 2900 0.8, peak 5200 1.5 2, low 14000 0.7", frequency) / (1.0 + echo));
}

// Only the size of the gain counts, as makeImpulse() finds the phase itself. A failure becomes an
// exception, which ends the whole run in main().
void write (const juce::File& file, const std::function<double (double)>& gain, int length = impulseLength)
{
    file.getParentDirectory().createDirectory();
    if (!writeImpulse (file, makeImpulse (gain, length)))
        throw Failure ((file.getFullPathName() + " can't be written.").toStdString());
}

void write (const juce::File& file, const juce::String& text)
{
    file.getParentDirectory().createDirectory();
    // Plain line feeds on every platform, without a byte order mark.
    if (!file.replaceWithText (text, false, false, "\n"))
        throw Failure ((file.getFullPathName() + " can't be written.").toStdString());
}

void writeCabinet (const juce::XmlElement& row, const Recordings& recordings, const juce::File& folder)
{
    juce::XmlElement meta ("cabinet");
    meta.setAttribute ("description", row.getStringAttribute ("description"));
    const auto impedance = describeImpedance (recordings.impedance);
    meta.setAttribute ("SpeakerImpedanceGen2", impedance);
    for (size_t spot = 0; spot < spots.size(); ++spot)
    {
        auto* const recording = meta.createNewChildElement ("recording");
        recording->setAttribute ("number", (int) spot);
        // The middle of the cone is at 50, 50 here, while a Spot counts from 0.
        recording->setAttribute ("pos", juce::String (50 + spots[spot].x) + ", " + juce::String (50 + spots[spot].y));
        if (spots[spot].inches > 0)
            recording->setAttribute ("distance", spots[spot].inches);
        for (size_t hearing = 0; hearing < hearings.size(); ++hearing)
            write (folder.getChildFile (juce::String (spot) + " " + hearings[hearing] + ".wav"),
                   [&] (double hz) { return recordings.atSpots[spot][hearing].findGain (hz); });
    }
    if (row.getBoolAttribute ("horn"))
    {
        meta.setAttribute ("SpeakerImpedanceGen2_horn", impedance);
        write (folder.getChildFile ("horn.wav"), hornGain);
    }
    // A port is computed for every cabinet, but written only if its row has one.
    if (row.hasAttribute ("port"))
        write (folder.getChildFile ("port.wav"), [&] (double hz) { return recordings.port.findGain (hz); });
    write (folder.getChildFile ("meta.xml"), meta.toString());
}

void makeLibrary (const juce::File& tables, const juce::File& target)
{
    const auto library = juce::parseXML (tables.getChildFile ("library.xml"));
    if (library == nullptr)
        throw Failure ((tables.getFullPathName() + " holds no library.xml").toStdString());
    const auto loudspeakers = readTable (tables.getChildFile ("loudspeakers.txt"));

    struct Job
    {
        // Points into the library, which therefore has to outlive the job.
        const juce::XmlElement* row;
        std::future<Recordings> recordings;
    };
    // Declared after the library and the loudspeakers, so it is destroyed before them. If
    // something throws below, the futures wait for their threads while the rows that these read
    // still exist.
    std::vector<Job> jobs;
    juce::StringArray cabinets, microphones;
    for (const auto* row : library->getChildWithTagNameIterator ("cabinet"))
    {
        const auto loudspeaker = loudspeakers.find (row->getStringAttribute ("loudspeaker"));
        if (loudspeaker == loudspeakers.end())
            throw Failure (("There is no loudspeaker for " + row->getStringAttribute ("name")).toStdString());
        cabinets.add (row->getStringAttribute ("name"));
        // Starts at once, so the cabinets are computed side by side while the microphones are
        // written.
        jobs.push_back (
            { row, std::async (std::launch::async, record, std::cref (*row), std::cref (loudspeaker->second)) });
    }

    const auto folder = target.getChildFile ("composite ir");
    for (const auto* row : library->getChildWithTagNameIterator ("microphone"))
    {
        const auto name = row->getStringAttribute ("name"), filters = row->getStringAttribute ("filters");
        microphones.add (name);
        const auto own = folder.getChildFile ("mikes").getChildFile (name);
        // Holds the filters alone; what depends on the place is already in the cabinet's
        // recordings.
        write (
            own.getChildFile ("mike.wav"), [&] (double hz) { return std::abs (filterAt (filters, hz)); }, 1024);
        juce::XmlElement meta ("microphone");
        meta.setAttribute ("description", row->getStringAttribute ("description"));
        meta.setAttribute ("type", row->getStringAttribute ("type"));
        write (own.getChildFile ("meta.xml"), meta.toString());
    }

    for (auto& [row, future] : jobs)
    {
        // Waits for this cabinet and passes on an exception from its thread. The files are written
        // here, one cabinet after another, in the order of the library.
        const auto recordings = future.get();
        const auto name = row->getStringAttribute ("name");
        writeCabinet (*row, recordings, folder.getChildFile ("cabs").getChildFile (name));

        // A few finished mixtures for the impulse loader.
        for (const auto* microphone : library->getChildWithTagNameIterator ("microphone"))
            if (microphone->getBoolAttribute ("mixed"))
            {
                // Spot 1 is the one at 13, a little beside the middle.
                const auto& heard =
                    recordings.atSpots[1][microphone->getStringAttribute ("type") == "omni" ? omni : onAxis];
                const auto filters = microphone->getStringAttribute ("filters");
                write (target.getChildFile ("impulses/Starter")
                           .getChildFile (name + ", " + microphone->getStringAttribute ("name") + ".wav"),
                       [&] (double hz) { return heard.findGain (hz) * std::abs (filterAt (filters, hz)); });
            }
    }
    // Sorting minds upper and lower case, so capitals come first.
    cabinets.sort (false); // as they are listed
    microphones.sort (false);
    write (folder.getChildFile ("cabs/sort.txt"), cabinets.joinIntoString ("\n") + "\n");
    write (folder.getChildFile ("mikes/sort.txt"), microphones.joinIntoString ("\n") + "\n");
}
} // namespace

int main (int argc, char** argv)
{
    // Returns 2 for a wrong call, 1 for a failure and 0 when everything has been written.
    if (argc != 3)
    {
        std::cerr << usage;
        return 2;
    }
    // An absolute path stays as it is; others start from the current folder.
    const auto getFile = [&] (int i) { return juce::File::getCurrentWorkingDirectory().getChildFile (argv[i]); };
    try
    {
        makeLibrary (getFile (1), getFile (2));
        return 0;
    }
    catch (const std::exception& error)
    {
        std::cerr << "cabinets: " << error.what() << std::endl;
        return 1;
    }
}
