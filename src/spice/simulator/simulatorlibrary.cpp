#include "spice/simulator/simulatorlibrary.h"

#include <ngspice/sharedspice.h>

struct SimulatorLibrary::Functions
{
    decltype (&ngSpice_Init) init = nullptr;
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
        const juce::String line{ juce::CharPointer_UTF8 (text) };
        if (line.contains ("Error on line") || line.contains ("No circuit loaded"))
            static_cast<SimulatorLibrary*> (user)->refused = true;
        return 0;
    };
    SendStat* onStatus = [] (char*, int, void*) -> int { return 0; };
    ControlledExit* onExit = [] (int, NG_BOOL, NG_BOOL, int, void* user) -> int
    {
        static_cast<SimulatorLibrary*> (user)->gaveUp = true;
        return 0;
    };
    gaveUp = false;
    found->init (onText, onStatus, onExit, nullptr, nullptr, nullptr, this);
    functions = std::move (found);
    return !gaveUp;
}

void SimulatorLibrary::close()
{
    functions.reset();
    library.close();
    gaveUp = false;
}

bool SimulatorLibrary::loadDeck (const std::vector<juce::String>& lines)
{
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
    return functions->circ (pointers.data()) == 0 && !gaveUp && !refused;
}

bool SimulatorLibrary::command (const juce::String& text)
{
    if (functions == nullptr || gaveUp)
        return false;
    auto line = text.toStdString();
    return functions->command (line.data()) == 0 && !gaveUp;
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
