#include "paint/faces.h"

Paintings paintFaces (const std::vector<Device>& devices)
{
    Paintings result;
    for (const auto& device : devices)
    {
        const auto add = [&] (const char* view, void (*paint) (Gallery&, const Device&))
        {
            result.push_back ({ "modules/" + device.name, view,
                                [&device, paint] (Gallery& gallery) { paint (gallery, device); }, device.source });
        };
        if (device.categories.contains ("Pedals"))
            add ("pedal", paintPedal);
        if (device.categories.contains ("Amps"))
            add ("rack", paintAmplifier);
    }
    return result;
}
