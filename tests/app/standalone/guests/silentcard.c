// An interface for ALSA that can be opened, but never has a sample, and plays only what a test tells it to.

#define PIC
#include <alsa/asoundlib.h>
#include <alsa/pcm_external.h>
#include <math.h>
#include <sys/eventfd.h>

long playedFrames = 0;
float longestStep = 0; // from one sample to the next

static int begin (snd_pcm_ioplug_t* card) { return 0; }
static int end (snd_pcm_ioplug_t* card) { return 0; }
static snd_pcm_sframes_t getPosition (snd_pcm_ioplug_t* card)
{
    return card->stream == SND_PCM_STREAM_PLAYBACK ? playedFrames % (long) card->buffer_size : 0;
}
static snd_pcm_sframes_t take (snd_pcm_ioplug_t* card, const snd_pcm_channel_area_t* areas, snd_pcm_uframes_t offset,
                               snd_pcm_uframes_t size)
{
    static float last = 0;
    const float* const samples = (const float*) areas->addr + 2 * offset;
    for (snd_pcm_uframes_t i = 0; i < size; ++i)
    {
        longestStep = fmaxf (longestStep, fabsf (samples[2 * i] - last));
        last = samples[2 * i];
    }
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
    card->poll_fd = eventfd (0, 0);
    card->poll_events = POLLIN;
    const int error = snd_pcm_ioplug_create (card, name, stream, mode);
    if (error < 0)
        return error;
    const unsigned accesses[] = { SND_PCM_ACCESS_RW_INTERLEAVED }, formats[] = { SND_PCM_FORMAT_FLOAT_LE };
    snd_pcm_ioplug_set_param_list (card, SND_PCM_IOPLUG_HW_ACCESS, 1, accesses);
    snd_pcm_ioplug_set_param_list (card, SND_PCM_IOPLUG_HW_FORMAT, 1, formats);
    snd_pcm_ioplug_set_param_minmax (card, SND_PCM_IOPLUG_HW_CHANNELS, 2, 2);
    snd_pcm_ioplug_set_param_minmax (card, SND_PCM_IOPLUG_HW_RATE, 44100, 48000);
    *pcmp = card->pcm;
    return 0;
}
SND_PCM_PLUGIN_SYMBOL (silentcard)
