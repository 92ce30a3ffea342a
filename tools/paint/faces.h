#pragma once

#include "paint/device.h"
#include "paint/gallery.h"

// The faces of modules, one file for each kind. They write the layout, the background and the thumbnail.
void paintPedal (Gallery& gallery, const Device& device);
void paintTreadlePedal (Gallery& gallery, const Device& device);
void paintAmplifier (Gallery& gallery, const Device& device);
void paintCabinet (Gallery& gallery, const Device& device);
void paintImpulseLoader (Gallery& gallery, const Device& device);
void paintRackUnit (Gallery& gallery, const Device& device);

/** All faces of the devices that have one. */
Paintings paintFaces (std::vector<Device>& devices);
