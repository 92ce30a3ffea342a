#pragma once

#include "engine/modules/modulecatalogue.h"
#include "gui/framework/control/touchresponse.h"

#include <juce_gui_basics/juce_gui_basics.h>
#include <optional>

/** Hears which module the player took. */
class moduleunitcallback
{
public:
    virtual ~moduleunitcallback() = default;
    virtual void moduleChosen (const juce::String& name) = 0;
};

/** A module in the picker: its picture, its name, its kind and what it does. A press takes it. */
class moduleunit : public juce::Component, public touchResponse
{
public:
    /** Gets its size from the width and the picture. The module is one of the catalogue's, the archive the editor's. */
    moduleunit (moduleunitcallback& callback, const moduleCatalogueEntry& module, int viewKind,
                const jSimpleArchive& archive, int width);

    const juce::String& getModuleName() const { return module.name; }
    const juce::String& getKind() const { return module.kind; }
    const juce::StringArray& getCategories() const { return module.categories; }

    void paint (juce::Graphics&) override;
    void touchDown (const juce::MouseEvent&) override;

private:
    juce::Image loadPicture() const;

    moduleunitcallback& callback;
    const moduleCatalogueEntry& module;
    const jSimpleArchive& archive;
    const float scale;
    const bool isPedal;
    bool hasOwnPicture = false;
    std::optional<juce::Image> picture; ///< once the row has been seen: the others would keep the player waiting
    int pictureRoom;                    ///< left of the text

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (moduleunit)
};

/** A small picture of the module as a pedal or as a rack unit, at the archive's scale; invalid when it has none. */
juce::Image loadModuleThumbnail (const moduleCatalogueEntry& module, bool asPedal, const jSimpleArchive& archive);
