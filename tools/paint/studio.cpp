#include "paint/studio.h"

namespace
{
float toLight (int value)
{
    const auto v = (float) value / 255.0f;
    return v <= 0.04045f ? v / 12.92f : std::pow ((v + 0.055f) / 1.055f, 2.4f);
}

/** A lamp with straight sides, seen in one direction. The rougher the mirror, the softer its border and the dimmer it
    is. */
float lamp (float distance, float half, float soft)
{
    return smoothStep (half + soft, half - soft, std::abs (distance)) * half / (half + 0.5f * soft);
}

/** The light that comes from a direction; y points to the back wall, where it is negative. */
Rgb studio (float x, float y, float roughness)
{
    const auto soft = 0.05f + 0.5f * roughness;
    const auto softBox = lamp (x + 0.20f, 0.50f, soft) * lamp (y + 0.52f, 0.27f, soft);
    const auto strip = lamp (x + 0.80f, 0.09f, soft) * lamp (y - 0.10f, 0.60f, soft);
    const auto window = lamp (x - 0.86f, 0.06f, soft) * lamp (y + 0.05f, 0.45f, soft);
    // The wall glows above, the table below, and between them it is dark. Straight up there is a pale ceiling.
    const auto wall = smoothStep (0.05f - 0.3f * roughness, -0.95f, y),
               table = smoothStep (0.40f - 0.4f * roughness, 0.95f, y);
    const auto ceiling = smoothStep (0.50f + 0.5f * roughness, 0.05f, std::hypot (x, y));

    return Rgb{ 0.060f, 0.063f, 0.070f } + Rgb{ 0.30f, 0.30f, 0.31f } * wall + Rgb{ 0.19f, 0.18f, 0.165f } * table +
           Rgb{ 0.26f, 0.265f, 0.28f } * ceiling + Rgb{ 2.6f, 2.56f, 2.50f } * softBox +
           Rgb{ 1.10f, 1.14f, 1.22f } * strip + Rgb{ 0.45f, 0.50f, 0.60f } * window;
}

struct Normal
{
    float x, y, z;
};

Normal standing (float slopeX, float slopeY)
{
    const auto z = 1 / std::sqrt (1 + slopeX * slopeX + slopeY * slopeY);
    return { -slopeX * z, -slopeY * z, z };
}

Rgb mirrored (Normal n, float roughness) { return studio (2 * n.z * n.x, 2 * n.z * n.y, roughness); }
} // namespace

Rgb colour (const juce::String& hex)
{
    const auto value = hex.getHexValue32();
    return { toLight ((value >> 16) & 255), toLight ((value >> 8) & 255), toLight (value & 255) };
}

Rgb lit (const Material& material, Slope slope, float open)
{
    const auto n = standing (slope.x, slope.y);

    Rgb mirror;
    if (material.acrossX == 0 && material.acrossY == 0)
        mirror = mirrored (n, material.roughness);
    else
    {
        constexpr std::array<float, 9> steps{ -1, -0.7f, -0.45f, -0.2f, 0, 0.2f, 0.45f, 0.7f, 1 };
        constexpr std::array<float, 9> weights{ 0.05f, 0.08f, 0.12f, 0.16f, 0.18f, 0.16f, 0.12f, 0.08f, 0.05f };
        for (size_t i = 0; i < steps.size(); ++i)
            mirror = mirror +
                     mirrored (standing (slope.x + steps[i] * material.acrossX, slope.y + steps[i] * material.acrossY),
                               material.roughness) *
                         weights[i];
    }

    // Daylight from the upper left, and what the walls throw back.
    const auto sun = std::max (0.0f, -0.22f * n.x - 0.55f * n.y + 0.805f * n.z);
    const auto matt = (0.24f + 0.80f * sun) * open * (1 - material.metal);

    const auto grazing = std::pow (1 - n.z, 4.0f);
    const auto lacquer = (0.04f + 0.8f * grazing) * 1.5f * material.gloss * (1 - material.metal);
    const auto shine = (material.colour * material.metal + Rgb{ lacquer, lacquer, lacquer }) * (0.25f + 0.75f * open);
    return material.colour * (matt + material.glow) + mirror * shine;
}
