#pragma once

#include "fx/digitalfxcore.h"

/** The heart of a digital amplifier. One cable leads in: of a stereo signal it plays the middle, the same on both sides
    unless the model makes stereo of it again. */
template <typename T>
class DigitalAmpCore : public DigitalFXCore<T>
{
public:
    void processStereo (T& left, T& right) override { left = right = this->processSample ((left + right) * T (0.5)); }
};
