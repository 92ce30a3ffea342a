#include "engine/core/optionstore.h"

#include "audio/irnormalization.h"
#include "common/foreignxml.h"
#include "storage/sharedfolder.h"
#include <atomic>

namespace
{
std::atomic<bool> qualityModeIgnoreSR{ false }, ignoreOldActProfiles{ false };
}

bool getQualityModeIgnoreSR() { return qualityModeIgnoreSR; }
void setQualityModeIgnoreSR (bool shouldIgnore) { qualityModeIgnoreSR = shouldIgnore; }

bool getIgnoreOldActProfiles() { return ignoreOldActProfiles; }
void setIgnoreOldActProfiles (bool shouldIgnore) { ignoreOldActProfiles = shouldIgnore; }

void readOptionsFile()
{
    const auto options = parseForeignXml (getSharedFolder().getChildFile ("K5_options.xml"));
    if (options == nullptr || !options->hasTagName ("options"))
        return;

    setQualityModeIgnoreSR (options->getBoolAttribute ("bQualityModeIgnoreSR", false));
    setIgnoreOldActProfiles (options->getBoolAttribute ("bIgnoreOldActProfiles", false));
    setIrNormalization (options->getBoolAttribute ("bIRnormalization", true));
}
