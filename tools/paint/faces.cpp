/*
 * Passes each device through dress, then picks its views by categories and controls and queues a
 * painting for each.
 */
#include "paint/faces.h"

#include "paint/wardrobe.h"

Paintings paintFaces (std::vector<Device>& devices)
{
    Paintings result;
    for (auto& device : devices)
    {
        dress (device);
        const auto add = [&] (const char* view, void (*paint) (Gallery&, const Device&))
        {
            // The painting refers to the device itself, so the vector must outlive it and must not
            // be resized before it is painted.
            result.push_back ({ "modules/" + device.name, view,
                                [&device, paint] (Gallery& gallery) { paint (gallery, device); }, device.source });
        };
        const auto isEffect = device.categories.contains ("Effects");
        if (device.categories.contains ("Pedals") || isEffect)
            add ("pedal", device.has ("WAH") || device.has ("PEDAL") ? paintTreadlePedal : paintPedal);
        // The first match wins, so there is one rack view at most. An amplifier that is also an
        // effect isn't painted as an amplifier.
        if (device.categories.contains ("Amps") && !isEffect)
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
