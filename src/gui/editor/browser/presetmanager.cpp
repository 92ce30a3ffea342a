/*
 * Puts a list of banks into a scrolling view on a skin panel and shows it as a dialog, for presets
 * or for ACT recordings. The base constructor only prepares the setup and the panel; each derived
 * constructor then calls show() with a function that makes its own kind of list. Scrolling makes
 * the list show its rows, and closing makes it keep what was being written. The ACT browser also
 * changes a routing of its listener and puts it back in its destructor.
 */
#include "gui/editor/browser/presetmanager.h"

#include "engine/jcengine/jcengine.h"
#include "gui/editor/browser/bankbackgroundpanel.h"
#include "gui/framework/control/guiscale.h"
#include "storage/sharedfolder.h"

namespace
{
constexpr int scrollBarWidth = 12, leastHeight = 400;

const jSimpleArchive& prepareSkins (jSimpleArchive& skins, juce::Component* parent)
{
    skins.setNextArchive (getDefaultGuiArchive());
    // BrowserSetup reads the scale once, while it is built, so it has to be set before the archive
    // is handed over.
    skins.setScale (getGuiScaling (parent));
    return skins;
}
} // namespace

// Members are built in the order of their declaration: ownSkins has to stay ahead of setup, which
// may keep a reference to it, and setup ahead of panel.
presetmanager::presetmanager (juce::Component* parent, jcEngine* engine, genericlistener* listener,
                              const juce::String& title, bool isLibrary)
    : jpseudomodaldialog (parent, nullptr, engine != nullptr ? &engine->getArchive() : nullptr, title, {}, true),
      setup{ engine, listener, parent, engine != nullptr ? engine->getArchive() : prepareSkins (ownSkins, parent),
             isLibrary },
      panel (parent, &setup.skins)
{
}

// Defined here because the header only declares bankbackgroundpanel, and the unique_ptr needs the
// whole type to delete it.
presetmanager::~presetmanager() = default;

void presetmanager::show (const std::function<std::unique_ptr<bankbackgroundpanel> (int width, int height)>& createList)
{
    // Room for 250 still gives a height of 400, room for 700 gives 700.
    const int height = std::max (getRoomForList(), leastHeight);
    panel.loadFromXml (setup.skins, "presetmanager_panel.xml", {}, browsercolours::text.toString());
    panel.setSize (panel.getWidth(), height);

    // The list is narrower by the scroll bar, so a panel of 600 leaves it 588.
    list = createList (panel.getWidth() - scrollBarWidth, height);
    view.setScrollBarThickness (scrollBarWidth);
    // With false the view doesn't own the list. It is declared after the list and so is destroyed
    // before it.
    view.setViewedComponent (list.get(), false);
    view.setSize (panel.getWidth(), height);
    list->rebuildBanks();
    list->openBank();

    panel.addAndMakeVisible (view);
    addAndMakeVisible (panel);
    centreInParent (panel.getWidth(), height);
}

void presetmanager::beforeClose (const juce::String&, const juce::var&, const juce::var&, const juce::var&)
{
    list->keepWritten();
}

void presetmanager::ListView::visibleAreaChanged (const juce::Rectangle<int>&)
{
    // Null as long as the view has no content.
    if (auto* const shown = dynamic_cast<bankbackgroundpanel*> (getViewedComponent()))
        shown->showRows();
}

// Presets
presetmanagerPRESETS::presetmanagerPRESETS (juce::Component* parent, jcEngine* engine, genericlistener* listener)
    : presetmanager (parent, engine, listener, "Preset Manager", false)
{
    juce::MouseCursor::showWaitCursor();
    jPresetManager::getInstance().refreshLater();
    // A browser that only picks doesn't create a bank just by being opened.
    if (listener == nullptr)
        findOwnBank();
    show ([this] (int width, int height)
          { return std::make_unique<bankbackgroundpanelPRESETS> (setup, width, height); });
    juce::MouseCursor::hideWaitCursor();
}

/** There is always a bank for the player's own sounds. */
juce::String presetmanagerPRESETS::findOwnBank()
{
    auto& store = jPresetManager::getInstance();
    for (const auto& bank : store.getBanks())
        if (bank.writable)
            return bank.getId();
    // Reached only where no bank is writable; otherwise the first writable one in the store's
    // order is taken.
    return store.createBank ("My presets");
}

void presetmanagerPRESETS::offerToSave()
{
    const auto bank = findOwnBank(); // which may be a new one
    // A search still in force could keep the bank out of the list.
    list->clearSearch();
    list->openBank (bank);
}

// Recordings
presetmanagerACT::presetmanagerACT (juce::Component* parent, jcEngine* engine, genericlistener* listener,
                                    const juce::String& folder, int routing)
    : presetmanager (parent, engine, listener, "ACT Browser", true)
{
    if (listener != nullptr)
    {
        const auto before = listener->ask ("jControl", "global_streaming_routing");
        // Asked before the new value is set. No answer becomes -1, which keeps the destructor from
        // restoring anything, while 0 counts as a value.
        routingBefore = before.isVoid() ? -1 : (int) before;
        if (routing >= 0)
            listener->say ("jControl", "global_streaming_routing", routing);
    }
    // show() calls this function before it returns, so capturing the folder by reference is
    // enough.
    show (
        [&] (int width, int height) {
            return std::make_unique<bankbackgroundpanelACT> (setup, width, height,
                                                             getSharedFolder().getChildFile (folder));
        });
}

presetmanagerACT::~presetmanagerACT()
{
    if (setup.picker == nullptr)
        return;
    if (routingBefore >= 0)
        setup.picker->say ("jControl", "global_streaming_routing", routingBefore);
    setup.picker->say ("jControl", "audition_absolute_path", "", "");
}
