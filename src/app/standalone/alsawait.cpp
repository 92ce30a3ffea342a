#include <algorithm>
#include <alsa/asoundlib.h>
#include <array>
#include <juce_core/juce_core.h>
#include <limits>
#include <vector>

// JUCE plays through ALSA on a thread that waits for the interface without end. When none answers any more, such a
// thread can only be killed, and the program with it. The linker puts the functions below in the place of ALSA's own:
// they do the same, but look every now and then whether the thread shall end.

extern "C"
{
    int __real_snd_pcm_wait (snd_pcm_t*, int);
    snd_pcm_sframes_t __real_snd_pcm_readi (snd_pcm_t*, void*, snd_pcm_uframes_t);
    snd_pcm_sframes_t __real_snd_pcm_readn (snd_pcm_t*, void**, snd_pcm_uframes_t);
    snd_pcm_sframes_t __real_snd_pcm_writei (snd_pcm_t*, const void*, snd_pcm_uframes_t);
    snd_pcm_sframes_t __real_snd_pcm_writen (snd_pcm_t*, void**, snd_pcm_uframes_t);
}

extern "C" int __wrap_snd_pcm_wait (snd_pcm_t* pcm, int milliseconds)
{
    constexpr int turn = 100;
    int state = 0;
    for (int left = milliseconds; state == 0 && left > 0 && !juce::Thread::currentThreadShouldExit(); left -= turn)
        state = __real_snd_pcm_wait (pcm, std::min (left, turn));
    return state;
}

namespace
{
constexpr int forever = std::numeric_limits<int>::max();

/** Lets `pass` take the frames behind the first ones as they come. Returns how many it were, which are fewer when the
    thread shall end or the time is over, or ALSA's error. */
template <typename Pass>
snd_pcm_sframes_t passFrames (snd_pcm_t* pcm, snd_pcm_uframes_t size, int milliseconds, Pass&& pass)
{
    snd_pcm_uframes_t done = 0;
    while (done < size)
    {
        auto state = snd_pcm_avail_update (pcm);
        if (state > 0)
        {
            state = pass (done, std::min (size - done, (snd_pcm_uframes_t) state));
            done += (snd_pcm_uframes_t) std::max (state, 0L);
        }
        else if (state == 0 && (state = __wrap_snd_pcm_wait (pcm, milliseconds)) == 0)
            break;
        if (state < 0)
            return state;
    }
    return (snd_pcm_sframes_t) done;
}

char* skip (snd_pcm_t* pcm, const void* buffer, snd_pcm_uframes_t frames)
{
    return (char*) buffer + snd_pcm_frames_to_bytes (pcm, (snd_pcm_sframes_t) frames);
}

/** For channels that lie in buffers of their own. */
std::array<void*, 256> skipEach (snd_pcm_t* pcm, void** buffers, snd_pcm_uframes_t frames)
{
    std::array<void*, 256> starts{}; // JUCE uses no more
    const auto sampleSize = snd_pcm_samples_to_bytes (pcm, 1), frameSize = snd_pcm_frames_to_bytes (pcm, 1);
    for (size_t i = 0; i < std::min (starts.size(), (size_t) (frameSize / sampleSize)); ++i)
        starts[i] = (char*) buffers[i] + (snd_pcm_sframes_t) frames * sampleSize;
    return starts;
}

/** A sound server that once had to wait for us, since the computer was busy, keeps what it is given from then on as a
    reserve: everything is heard that much later, for good. What it didn't touch for a while is taken out again, by
   making one block of two. */
class Reserve
{
public:
    /** Returns what is to be written in place of this block. Null: nothing, for now. */
    const void* shorten (snd_pcm_t* pcm, const void* block, snd_pcm_uframes_t size)
    {
        const auto length = (size_t) snd_pcm_frames_to_bytes (pcm, (snd_pcm_sframes_t) size) / sizeof (float);
        const auto* const samples = (const float*) block;
        if (std::exchange (isHeld, false) && held.size() == length)
        {
            for (size_t i = 0; i < length; ++i)
                held[i] += (samples[i] - held[i]) * (float) i / (float) length;
            return held.data();
        }
        held.resize (length); // while nothing is heard yet

        watchRoom (pcm);
        constexpr snd_pcm_uframes_t longEnough = 1 << 21; // what is needed once in a minute stays
        if ((watched += size) < longEnough)
            return block;
        watched = 0;
        isHeld = 2 * (usualRoom - std::exchange (mostRoom, 0)) > (snd_pcm_sframes_t) size && isServer (pcm);
        if (!isHeld)
            return block;
        std::copy_n (samples, length, held.begin());
        return nullptr;
    }

private:
    void watchRoom (snd_pcm_t* pcm)
    {
        if (capacity == 0)
        {
            snd_pcm_uframes_t period = 0;
            snd_pcm_get_params (pcm, &capacity, &period);
        }
        const auto room = std::min (snd_pcm_avail_update (pcm), (snd_pcm_sframes_t) capacity);
        mostRoom = std::max (mostRoom, room);
        sum += room;
        constexpr int some = 64; // so that a single late block doesn't count
        if (++count < some)
            return;
        usualRoom = std::max (usualRoom, sum / some);
        count = 0;
        sum = 0;
    }

