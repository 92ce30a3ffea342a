/*
 * Shows a lamp by crossfading between two finished pictures, lit and unlit, each of which contains
 * the panel behind the lamp. They are built when first needed and dropped when the lamp moves or
 * its glow or pictures change. The weight of the lit one is the strength from ConditionalDisplay
 * times the pulse, which a second timer drives.
 */
#include "gui/framework/controls/displays/jcontrolled.h"

#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/skin/controlbuilder.h"
#include "gui/framework/skin/sharedpictures.h"

#include <cmath>

namespace
{
constexpr int pulseTimer = 7443, pulseMs = 25;

void drawCentred (juce::Image& destination, const juce::Image& source)
{
    drawImageOver (destination, source, source.getBounds().withCentre (destination.getBounds().getCentre()));
}
} // namespace

void jControlLED::setImages (const juce::Image& led, const juce::Image& socket, float brightness)
{
    setTipFormat ({});
    setTipTexts ({});
    // Without a picture the old ones stay, and the lamp does not start asking for its value here.
    if (!led.isValid())
        return;
    amount = brightness;
    socketImage = socket;
    ledImage = led;
    // The operations below change pixels in place, and a juce::Image shares its pixels when
    // assigned, so a real copy is needed.
    litLedImage = led.createCopy();
    saturateImage (litLedImage, 3 * amount);
    brightenByBrightness (litLedImage, 4 * amount);
    glow = halo = lit = unlit = {};
    setSize (led.getWidth(), led.getHeight());
    invalidate();
    startAsking();
}

void jControlLED::setGlow (float newGlow, float newHalo)
{
    glowAmount = newGlow;
    haloAmount = newHalo;
    // The amounts enter only when the layers are combined; the blurred glow and halo can stay.
    lit = unlit = {};
    invalidate();
}

void jControlLED::setPulse (double rate)
{
    pulseRate = rate;
    if (pulseRate >= 0.01)
        startTimer (pulseTimer, pulseMs);
    else
    {
        stopTimer (pulseTimer);
        pulse = 1.0;
    }
}

bool jControlLED::hitTest (int x, int y)
{
    return ledImage.getBounds().contains (x, y) && ledImage.getPixelAt (x, y).getFloatAlpha() > 0.9f;
}

void jControlLED::moved()
{
    // Both pictures hold the background of the old place.
    lit = unlit = {};
    jControl::moved();
}

void jControlLED::onTimer (int timerId)
{
    if (timerId != pulseTimer)
    {
        ConditionalDisplay::onTimer (timerId);
        return;
    }
    pulse = 0.5 - 0.5 * std::cos (pulsePhase);
    // 0.157 is about a fortieth of a full turn, so at 25 ms a step a rate of 1 takes one second
    // per pulse. The phase starts at 0, where the lamp is dark.
    pulsePhase += pulseRate * 0.157;
    // At strength 0 the pulse changes nothing that can be seen.
    if (getStrength() > 0)
        invalidate();
}

void jControlLED::drawGlow()
{
    const auto k = (float) getWidth() / 33.0f;
    const auto reach = std::max (1, (int) (k * 7.5f));
    // Part of the names below because the results depend on it; the reach follows from the
    // picture's own width.
    const auto brightness = " " + juce::String (amount);
    glow = deriveSharedImage (ledImage, "glow" + brightness,
                              [&]
                              {
                                  auto coloured = ledImage.createCopy();
                                  saturateImage (coloured, amount * 10);
                                  scaleImageColour (coloured, amount * 2);
                                  return blurImage (coloured, reach, std::max (0.5f, k * 3));
                              });
    halo = deriveSharedImage (ledImage, "halo" + brightness,
                              [&] { return blurImage (glow, reach, std::max (0.5f, k * 7)); });
}

void jControlLED::drawLitAndUnlit()
{
    // The socket goes in before the copy so that both states share it; the light is added to the
    // lit one alone.
    unlit = getBackgroundSnapshot();
    drawCentred (unlit, socketImage);
    lit = unlit.createCopy();
    drawCentred (unlit, ledImage);
    drawCentred (lit, litLedImage);
    blendAddModulated (lit, halo, haloAmount);
    blendAdd (lit, glow, glowAmount);
}

void jControlLED::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    if (!ledImage.isValid())
        return;
    if (!glow.isValid())
        drawGlow();
    if (!lit.isValid())
        drawLitAndUnlit();
    // A disabled lamp shows as unlit, whatever its value.
    crossfadeImagesOver (controlImage, lit, unlit, isEnabled() ? (float) (pulse * getStrength()) : 0.0f);
}

jControl* buildLED (ControlBuilder& skin)
{
    auto& led = skin.add<jControlLED>();
    const auto name = skin.getText ("bg");
    // "led_red.png" has its socket in "ledbg_red.png".
    led.setImages (skin.loadImage (name), skin.loadImage (name.replace ("led_", "ledbg_")),
                   (float) skin.getNumber ("fAmount", 1.0));
    led.setGlow ((float) skin.getNumber ("mindegree", 1.0), (float) skin.getNumber ("maxdegree", 1.0));
    led.applyCondition (skin);
    led.setPulse (skin.getNumber ("fHz", 0.0));
    led.setTopLeftPosition (skin.getPosition());
    return &led;
}
