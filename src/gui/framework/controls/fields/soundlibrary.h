#pragma once

#include "gui/framework/skin/controlbuilder.h"
#include "models/cabinet/cabinetlibrary.h"

/** The library whose cabinets and microphones a selector shows, as its skin names it. */
inline juce::String getLibraryName (const ControlBuilder& skin)
{
    const auto name = skin.getText ("cTopLabel").trimCharactersAtStart ("/\\").trimCharactersAtEnd ("/\\");
    return name.isNotEmpty() ? name : "composite ir";
}

/** Null when the library lacks it. */
inline std::unique_ptr<jSimpleArchive> openLibraryItem (const juce::String& library, const juce::String& name,
                                                        cabinetLibrary::Kind kind)
{
    return cabinetLibrary::openItem (cabinetLibrary::getFolder (library, kind), name, kind);
}
