#include "common/userdoor.h"
#include "engine/core/audioprocessor.h"
#include "gui/editor/window/jenginegui.h"
#include <algorithm>
#include <utility>
#include <vector>

namespace
{
/** Keeps what the system has to say until an editor is open. While a host loads its plug-ins there may be nobody to
   read a message box, and no desktop that could show one: there it would take the host down. */
class PatientDoor : public UserDoor
{
public:
    void notify (const juce::String& title, const juce::String& text) override
    {
        const auto isSame = [&] (const auto& other) { return other.first.title == title && other.first.text == text; };
        if (std::none_of (waiting.begin(), waiting.end(), isSame)) // each instance may say it
            ask ({ title, text, { "OK" } }, {});
    }

    void ask (const UserQuestion& question, Answer whenAnswered) override
    {
        waiting.emplace_back (question, std::move (whenAnswered));
    }

    void work (const juce::String& title, std::function<void()> job, std::function<void()> whenDone) override
    {
        boxes->work (title, std::move (job), std::move (whenDone));
    }

    void open()
    {
        for (auto& [question, whenAnswered] : std::exchange (waiting, {}))
            boxes->ask (question, std::move (whenAnswered));
    }

private:
    const std::shared_ptr<UserDoor> boxes = createMessageBoxes();
    std::vector<std::pair<UserQuestion, Answer>> waiting;
};

std::shared_ptr<PatientDoor> getDoor()
{
    static const auto door = std::make_shared<PatientDoor>();
    return door;
}

class HostedProcessor : public jAudioProcessor, private juce::Timer
{
public:
    juce::AudioProcessorEditor* createEditor() override
    {
        startTimer (200);
        return jAudioProcessor::createEditor();
    }

private:
    void timerCallback() override
    {
        const auto* const editor = getActiveEditor();
        if (editor == nullptr)
            stopTimer();
        else if (editor->isShowing())
            getDoor()->open();
    }
};
} // namespace

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    installEngineEditor();
    setUserDoor (getDoor());
    return new HostedProcessor();
}
