#include "paint/faces.h"

namespace
{
/** What modules wear that nobody has dressed yet, chosen by their name. */
constexpr auto pedalWords = "finish colour print accent second ink font shape knob";
constexpr std::array pedals{ "lacquer c7d3c0 rules 2b3a33 2b3a33 2b3a33 diner box Ivory",
                             "hammered 7c8794 none f4efe2 f4efe2 f4efe2 slab box Skirt",
                             "satin d9a441 bands 7a2f1c 3b1d14 2a1610 fat soap Rubber",
                             "sparkle 7a1f2b none f1e6c8 f1e6c8 f1e6c8 cuba box Gold_Cap",
                             "bare b4b6b9 traces 23282e 23282e 1b1d20 engraved cut Spun",
                             "lacquer 1f3f4f waves 9fd0cf e8a04a f1ede0 round soap Teal",
                             "wrinkled 202225 none e9a23b e9a23b e9a23b poster box Amber",
                             "lacquer e6dcc3 ridges 6f8a86 2f4a4b 22302f jolly box Pointer",
                             "patina 8a4f2c none f6ead0 f6ead0 f6ead0 mirage cut Brass",
                             "satin 5b3d6e stars e6dff0 f0b64a f4efe2 soft shoulders Spun",
                             "lacquer b8402c rays f3d9a0 f3d9a0 fbf3dc novel box Pointer_Cream",
                             "wood 8a5a34 frame f0dfbd f0dfbd f6ead0 quill box Ivory",
                             "satin 31526b horizon 8fc7d8 ef7f5b f4efe2 neon box Rubber",
                             "brushed 8e9a8a checks 20261f 20261f 161a15 coffee cut Skirt" };

constexpr auto amplifierWords =
    "front covering colour thread cloth cloth1 cloth2 piping platecolour ink font logo logometal knob lamp";
constexpr std::array amplifiers{
    "classic tolex 23262b 000000 silver 8d8f92 d8dadd d8d4c6 1d1e21 f1ede0 dance f1ede0 0 Skirt red",
    "top tolex c9b48a 000000 basket 5a2a22 5a2a22 none 3a2318 f2e2c0 cuba efe2c4 0 Ivory amber",
    "classic scales 5a2f1e 1c120d linen 1d1a17 5a4632 c99a4a c99a4a 1c120d quill e0b465 0.9 Gold_Cap amber",
    "slim tolex 7a1f24 000000 mesh 9a9da3 101013 none e6e2d6 221a18 poster f4efe2 0 Pointer red",
    "classic carpet 17181a 000000 mesh 3a3c40 08090b 6d7178 2a2c30 08d8b0 rocket 9fe8d8 0.4 Teal teal",
    "top tolex 1f3a4a 000000 lattice 20303a 8fa7ae d8d4c6 d9d6cc 1a2a33 diner f1ede0 0 Pointer blue",
    "classic tweed c7a468 5c3a1c basket 4a3524 4a3524 none 3b2a20 f0dfbd novel 7a2f1c 0 Pointer_Cream red",
    "slim wood 6b4223 000000 linen c9b891 8a7a58 none 2a211b f0dfbd novel 5a3218 0.1 Brass amber"
};

template <size_t size>
void dress (Device& device, const char* words, const std::array<const char*, size>& wardrobe)
{
    const auto clothes = juce::StringArray::fromTokens (wardrobe[(size_t) device.pick ((int) size)], false);
    int i = 0;
    for (const auto& word : juce::StringArray::fromTokens (words, false))
    {
        if (!device.face.containsKey (word))
            device.face.set (word, clothes[i].replaceCharacter ('_', ' '));
        ++i;
    }
}
} // namespace

Paintings paintFaces (std::vector<Device>& devices)
{
    Paintings result;
    for (auto& device : devices)
    {
        const auto isAmplifier = device.categories.contains ("Amps"), isEffect = device.categories.contains ("Effects");
        if (!device.face.containsKey ("colour") && isAmplifier)
            dress (device, amplifierWords, amplifiers);
        else if (!device.face.containsKey ("colour") && !device.categories.contains ("Speakers"))
            dress (device, pedalWords, pedals);

        const auto add = [&] (const char* view, void (*paint) (Gallery&, const Device&))
        {
            result.push_back ({ "modules/" + device.name, view,
                                [&device, paint] (Gallery& gallery) { paint (gallery, device); }, device.source });
        };
        if (device.categories.contains ("Pedals") || isEffect)
            add ("pedal", device.has ("WAH") || device.has ("PEDAL") ? paintTreadlePedal : paintPedal);
        if (isAmplifier)
            add ("rack", paintAmplifier);
        else if (device.has ("CABINET"))
            add ("rack", paintCabinet);
        else if (device.has ("FILE"))
            add ("rack", paintImpulseLoader);
        else if (isEffect || device.look ("views", {}).contains ("rack"))
            add ("rack", paintRackUnit);
    }
    return result;
}
