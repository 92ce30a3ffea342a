/*
 * Lets the player choose a device type and tick MIDI inputs, and holds the settings panel of the
 * type in use. Choices go to the SoundDevices. Its change messages lead to updateAllControls(),
 * which brings the type box, the panel and the layout in line with what it then reports.
 */
#include "app/standalone/audiodeviceselector.h"

#include "common/userdoor.h"
#include "gui/framework/control/guiscale.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"

jAudioDeviceSelectorComponent::jAudioDeviceSelectorComponent (SoundDevices& manager) : devices (manager)
{
    setGuiScaling (*this, 1.0); // the dialog enlarges it as a whole
    devices.bringBack();

    const auto& available = devices.getAvailableDeviceTypes();
    // Item ids start at 1, since a ComboBox keeps 0 for "nothing selected".
    for (int i = 0; i < available.size(); ++i)
        types.addItem (available[i]->getTypeName(), i + 1);
    types.addListener (this);
    addChildComponent (types);
    types.setVisible (available.size() > 1);
    addAndMakeVisible (midiInputs);
    for (auto [label, control] : { std::pair<juce::Label*, juce::Component*> (&typesLabel, &types),
                                   std::pair<juce::Label*, juce::Component*> (&midiLabel, &midiInputs) })
    {
        label->setJustificationType (juce::Justification::topLeft);
        label->attachToComponent (control, false);
    }

    devices.addChangeListener (this);
    updateAllControls();
}

// The broadcaster keeps a bare pointer to its listeners, so it has to forget this one before it
// goes.
jAudioDeviceSelectorComponent::~jAudioDeviceSelectorComponent() { devices.removeChangeListener (this); }

void jAudioDeviceSelectorComponent::resized()
{
    // With the type box shown and a panel 200 high, the panel starts at 72, y becomes 282 and the
    // list starts at 316. The 34 above the list hold its label.
    types.setBounds (10, 38, 150, 24);
    int y = types.isVisible() ? 72 : 4;
    if (settings != nullptr)
    {
        settings->setTopLeftPosition (10, y);
        y += settings->getHeight() + 10;
    }
    midiInputs.setBounds (10, y + 34, 500, midiInputs.getBestHeight());
}

/** Other devices have more or fewer channels to show. */
void jAudioDeviceSelectorComponent::childBoundsChanged (juce::Component* child)
{
    // A null child would equal an empty settings pointer, hence the second test. Moving the panel
    // in resized() leads here again, but that ends soon, as setting unchanged bounds sends no
    // message.
    if (child != settings.get() || child == nullptr)
        return;
    resized();
    fitComponentToChildren (*this, -1, 0, 0, true, true);
}

void jAudioDeviceSelectorComponent::comboBoxChanged (juce::ComboBox*)
{
    settings = nullptr; // it speaks for the old type
    if (!devices.chooseType (types.getText()))
        notifyUser ("There is no " + types.getText() + " device at the moment, so nothing has changed.");
    // After a refusal this puts the type that is still in use back into the box and makes a new
    // panel for it.
    updateAllControls();
}

void jAudioDeviceSelectorComponent::updateAllControls()
{
    auto* const type = devices.getCurrentDeviceTypeObject(); // the first one while none is chosen
    types.setText (type != nullptr ? type->getTypeName() : juce::String(), juce::dontSendNotification);
    // The panel refers to its type, so it must go once the type in use is another object or none.
    if (settings != nullptr && &settings->getType() != type)
        settings = nullptr;
    if (settings == nullptr && type != nullptr)
    {
        settings = std::make_unique<AudioDeviceSettingsPanel> (*type, devices);
        addAndMakeVisible (*settings);
    }
    midiInputs.repaint();
    resized();
    fitComponentToChildren (*this, -1, 0, 0, true, true);
}

// MIDI
jAudioDeviceSelectorComponent::MidiInputSelectorComponentListBox::MidiInputSelectorComponentListBox (
    SoundDevices& manager)
    : TickList ("(No midi inputs available)"), devices (manager)
{
    juce::StringArray inputNames;
    for (const auto& input : inputs)
        inputNames.add (input.name);
    setNames (inputNames);
}

int jAudioDeviceSelectorComponent::MidiInputSelectorComponentListBox::getBestHeight()
{
    const int outline = 2 * getOutlineThickness();
    // Between two rows and about 100 pixels: with rows of 24 and an outline of 2 in all, no inputs
    // give 50, three give 74 and ten give 100.
    return std::max (2 * getRowHeight() + outline, std::min (inputs.size() * getRowHeight() + outline, 100));
}

bool jAudioDeviceSelectorComponent::MidiInputSelectorComponentListBox::isEnabledRow (int row) const
{
    return devices.isMidiInputDeviceEnabled (inputs[row].identifier);
}

void jAudioDeviceSelectorComponent::MidiInputSelectorComponentListBox::flipEnablement (int row)
{
    // The ticks are not kept here but read back from the manager, so a repaint is enough to show
    // the new state.
    devices.chooseMidiInput (inputs[row], !isEnabledRow (row));
    repaint();
}
