#include "common/startfolder.h"
#include "engine/modules/jcmodule.h"
#include "engine/modules/userimpulses.h"
#include "storage/sharedfolder.h"

juce::Component* jcModule::getGUI() const { return moduleGui == nullptr ? nullptr : &moduleGui->getComponent(); }

juce::Component* jcModule::createGUI (juce::Component* parent, bool automaticKind)
{
    auto* editor = engine.getEditor();
    if (moduleGui == nullptr && editor != nullptr)
    {
        moduleGui = editor->createModuleView (
            *this, automaticKind ? ModuleViewKind::automatic : (ModuleViewKind) subChain, parent);
        moduleGui->getComponent().sendLookAndFeelChange();
        moduleGui->refreshControls();
        refresher.startTimerHz (30);
    }
    return getGUI();
}

void jcModule::deleteGUI()
{
    refresher.stopTimer();
    moduleGui.reset();
}

juce::Component* jcModule::getGuiParentComponent()
{
    if (moduleGui != nullptr)
    {
        auto* outer = moduleGui->getOuterComponent();
        return outer != nullptr ? outer : getGUI();
    }
    auto* editor = engine.getEditor();
    return editor == nullptr ? nullptr : &editor->getComponent();
}

/** Circuits that have moved a control ask for it, on whatever thread a change reaches them. */
void jcModule::refreshGUI()
{
    refresher.isDue = true;
    tellHost();
}

void jcModule::ViewRefresher::timerCallback()
{
    if (isDue.exchange (false) && module.moduleGui != nullptr)
        module.moduleGui->refreshControls();
}

void jcModule::customiseBackground (int index)
{
    if (moduleGui != nullptr)
        moduleGui->customiseBackground (index);
}

void jcModule::customiseControls (int index)
{
    if (moduleGui != nullptr)
        moduleGui->customiseControls (index);
}

void jcModule::customiseSkin (int index)
{
    if (moduleGui != nullptr)
        moduleGui->customiseSkin (index);
}

/** Circuits speak to the editor from every thread; the editor listens on the message thread. */
void jcModule::tellEditor (std::function<void (EngineEditor&)> message)
{
    juce::MessageManager::callAsync (
        [module = std::weak_ptr<jcModule*> (self), message = std::move (message)]
        {
            if (const auto alive = module.lock())
                if (auto* editor = (*alive)->engine.getEditor())
                    message (*editor);
        });
}

void jcModule::showRealtimeDialog (II_circuit& circuit, const RealtimeDialogTexts& texts)
{
    tellEditor ([&circuit, texts] (EngineEditor& editor) { editor.openRtGui (circuit, texts); });
}

void jcModule::showRealtimeProgress (const juce::String& id, const juce::String& header, double value, double from,
                                     double to, const juce::String& unit)
{
    tellEditor ([=] (EngineEditor& editor) { editor.setRtGuiProgress (id, header, value, from, to, unit); });
}

void jcModule::showRealtimeMessage (const juce::String& id, const juce::String& text)
{
    tellEditor ([=] (EngineEditor& editor) { editor.postRtGuiMessage (id, text); });
}

void jcModule::chooseUserImpulses()
{
    tellEditor (
        [this] (EngineEditor& editor)
        {
            impulseChooser.reset (new juce::FileChooser ("Select IRs to Import (*.wav, *.ogg, *.opus)",
                                                         getDocumentsFolder(), "*.wav;*.ogg;*.opus", true, false,
                                                         &editor.getComponent()));
            impulseChooser->launchAsync (
                juce::FileBrowserComponent::openMode | juce::FileBrowserComponent::canSelectFiles |
                    juce::FileBrowserComponent::canSelectMultipleItems,
                [this] (const juce::FileChooser& chooser)
                {
                    const auto files = chooser.getResults();
                    if (files.isEmpty())
                        return;
                    const auto folder = getSharedFile ("impulses/User Impulses");
                    if (const auto problem = importUserImpulses (files, folder); problem.isNotEmpty())
                        showNotification (problem);
                    else if (!getParameter ("FILE").isVoid())
                    {
                        handleParameter ("FILE", "impulses/User Impulses/" + files[0].getFileName(), true);
                        engine.setPresetModified (true);
                    }
                });
        });
}
