/*
 * Turns a digital pole-zero layout into the coefficients of the cascade's sections. setLayout()
 * fills the sections first, then measures their joint response and corrects the gain in the first
 * one.
 */
#include "dsp/biquadcascade.h"

#include "dsp/filterdesign.h"

#include <numbers>

void biquadStage::setOnePole (std::complex<double> pole, std::complex<double> zero)
{
    *this = { -pole.real(), 0.0, -zero.real(), 1.0, 0.0 };
}

void biquadStage::setTwoPole (std::complex<double> pole1, std::complex<double> zero1, std::complex<double> pole2,
                              std::complex<double> zero2)
{
    // Expands (1 - r1/z)(1 - r2/z). If r1 is complex, r2 is ignored and taken as its conjugate:
    // 0.5 + 0.5i gives -1 and 0.5.
    const auto expand = [] (std::complex<double> r1, std::complex<double> r2, double& linear, double& constant)
    {
        const bool conjugates = r1.imag() != 0.0;
        linear = conjugates ? -2.0 * r1.real() : -(r1.real() + r2.real());
        constant = conjugates ? std::norm (r1) : r1.real() * r2.real();
    };
    expand (pole1, pole2, a1, a2);
    expand (zero1, zero2, b1, b2);
    b0 = 1.0;
}

void biquadStage::applyScale (double factor)
{
    b0 *= factor;
    b1 *= factor;
    b2 *= factor;
}

void biquadCascade::setLayout (const poleZeroLayout& digital)
{
    // An odd count rounds up: 5 poles need 3 sections.
    stageCount = (digital.poleCount + 1) / 2;
    for (size_t i = 0; i < (size_t) stageCount; ++i)
    {
        const auto& pair = digital.pairs[i];
        if (pair.pole2 == 0.0 && pair.zero2 == 0.0)
            stages[i].setOnePole (pair.pole1, pair.zero1);
        else
            stages[i].setTwoPole (pair.pole1, pair.zero1, pair.pole2, pair.zero2);
    }
    // Has to come last, since response() reads every section. normalW is in radians per sample,
    // response() wants cycles.
    stages[0].applyScale (digital.normalGain / std::abs (response (digital.normalW / (2.0 * std::numbers::pi))));
}

std::complex<double> biquadCascade::response (double f) const
{
    const auto e1 = std::polar (1.0, -2.0 * std::numbers::pi * f), e2 = e1 * e1;
    std::complex<double> top = 1.0, bottom = 1.0;
    for (size_t s = 0; s < (size_t) stageCount; ++s)
    {
        const auto& c = stages[s];
        top *= c.b0 + c.b1 * e1 + c.b2 * e2;
        bottom *= 1.0 + c.a1 * e1 + c.a2 * e2;
    }
    return top / bottom;
}
