#include "spice/simulator/simulatorlibrary.h"

#include <ctime>
#include <ngspice/sharedspice.h>

/** Most decks need a few milliseconds. */
static constexpr juce::int64 longestTime = 2000;

/** How long this thread has worked, in ms: a deck can't help it when the machine is busy elsewhere, or asleep. */
static juce::int64 getWorkingTime()
{
#if JUCE_WINDOWS
    return juce::Time::currentTimeMillis();
#else
    timespec time{};
    clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
    return 1000 * (juce::int64) time.tv_sec + time.tv_nsec / 1000000;
#endif
}

struct SimulatorLibrary::Functions
{
    decltype (&ngSpice_Init) init = nullptr;
    decltype (&ngSpice_Init_Sync) initSync = nullptr;
    decltype (&ngSpice_Command) command = nullptr;
    decltype (&ngSpice_Circ) circ = nullptr;
    decltype (&ngGet_Vec_Info) vectorInfo = nullptr;
};

SimulatorLibrary::SimulatorLibrary() = default;

SimulatorLibrary::~SimulatorLibrary() { close(); }

bool SimulatorLibrary::isAvailable()
{
    if (gaveUp)
        close();
    return functions != nullptr || open();
}

bool SimulatorLibrary::open()
{
#if JUCE_WINDOWS
    const juce::StringArray names{ "ngspice.dll" };
#elif JUCE_MAC
    const juce::StringArray names{ "libngspice.0.dylib", "libngspice.dylib" };
#else
    const juce::StringArray names{ "libngspice.so.0", "libngspice.so" };
#endif
    for (const auto& name : names)
        if (library.open (name))
            break;

    auto found = std::make_unique<Functions>();
    bool complete = true;
    const auto bind = [&] (auto& function, const char* name)
    {
        function = reinterpret_cast<std::remove_reference_t<decltype (function)>> (library.getFunction (name));
        complete = complete && function != nullptr;
    };
    bind (found->init, "ngSpice_Init");
    bind (found->initSync, "ngSpice_Init_Sync");
    bind (found->command, "ngSpice_Command");
    bind (found->circ, "ngSpice_Circ");
    bind (found->vectorInfo, "ngGet_Vec_Info");

    if (!complete)
    {
        library.close();
        return false;
    }

    SendChar* onText = [] (char* text, int, void* user) -> int
    {
        auto& self = *static_cast<SimulatorLibrary*> (user);
        self.leaveWhenLate();
        const juce::String line{ juce::CharPointer_UTF8 (text) };
        self.refused = self.refused || line.contains ("Error on line") || line.contains ("No circuit loaded");
        return 0;
    };
    SendStat* onStatus = [] (char*, int, void* user) -> int
    {
        static_cast<SimulatorLibrary*> (user)->leaveWhenLate();
        return 0;
    };
    GetSyncData* onStep = [] (double, double*, double, int, int, int, void* user) -> int
    {
        static_cast<SimulatorLibrary*> (user)->leaveWhenLate();
        return 0;
    };
    ControlledExit* onExit = [] (int, NG_BOOL, NG_BOOL, int, void* user) -> int
    {
        static_cast<SimulatorLibrary*> (user)->gaveUp = true;
        return 0;
    };
    gaveUp = false;
    found->init (onText, onStatus, onExit, nullptr, nullptr, nullptr, this);
    int number = 0; // of this simulator, for those who have several
    found->initSync (nullptr, nullptr, onStep, &number, this);
    functions = std::move (found);
    return !gaveUp;
}

void SimulatorLibrary::close()
{
    functions.reset();
    library.close();
    gaveUp = false;
}

/** The simulator has no way to end an operating point that it doesn't find. But it reports each of its steps, as it
   does the parts of a sweep, and a report that comes too late doesn't return: it leads out of the work, which stays
   undone. After that the library can only be closed. */
void SimulatorLibrary::leaveWhenLate()
{
    if (isWorking && getWorkingTime() - startTime > longestTime)
        std::longjmp (wayOut, 1);
}

/** Calls the simulator. False when it refused. */
template <typename Function, typename Argument>
bool SimulatorLibrary::work (Function function, Argument argument)
{
    bool isDone = false;
    if (setjmp (wayOut) != 0) // only functions of the simulator lie in between, and they own nothing of ours
        isLate = gaveUp = true;
    else
    {
        isWorking = true;
        isDone = function (argument) == 0;
    }
    isWorking = false;
    return isDone && !gaveUp;
}

bool SimulatorLibrary::loadDeck (const std::vector<juce::String>& lines)
{
    isLate = false;
    startTime = getWorkingTime();
    if (!isAvailable())
        return false;

    std::vector<std::string> texts;
    texts.reserve (lines.size());
    for (const auto& line : lines)
        texts.push_back (line.toStdString());

    std::vector<char*> pointers;
    pointers.reserve (texts.size() + 1);
    for (auto& text : texts)
        pointers.push_back (text.data());
    pointers.push_back (nullptr);

    refused = false;
    return work (functions->circ, pointers.data()) && !refused;
}

bool SimulatorLibrary::command (const juce::String& text)
{
    if (functions == nullptr || gaveUp)
        return false;
    auto line = text.toStdString();
    return work (functions->command, line.data());
}

void SimulatorLibrary::discardDeck()
{
    command ("destroy all");
    command ("remcirc");
    if (functions != nullptr && !gaveUp)
        functions->command (nullptr); // or it would remember every command for good
}

const void* SimulatorLibrary::findVector (const juce::String& name)
{
    if (functions == nullptr || gaveUp)
        return nullptr;

    const bool isNumber = juce::CharacterFunctions::isDigit (name[0]);
    auto text = (isNumber ? "V(" + name + ")" : name).toStdString();
    const auto* info = functions->vectorInfo (text.data());
    return info != nullptr && info->v_length > 0 ? info : nullptr;
}

std::vector<double> SimulatorLibrary::getReal (const juce::String& name)
{
    const auto* info = static_cast<const vector_info*> (findVector (name));
    if (info == nullptr || info->v_realdata == nullptr)
        return {};
    return { info->v_realdata, info->v_realdata + info->v_length };
}

std::vector<std::complex<double>> SimulatorLibrary::getComplex (const juce::String& name)
{
    const auto* info = static_cast<const vector_info*> (findVector (name));
    if (info == nullptr || info->v_compdata == nullptr)
        return {};

    std::vector<std::complex<double>> values;
    values.reserve ((size_t) info->v_length);
    for (int i = 0; i < info->v_length; ++i)
        values.emplace_back (info->v_compdata[i].cx_real, info->v_compdata[i].cx_imag);
    return values;
}
