#include <algorithm>
#include <alsa/asoundlib.h>
#include <array>
#include <juce_core/juce_core.h>
#include <limits>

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

extern "C" snd_pcm_sframes_t __wrap_snd_pcm_writei (snd_pcm_t* pcm, const void* buffer, snd_pcm_uframes_t size)
{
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
