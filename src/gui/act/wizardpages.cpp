/*
 * Connects the cloning code to its user interface: installWizardPages() registers a factory that
 * creates wizard pages by name and the preview for file choosers.
 */
#include "gui/act/wizardpages.h"

#include "act/clonewindow.h"
#include "gui/act/audioauditionfilepreviewcomponent.h"
#include "gui/act/wizard_actprofiler_v3_analyze.h"
#include "gui/act/wizard_actprofiler_v3_finalize.h"
#include "gui/act/wizard_actprofiler_v3_start.h"

namespace
{
class WizardPages : public CloneWindow
{
public:
    // Upper and lower case don't matter in the name.
    juce::Component* openWizardPage (const juce::String& name, CloneCircuit& circuit,
                                     genericlistener& listener) override
    {
        // Pages delete themselves.
        if (name.equalsIgnoreCase ("start"))
            return new wizard_actprofiler_v3_start (circuit, &listener);
        if (name.equalsIgnoreCase ("analyze"))
            return new wizard_actprofiler_v3_analyze (circuit, &listener);
        if (name.equalsIgnoreCase ("finalize"))
            return new wizard_actprofiler_v3_finalize (circuit, &listener);
        // Any other name, such as the "done" of the first page's Cancel, opens nothing.
        return nullptr;
    }

    std::unique_ptr<juce::FilePreviewComponent> createAuditionPreview (genericlistener* engine) override
    {
        // Unlike the pages, the preview is owned by whoever asked for it.
        return std::make_unique<audioAuditionFilePreviewComponent> (engine);
    }
};
} // namespace

void installWizardPages() { setCloneWindow (std::make_unique<WizardPages>()); }
