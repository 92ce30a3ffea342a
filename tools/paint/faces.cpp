#include "paint/faces.h"

namespace
{
/** Pedals that nobody has dressed yet take one of these, by their name. */
constexpr std::array wardrobe{ "lacquer|c7d3c0|rules|2b3a33|2b3a33|2b3a33|diner|box|Ivory",
                               "hammered|7c8794|none|f4efe2|f4efe2|f4efe2|slab|box|Skirt",
                               "satin|d9a441|bands|7a2f1c|3b1d14|2a1610|fat|soap|Rubber",
                               "sparkle|7a1f2b|none|f1e6c8|f1e6c8|f1e6c8|cuba|box|Gold Cap",
                               "bare|b4b6b9|traces|23282e|23282e|1b1d20|engraved|cut|Spun",
                               "lacquer|1f3f4f|waves|9fd0cf|e8a04a|f1ede0|round|soap|Teal",
                               "wrinkled|202225|none|e9a23b|e9a23b|e9a23b|poster|box|Amber",
                               "lacquer|e6dcc3|ridges|6f8a86|2f4a4b|22302f|jolly|box|Pointer",
                               "patina|8a4f2c|none|f6ead0|f6ead0|f6ead0|mirage|cut|Brass",
                               "satin|5b3d6e|stars|e6dff0|f0b64a|f4efe2|soft|shoulders|Spun",
                               "lacquer|b8402c|rays|f3d9a0|f3d9a0|fbf3dc|novel|box|Pointer Cream",
                               "wood|8a5a34|frame|f0dfbd|f0dfbd|f6ead0|quill|box|Ivory",
                               "satin|31526b|horizon|8fc7d8|ef7f5b|f4efe2|neon|box|Rubber",
                               "brushed|8e9a8a|checks|20261f|20261f|161a15|coffee|cut|Skirt" };

void dress (Device& device)
{
    const auto clothes =
        juce::StringArray::fromTokens (wardrobe[(size_t) device.pick ((int) wardrobe.size())], "|", {});
    int i = 0;
    for (const auto* what : { "finish", "colour", "print", "accent", "second", "ink", "font", "shape", "knob" })
        device.face.set (what, clothes[i++]);
}
} // namespace

Paintings paintFaces (std::vector<Device>& devices)
{
    Paintings result;
    for (auto& device : devices)
    {
        if (!device.face.containsKey ("colour") && device.categories.contains ("Pedals"))
            dress (device);

        const auto add = [&] (const char* view, void (*paint) (Gallery&, const Device&))
        {
            result.push_back ({ "modules/" + device.name, view,
                                [&device, paint] (Gallery& gallery) { paint (gallery, device); }, device.source });
        };
        if (device.categories.contains ("Pedals"))
            add ("pedal", device.has ("WAH") || device.has ("PEDAL") ? paintTreadlePedal : paintPedal);
        if (device.categories.contains ("Amps"))
            add ("rack", paintAmplifier);
        else if (device.has ("CABINET"))
            add ("rack", paintCabinet);
        else if (device.has ("FILE"))
            add ("rack", paintImpulseLoader);
        else if (device.look ("views", {}).contains ("rack"))
            add ("rack", paintRackUnit);
    }
    return result;
}
