/*
 * Shows the program's name, its maker if one is set, and the build date over a splash picture. The
 * constructor settles size and picture once, and paint() draws the text over the lower part.
 */
#include "gui/editor/title/aboutmodal.h"

#include "common/machinesettings.h"
#include "gui/editor/title/updatecheck.h"
#include "gui/framework/control/guiscale.h"
#include "storage/images.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchive.h"

namespace
{
juce::String describeProgram()
{
    const auto maker = readMachineSetting ("Maker");
    return (maker.isEmpty() ? juce::String ("Corvane") : "Corvane by " + maker) + "\nBuild " +
           juce::String (UpdateOffer::buildDate) +
           "\nGuitar and bass amplifiers, cabinets and effects,\nmodelled circuit by circuit and played in real time.";
}
} // namespace

AboutModal::AboutModal (juce::Component* parent, const jSimpleArchive* archive)
    : jpseudomodaldialog (parent, nullptr, archive, "About Corvane"),
      scale ((float) (archive != nullptr ? archive->getScale() : getGuiScaling (this)))
{
    centreInParent ((int) (600 * scale), (int) (300 * scale));

    // Without an archive of its own the dialog takes the picture from the default one.
    const auto* const pictures = archive != nullptr ? archive : getDefaultGuiArchive();
    if (pictures != nullptr)
        splash = pictures->loadImage ("GUIx2 K5_splash.png", true);
    // Needs the size set above. The larger ratio wins: in a dialog of 600 by 300, a picture of
    // 1200 by 400 gives 0.5 and 0.75 and becomes 900 by 300, cut off at the right.
    if (splash.isValid()) // fills the dialog
        splash = scaleImage (
            splash, std::max ((double) getWidth() / splash.getWidth(), (double) getHeight() / splash.getHeight()));
}

void AboutModal::paint (juce::Graphics& g)
{
    g.drawImageAt (splash, 0, (getHeight() - splash.getHeight()) / 2);
    g.setColour (findColour (juce::Label::textColourId));
    g.setFont (14.0f * scale);
    g.drawFittedText (describeProgram(),
                      getLocalBounds().withTrimmedTop (getHeight() * 7 / 10).reduced (getWidth() / 20),
                      juce::Justification::centredLeft, 4);
}
