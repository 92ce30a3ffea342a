#pragma once

#include <algorithm>
#include <cmath>
#include <memory>
#include <new>

/** The plain sample and spectrum array of the DSP code. Its data start on a 32-byte boundary, and 32 spare elements
    behind the end let vector loops run over it. It owns its samples, or refers to those of someone else. */
template <typename T>
class alignedbuffer
{
public:
    alignedbuffer() = default;
    explicit alignedbuffer (int n) { allocate (n); }

    alignedbuffer (const alignedbuffer& other) { copyAll (other); }
    alignedbuffer (alignedbuffer&& other) noexcept { swapWith (other); }
    alignedbuffer& operator= (const alignedbuffer& other)
    {
        if (this != &other)
            copyAll (other);
        return *this;
    }
    alignedbuffer& operator= (alignedbuffer&& other) noexcept
    {
        alignedbuffer moved (std::move (other));
        swapWith (moved);
        return *this;
    }

    T* data() { return samples; }
    const T* data() const { return samples; }
    int length() const { return count; }
    bool owns() const { return owning; }

    T& operator[] (int i) { return samples[i]; }
    const T& operator[] (int i) const { return samples[i]; }
    T* begin() { return samples; }
    T* end() { return samples + count; }
    const T* begin() const { return samples; }
    const T* end() const { return samples + count; }

    /** n new samples, all zero. */
    void allocate (int n)
    {
        if (n < 0)
            throw std::bad_array_new_length();

        const auto total = (size_t) n + spare;
        storage.reset (static_cast<T*> (::operator new (total * sizeof (T), alignment)));
        std::uninitialized_fill_n (storage.get(), total, T (0));
        samples = storage.get();
        count = n;
        owning = true;
    }

    /** Shows the samples of someone else, who must outlive this buffer. */
    void referTo (T* data, int n)
    {
        storage.reset();
        samples = data;
        count = n;
        owning = false;
    }

    /** Makes room for at least n samples and keeps what is there. Never shrinks. */
    void grow (int n)
    {
        if (count < n)
            resize (n);
    }

    void resize (int n)
    {
        if (!owning || n == count)
            return;

        alignedbuffer resized (n);
        std::copy_n (samples, std::min (count, n), resized.samples);
        swapWith (resized);
    }

    /** Copies values from `source` and grows where they need it. Samples of someone else take what fits. */
    void copyFrom (const alignedbuffer& source, int n, int sourceStart = 0, int destinationStart = 0)
    {
        copyFrom (source.samples + sourceStart, n, destinationStart);
    }

    void copyFrom (const T* source, int n, int destinationStart = 0)
    {
        grow (n + destinationStart);
        std::copy_n (source, std::clamp (n, 0, std::max (count - destinationStart, 0)), samples + destinationStart);
    }

    // An `end` of -1 is the end of the buffer.

    void fill (T value, int start = 0, int end = -1)
    {
        for (int i = std::max (start, 0); i < endOf (end); ++i)
            samples[i] = value;
    }

    T findPeak (int start = 0, int end = -1) const
    {
        T peak = 0;
        for (int i = std::max (start, 0); i < endOf (end); ++i)
            peak = std::max (peak, std::abs (samples[i]));
        return peak;
    }

    /** The largest value with its sign; the value at `start` where the range is empty. */
    T findMax (int start = 0, int end = -1) const
    {
        start = std::max (start, 0);
        T largest = samples[start];
        for (int i = start + 1; i < endOf (end); ++i)
            largest = std::max (largest, samples[i]);
        return largest;
    }

    /** Scales the range so that its peak is `level`. Silence stays silence. */
    void normaliseToPeak (T level, int start = 0, int end = -1)
    {
        const T peak = findPeak (start, end);
        if (peak > 0)
            for (int i = std::max (start, 0); i < endOf (end); ++i)
                samples[i] *= level / peak;
    }

private:
    static constexpr std::align_val_t alignment{ 32 };
    static constexpr size_t spare = 32;

    struct Release
    {
        void operator() (T* data) const { ::operator delete (data, alignment); }
    };

    int endOf (int end) const { return end < 0 ? count : std::min (end, count); }

    void copyAll (const alignedbuffer& other)
    {
        allocate (other.count);
        std::copy_n (other.samples, other.count, samples);
    }

    void swapWith (alignedbuffer& other) noexcept
    {
        std::swap (storage, other.storage);
        std::swap (samples, other.samples);
        std::swap (count, other.count);
        std::swap (owning, other.owning);
    }

    std::unique_ptr<T, Release> storage;
    T* samples = nullptr;
    int count = 0;
    bool owning = true;
};
