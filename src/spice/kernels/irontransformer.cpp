#include "spice/kernels/irontransformer.h"

#include <algorithm>
#include <cmath>

template <typename T>
void irontransformer<T>::prepare (double saturation, double leakage, double sampleRate)
{
    cores = {};
    leak = T (std::pow (0.5, 19.0 * std::max (0.0, leakage) / sampleRate)); // never above 1, where the flux would grow

    // Steep around 5, where the iron magnetises most willingly, flattening out towards saturation.
    curve.clear();
    double y = 0.0;
    for (double x = 0.0; x < 400.0; x += x <= 40.0 ? 1.0 : x <= 80.0 ? 2.0 : x <= 200.0 ? 4.0 : 16.0)
    {
        curve.addPoint (x, y, true);
        y += 100.0 * std::exp (-0.02 * (x - 5.0) * (x - 5.0)) + 100.0 / (0.05 * x + 5.0);
    }
    curve.conditionAndBuild (tableNormaliseSlope | tableExtendLinear | tableAkima);

    inputGain = T (0.0001 * std::clamp (saturation, 0.001, 1000.0)); // an ideal core would divide by zero
    outputGain = 1 / inputGain;
}

template class irontransformer<float>;
template class irontransformer<double>;
