#pragma once

#include <vector>

namespace ffft
{

/** Real-input Fourier transform of a power-of-two length, for analysis and spectral processing.

    A spectrum of length N holds the real parts of the bins 0 to N/2 first, then the imaginary parts of the bins
    1 to N/2 - 1 from index N/2 + 1 on. Imaginary parts are sums of x * (+sin): the sign opposite to exp (-i w t).
    Neither direction scales, so an inverse transform of a forward one gives N times the signal.

    A transform writes the object's work buffer: one object serves one thread at a time.
*/
template <typename T>
class FFTReal
{
public:
    /** A length that is no power of two is lowered to the next one, so that buffers of `length` values stay enough. */
    explicit FFTReal (int length);
    virtual ~FFTReal() = default;

    int getLength() const { return length; }

    /** Forward transform of the signal x into the spectrum f: two arrays of N values that don't overlap. */
    void doFft (T* f, const T* x);

    /** Inverse transform of the spectrum f, which stays as it is, into the signal x. */
    void doIfft (const T* f, T* x);

private:
    void computeFftGeneral (T* f, const T* x);
    void computeIfftGeneral (const T* f, T* x);

    const T* cosinesOfStage (int stage) const;

    int bits = 0, length = 1;
    std::vector<int> bitReversal;
    std::vector<T> cosines; // of all merging stages, one after the other
    std::vector<T> work;
};

extern template class FFTReal<float>;
extern template class FFTReal<double>;

} // namespace ffft
