#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include <vector>

/** Hears that a list is about to open, and may change its items. */
class ComboBoxSimpleCallback
{
public:
    virtual ~ComboBoxSimpleCallback() = default;
    virtual void beforePopup (juce::PopupMenu& menu) = 0;
};

/** A combo box whose items may belong to groups: each group opens as a sub-menu. */
class ComboBoxWithPopups : public juce::ComboBox
{
public:
    ~ComboBoxWithPopups() override;

    struct Item
    {
        juce::String text, group;
        int id;
        bool isEnabled;
        juce::String remark; ///< stands beside the text while the list is open
    };

    /** Ids count from 1. An empty text adds nothing, and "-SEPARATOR-" a line. */
    void addItem (const juce::String& text, const juce::String& group = {}, bool isEnabled = true,
                  const juce::String& remark = {});
    const std::vector<Item>& getItems() const { return items; }
    void clear (juce::NotificationType notification = juce::dontSendNotification);

    /** Shows a text without telling anybody; an item of that text is the chosen one from then on. */
    void showText (const juce::String& text);

    /** The callback must outlive the box. */
    void setPopupCallback (ComboBoxSimpleCallback* newCallback) { callback = newCallback; }
    /** Builds the menu: the groups in the order of their first items, then what has no group. */
    void fillPopupMenu (juce::PopupMenu& menu) const;
    void showPopup() override;

private:
    ComboBoxSimpleCallback* callback = nullptr;
    std::vector<Item> items;
};
