#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <memory>
#include <utility>
#include <vector>

/** A circuit, or a section that holds circuits of its own, as "circuitnetwork.xml" describes it. */
struct circuitNetworkEntry
{
    using NamePairs = std::vector<std::pair<juce::String, juce::String>>;

    int x = 0, y = 0;
    juce::String stockname; ///< the type of the circuit; of a section "section_" and its tag
    int SUID = 0;
    bool isSection = false;
    bool bIs64bit = false, bIsSaggy = false, bSimplified = false, bAConly = false, bObfuscatedUI = false,
         bIsOversampled = false;
    int iPostLp_kHz = 0;
    NamePairs nodemap;                 ///< pin and net
    NamePairs parametermap;            ///< parameter and external name
    NamePairs parametertransformation; ///< parameter and expression
};

/** One level of a module's network: the whole module, or the inside of a section. */
struct circuitNetworkNode
{
    circuitNetworkNode() = default;
    circuitNetworkNode (const juce::XmlElement& level, circuitNetworkNode* parentLevel, int suid);
    circuitNetworkNode (const circuitNetworkNode&) = delete;
    circuitNetworkNode& operator= (const circuitNetworkNode&) = delete;

    std::vector<circuitNetworkEntry> entries;
    std::vector<std::unique_ptr<circuitNetworkNode>> children; ///< one for each section
    std::unique_ptr<juce::Component> view;                     ///< the paper that the level is shown on
    circuitNetworkNode* parent = nullptr;
    int sectionSuid = 0;
};
