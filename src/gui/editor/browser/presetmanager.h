#pragma once

#include "gui/editor/browser/browsersetup.h"
#include "gui/editor/views/touchscreenviewport.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"
#include "gui/framework/skin/jcontrolpanel.h"
#include "storage/simplearchive.h"

class bankbackgroundpanel;

/** The frame that both browsers share: the list of banks on a panel of the skin. */
class presetmanager : public jpseudomodaldialog
{
protected:
    presetmanager (juce::Component* parent, jcEngine* engine, genericlistener* listener, const juce::String& title,
                   bool isLibrary);
    ~presetmanager() override;

    /** Puts a new list, made for this width and height, into the frame. */
    void show (const std::function<std::unique_ptr<bankbackgroundpanel> (int width, int height)>& createList);

    /** What the player was still writing is kept. */
    void beforeClose (const juce::String&, const juce::var&, const juce::var&, const juce::var&) override;

private:
    jSimpleArchive ownSkins; ///< where no engine has any

protected:
    const BrowserSetup setup;

private:
    /** Tells the list what can be seen of it. */
    struct ListView : touchScreenViewport
    {
        ListView() : touchScreenViewport ("Presets", false, true) {}
        void visibleAreaChanged (const juce::Rectangle<int>&) override;
    };

    jControlPanel panel;

protected:
    std::unique_ptr<bankbackgroundpanel> list;

private:
    ListView view;
};

/** The banks and presets of the player. With a listener it only picks one: the listener hears "load preset" (bank,
    preset). */
class presetmanagerPRESETS : public presetmanager
{
public:
    presetmanagerPRESETS (juce::Component* parent, jcEngine* engine, genericlistener* listener);

    /** Shows the player's own bank, where "Save as new preset" is. */
    void offerToSave();

private:
    static juce::String findOwnBank();
};

/** The recordings that a sound can be matched to, in the libraries of a folder below the shared one. */
class presetmanagerACT : public presetmanager
{
public:
    /** "global_streaming_routing" has the given value while the browser is open; -1 leaves it alone. */
    presetmanagerACT (juce::Component* parent, jcEngine* engine, genericlistener* listener, const juce::String& folder,
                      int routing);
    ~presetmanagerACT() override;

private:
    int routingBefore = -1;
};