    /** An interface without one counts on while it has nothing to play, so nothing gathers there. */
    static bool isServer (snd_pcm_t* pcm)
    {
        snd_pcm_hw_params_t* setup = nullptr;
        snd_pcm_hw_params_alloca (&setup);
        snd_pcm_format_t format{};
        return snd_pcm_type (pcm) == SND_PCM_TYPE_IOPLUG && snd_pcm_hw_params_current (pcm, setup) == 0 &&
               snd_pcm_hw_params_get_format (setup, &format) == 0 && format == SND_PCM_FORMAT_FLOAT;
    }

    snd_pcm_uframes_t capacity = 0, watched = 0;
    snd_pcm_sframes_t usualRoom = 0, mostRoom = 0, sum = 0; ///< frames that are free before a block comes
    int count = 0;
    std::vector<float> held;
    bool isHeld = false;
};
} // namespace

extern "C" snd_pcm_sframes_t __wrap_snd_pcm_readi (snd_pcm_t* pcm, void* buffer, snd_pcm_uframes_t size)
{
    // A device that was just opened has to show a block, or JUCE holds up the window for five seconds and then gives
    // it up. So the first one is silent when nothing comes: a sound server plays on as soon as it has an interface.
    const bool isFirst = snd_pcm_state (pcm) == SND_PCM_STATE_PREPARED;
    if (isFirst)
        snd_pcm_start (pcm);
    return passFrames (pcm, size, isFirst ? 300 : forever,
                       [=] (auto done, auto count)
                       { return __real_snd_pcm_readi (pcm, skip (pcm, buffer, done), count); });
}

extern "C" snd_pcm_sframes_t __wrap_snd_pcm_readn (snd_pcm_t* pcm, void** buffers, snd_pcm_uframes_t size)
{
    if (snd_pcm_state (pcm) == SND_PCM_STATE_PREPARED)
        snd_pcm_start (pcm);
    return passFrames (pcm, size, forever,
                       [=] (auto done, auto count)
                       { return __real_snd_pcm_readn (pcm, skipEach (pcm, buffers, done).data(), count); });
}

extern "C" snd_pcm_sframes_t __wrap_snd_pcm_writei (snd_pcm_t* pcm, const void* block, snd_pcm_uframes_t size)
{
    thread_local Reserve reserve; // JUCE has a thread for each device that it opens
    const auto* const buffer = reserve.shorten (pcm, block, size);
    if (buffer == nullptr)
        return (snd_pcm_sframes_t) size;
    return passFrames (pcm, size, forever,
                       [=] (auto done, auto count)
                       { return __real_snd_pcm_writei (pcm, skip (pcm, buffer, done), count); });
}

extern "C" snd_pcm_sframes_t __wrap_snd_pcm_writen (snd_pcm_t* pcm, void** buffers, snd_pcm_uframes_t size)
{
    return passFrames (pcm, size, forever,
                       [=] (auto done, auto count)
                       { return __real_snd_pcm_writen (pcm, skipEach (pcm, buffers, done).data(), count); });
}
