// An interface for ALSA that can be opened, but never has a sample, and plays only what a test tells it to.

#define PIC
#include <alsa/asoundlib.h>
#include <alsa/pcm_external.h>
#include <math.h>
#include <sys/eventfd.h>

// Grows in play() alone, so the card's time stands still until a test moves it.
long playedFrames = 0;
float longestStep = 0; // from one sample to the next
unsigned outputCount = 2; // it only opens all of them
// One peak per output channel, so outputCount must not exceed 4. Nothing here sets the peaks back.
float loudest[4];

static int wakeUp = -1; // who waits for the card that was opened last
// The position moves before the wake-up, so whoever polls the card finds the new frames.
void play (long frames)
{
    playedFrames += frames;
    eventfd_write (wakeUp, 1);
}

static int begin (snd_pcm_ioplug_t* card) { return 0; }
static int end (snd_pcm_ioplug_t* card) { return 0; }
// The position wraps within the ring buffer: 1500 frames played with a buffer of 1024 give 476.
// For recording it stays at 0, so no sample ever arrives.
static snd_pcm_sframes_t getPosition (snd_pcm_ioplug_t* card)
{
    return card->stream == SND_PCM_STREAM_PLAYBACK ? playedFrames % (long) card->buffer_size : 0;
}
static snd_pcm_sframes_t take (snd_pcm_ioplug_t* card, const snd_pcm_channel_area_t* areas, snd_pcm_uframes_t offset,
                               snd_pcm_uframes_t size)
{
    // Kept between calls, so that a jump from one block to the next counts as well.
    static float last = 0;
    const float* samples = (const float*) areas->addr + card->channels * offset;
    for (snd_pcm_uframes_t i = 0; i < size; ++i, samples += card->channels)
    {
        longestStep = fmaxf (longestStep, fabsf (samples[0] - last));
        last = samples[0];
        for (unsigned channel = 0; channel < card->channels; ++channel)
            loudest[channel] = fmaxf (loudest[channel], fabsf (samples[channel]));
    }
    // Reports all frames as taken, whatever the position is.
    return (snd_pcm_sframes_t) size;
}
static int closeCard (snd_pcm_ioplug_t* card)
{
    close (card->poll_fd);
    free (card);
    return 0;
}

SND_PCM_PLUGIN_DEFINE_FUNC (silentcard)
{
    static const snd_pcm_ioplug_callback_t callbacks = {
        .start = begin, .stop = end, .pointer = getPosition, .transfer = take, .close = closeCard
    };
    snd_pcm_ioplug_t* const card = calloc (1, sizeof (*card));
    card->version = SND_PCM_IOPLUG_VERSION;
    card->name = "Silent card";
    card->callback = &callbacks;
    // Each opening gets its own descriptor, and play() wakes the latest. closeCard() closes the
    // one of its card.
    card->poll_fd = wakeUp = eventfd (0, 0);
    card->poll_events = POLLIN;
    const int error = snd_pcm_ioplug_create (card, name, stream, mode);
    if (error < 0)
        return error;
    const unsigned accesses[] = { SND_PCM_ACCESS_RW_INTERLEAVED }, formats[] = { SND_PCM_FORMAT_FLOAT_LE };
    snd_pcm_ioplug_set_param_list (card, SND_PCM_IOPLUG_HW_ACCESS, 1, accesses);
    snd_pcm_ioplug_set_param_list (card, SND_PCM_IOPLUG_HW_FORMAT, 1, formats);
    // Minimum and maximum are equal, so a program can't open fewer channels than there are.
    const unsigned channels = stream == SND_PCM_STREAM_PLAYBACK ? outputCount : 2;
    snd_pcm_ioplug_set_param_minmax (card, SND_PCM_IOPLUG_HW_CHANNELS, channels, channels);
    snd_pcm_ioplug_set_param_minmax (card, SND_PCM_IOPLUG_HW_RATE, 44100, 48000);
    *pcmp = card->pcm;
    return 0;
}
SND_PCM_PLUGIN_SYMBOL (silentcard)
