/*
 * Checks how sound files become samples: through loadAudioFileToBuffers(), through readers from
 * jAudioFormatManager or SafeFlacFormat, and through jsimpleresample on its own. The tests with
 * the fixture build or damage files, on disk or in memory, then compare the number and the values
 * of the samples with the source. A refused file shows as a length of 0 or as a null reader. What
 * the user would be told is collected in a list, but gets there only once the message loop has
 * run. Some tests also count the bytes that are asked of a stream, to bound the work that a small
 * file can cause.
 */
#include "audio/audiofile.h"

#include <cmath>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>
#include <ogg/ogg.h>

#include <juce_events/juce_events.h>

#include "audio/flacformat.h"
#include "audio/formatmanager.h"
#include "audio/simpleresample.h"
#include "audio/testsignals.h"
#include "common/userdoor.h"
#include "folders.h"
#include "storage/simplearchivecreate.h"

namespace
{
juce::File getOpusFile() { return getSourceFolder().getChildFile ("tests/audio/files/stereo.opus"); }

/** Collects what the player would be told. */
struct NoticeCollector : UserDoor
{
    // Keeps only a reference, so the list has to outlive the collector.
    explicit NoticeCollector (juce::StringArray& list) : notices (list) {}
    // Title and text share one string, so that a test can compare both at once and in the order in
    // which they came.
    void notify (const juce::String& title, const juce::String& text) override { notices.add (title + "|" + text); }
    // The answer is never called: nothing that is tested here may wait for one.
    void ask (const UserQuestion&, Answer) override {}

    juce::StringArray& notices;
};

// Gives each test a new folder, an empty list of notices and the door that fills it. Google Test
// constructs the fixture anew for every test, so nothing carries over except messages that are
// still waiting.
class AudioFile : public testing::Test
{
protected:
    AudioFile()
    {
        folder.createDirectory();
        previousDoor = setUserDoor (std::make_unique<NoticeCollector> (notices));
    }

    ~AudioFile() override
    {
        hearNotices(); // else the next test hears them
        // The collector refers to notices, so the former door has to be back before the members
        // are destroyed.
        setUserDoor (std::move (previousDoor));
        folder.deleteRecursively();
    }

    /** They come as messages. */
    static void hearNotices() { juce::MessageManager::getInstance()->runDispatchLoopUntil (20); }

    // Writes a WAV file with one vector for each channel. There must be at least one, and all must
    // be as long as the first, whose size counts for all of them.
    juce::String write (const juce::String& name, const std::vector<std::vector<float>>& channels, double rate)
    {
        const auto file = folder.getChildFile (name);
        // With 32 bits JUCE stores floats, so samples come back exactly, and NAN or INFINITY can
        // get into a file. The writer owns the stream and completes the header when it is
        // destroyed at the end of this method, before the caller can load the path.
        std::unique_ptr<juce::AudioFormatWriter> writer (juce::WavAudioFormat().createWriterFor (
            file.createOutputStream().release(), rate, static_cast<unsigned int> (channels.size()), 32, {}, 0));
        std::vector<const float*> pointers;

        for (const auto& channel : channels)
            pointers.push_back (channel.data());

        writer->writeFromFloatArrays (pointers.data(), static_cast<int> (channels.size()),
                                      static_cast<int> (channels[0].size()));
        return file.getFullPathName();
    }

    // Takes the bytes as they are, for files that no writer would produce.
    juce::String write (const juce::String& name, const juce::MemoryOutputStream& data)
    {
        const auto file = folder.getChildFile (name);
        file.replaceWithData (data.getData(), data.getDataSize());
        return file.getFullPathName();
    }

    // Stores the bytes and loads them with the default options, which mix to mono. The sound ends
    // up in left, and the result is its length, or 0 for a refused file.
    int load (const juce::String& name, const juce::MemoryBlock& data)
    {
        const auto file = folder.getChildFile (name);
        file.replaceWithData (data.getData(), data.getSize());
        return loadAudioFileToBuffers (file.getFullPathName(), left, right, 44100);
    }

    // Makes a FLAC file of one channel, 16 bits and 44100 Hz. The tests below change bytes at
    // fixed places in it: the mark "fLaC" takes 4 bytes, the head of the first block 4 more, and
    // the 34 bytes of STREAMINFO end at 42.
    static juce::MemoryBlock encodeFlac (const std::vector<float>& sound)
    {
        juce::MemoryBlock data;
        const float* const channel = sound.data();
        std::unique_ptr<juce::AudioFormatWriter> writer (
            juce::FlacAudioFormat().createWriterFor (new juce::MemoryOutputStream (data, false), 44100, 1, 16, {}, 5));
        EXPECT_TRUE (writer->writeFromFloatArrays (&channel, 1, (int) sound.size()));
        // The last frame and the final header are written when the writer goes, so data is
        // complete only after this.
        writer = nullptr;
        return data;
    }

    struct CountingStream : juce::MemoryInputStream
    {
        using MemoryInputStream::MemoryInputStream;
        int read (void* destination, int size) override
        {
            // Adds what was asked for, not what was delivered. Reads beyond the end and repeated
            // reads of the same place count as well, which makes this a measure of the work.
            bytesRead += size;
            return MemoryInputStream::read (destination, size);
        }
        juce::int64 bytesRead = 0;
    };

    /** All before the chunks with markers and sound. */
    static void writeWavHead (juce::MemoryOutputStream& out, int channels, int coding = 1, int bits = 16)
    {
        out << "RIFF";
        // Claims far more than follows, so the tests can append chunks without coming back to
        // correct the size.
        out.writeInt (0x7fffffff);
        out << "WAVEfmt ";
        out.writeInt (16);
        out.writeShort ((short) coding);
        out.writeShort ((short) channels);
        out.writeInt (44100);
        // This and the frame size of 2 bytes below are those of 16-bit mono, whatever channels and
        // bits say.
        out.writeInt (88200);
        out.writeShort (2);
        out.writeShort ((short) bits);
    }

    // Only finds a name that is free; the constructor makes the folder.
    juce::File folder = juce::File::createTempFile ("audiofiles");
    juce::StringArray notices;
    std::shared_ptr<UserDoor> previousDoor;
    alignedbuffer<float> left, right;
};
} // namespace

TEST_F (AudioFile, ReadsChannelsAsTheyAreOrMixed)
{
    const auto first = makeNoise (3000, 1), second = makeNoise (3000, 2);
    const auto stereo = write ("stereo.wav", { first, second }, 44100), mono = write ("mono.wav", { first }, 44100);

    ASSERT_EQ (loadAudioFileToBuffers (stereo, left, right, 44100, { .mono = false }), 3000);
    EXPECT_EQ (std::vector<float> (left.begin(), left.end()), first);
    EXPECT_EQ (std::vector<float> (right.begin(), right.end()), second);

    // 50 ms at 44100 Hz are 2205 of the 3000 samples. Mono is the default here: the channels are
    // averaged into left, and right, still full from the call before, has to become empty.
    ASSERT_EQ (loadAudioFileToBuffers (stereo, left, right, 44100, { .maxMs = 50 }), 2205);
    EXPECT_EQ (right.length(), 0);
    EXPECT_FLOAT_EQ (left[2000], 0.5f * (first[2000] + second[2000]));

    // A file with one channel leaves right empty even if no mixing is asked for; the sound isn't
    // doubled.
    ASSERT_EQ (loadAudioFileToBuffers (mono, left, right, 44100, { .mono = false, .maxMs = -1 }), 3000);
    EXPECT_EQ (right.length(), 0);
    EXPECT_EQ (std::vector<float> (left.begin(), left.end()), first);

    // What isn't finite and what is absurdly large becomes 0, each sample for itself: the
    // neighbours of 0.5 and -0.5 stay as they are.
    const auto broken = write ("broken.wav", { { 0.5f, NAN, INFINITY, -1e30f, -0.5f } }, 44100);
    ASSERT_EQ (loadAudioFileToBuffers (broken, left, right, 44100, { .mono = false, .maxMs = -1 }), 5);
    EXPECT_EQ (std::vector<float> (left.begin(), left.end()), (std::vector<float>{ 0.5f, 0, 0, 0, -0.5f }));
    EXPECT_TRUE (notices.isEmpty());
}

TEST_F (AudioFile, ReadsAnEntryOfAnArchiveThatStandsInPlaceOfAFolder)
{
    const juce::File recording (write ("tone.wav", { makeNoise (50, 1) }, 44100));
    // The archive gets the name that a folder would have. The entry is named relative to the
    // folder given to addFile(), so takes/tone.wav leads to it although no such file exists on the
    // disk.
    jSimpleArchiveCreate archive (folder.getChildFile ("takes"));
    ASSERT_TRUE (archive.addFile (recording, folder).wasOk());
    ASSERT_TRUE (archive.write().wasOk());

    const auto path = folder.getChildFile ("takes").getFullPathName() + "/tone.wav";
    EXPECT_EQ (loadAudioFileToBuffers (path, left, right, 44100), 50);
}

TEST_F (AudioFile, TellsThePlayerWhatCantBeRead)
{
    const auto missing = folder.getChildFile ("missing.wav").getFullPathName();
    // These messages haven't been delivered yet when the list is looked at below. The comparison
    // at the end settles it: had this call reported anything, the missing file would stand there
    // twice.
    EXPECT_EQ (loadAudioFileToBuffers (missing, left, right, 44100, { .reportMissing = false }), 0);
    EXPECT_TRUE (notices.isEmpty());
    EXPECT_EQ (loadAudioFileToBuffers (missing, left, right, 44100), 0);

    const auto text = folder.getChildFile ("text.ogg");
    text.replaceWithText ("no sound");
    // The option silences only what is missing. A file that exists but can't be read is reported
    // all the same.
    EXPECT_EQ (loadAudioFileToBuffers (text.getFullPathName(), left, right, 44100, { .reportMissing = false }), 0);

    // Ten samples a second is a valid header with a useless rate, and is treated like an unknown
    // format.
    const auto slow = write ("slow.wav", { makeNoise (10, 1) }, 10);
    EXPECT_EQ (loadAudioFileToBuffers (slow, left, right, 44100, { .reportMissing = false }), 0);

    hearNotices();
    EXPECT_EQ (notices, juce::StringArray ("Notification message|Could not load file " + missing +
                                               "\n\nPlease check file permissions or path.",
                                           "Notification message|Unknown file format " + text.getFullPathName(),
                                           "Notification message|Unknown file format " + slow));
}

TEST_F (AudioFile, RefusesHeadersThatPromiseTooMuch)
{
    // A list of markers that claims a gigabyte; or thousands of channels.
    const auto writeHeader = [this] (short channels, int markerSize, int dataSize = 100000)
    {
        juce::MemoryOutputStream out;
        writeWavHead (out, channels);
        out << "cue ";
        // A list of markers has 4 bytes for their number and 24 for each marker. A size of 4 gives
        // 4 / 24 = 0 markers, which fits exactly; 1 << 30 claims 44739242 of them in a file of
        // about 100 KB.
        out.writeInt (markerSize);
        out.writeInt (markerSize / 24);
        out << "data";
        out.writeInt (dataSize);
        out.writeRepeatedByte (1, 100000);
        return write ("header.wav", out);
    };
    // The control: 100000 bytes of 16-bit mono are 50000 samples, so the refusals below are due to
    // the one number that differs.
    EXPECT_EQ (loadAudioFileToBuffers (writeHeader (1, 4), left, right, 44100), 50000);
    EXPECT_EQ (loadAudioFileToBuffers (writeHeader (1, 1 << 30), left, right, 44100), 0);
    EXPECT_EQ (loadAudioFileToBuffers (writeHeader (9000, 4), left, right, 44100), 0);
    // The sound claims 1 << 28 bytes, or 134217728 samples, while 100000 bytes follow. Both
    // refusing it and cutting it to what is there pass; making room for the claim doesn't.
    EXPECT_LT (loadAudioFileToBuffers (writeHeader (1, 4, 1 << 28), left, right, 44100), 51000);

    // The literal is in two parts because \x1e would otherwise take the A of AIFF as one more
    // hexadecimal digit.
    const char noBits[] = "FORM\0\0\0\x1e"
                          "AIFFCOMM\0\0\0\x12\0\1\0\0\xff\0\0\0\x40\x0e\xbb\x80\0\0\0\0\0";
    const auto file = folder.getChildFile ("nothing.aiff");
    // sizeof includes the zero that ends the literal, and it is needed as the last byte: 8 bytes
    // of head and the 0x1e that it announces make 38.
    file.replaceWithData (noBits, sizeof (noBits));
    EXPECT_EQ (loadAudioFileToBuffers (file.getFullPathName(), left, right, 44100), 0);
}

TEST_F (AudioFile, ARecordingStaysAsLongAsItBegan)
{
    // A FLAC file of half a second, which says in its middle that it has one sample a second.
    auto data = encodeFlac (makeNoise (22050, 1));
    // Copies the whole STREAMINFO block, with the 4 bytes of its head, to insert it a second time
    // right behind the first.
    const juce::MemoryBlock format (&data[4], 4 + 34);
    const size_t rate = 4 + 10;
    data.insert (format.getData(), format.getSize(), 4 + format.getSize());
    // The rate has 20 bits, of which these two bytes hold the upper 16. 44100 is 0x0ac44, so 4
    // remains. A loader that believed the second block would stretch the sound by 44100 / 4 =
    // 11025.
    data[4 + format.getSize() + rate] = data[4 + format.getSize() + rate + 1] = 0;
    EXPECT_EQ (load ("half.flac", data), 22050);
}

TEST_F (AudioFile, AFlacFileMayLeaveItsLengthToItsEnd)
{
    for (const int length : { 17, 300000 })
    {
        auto data = encodeFlac (makeNoise (length, 1));
        // The number of samples has 36 bits: the lower half of byte 21 and bytes 22 to 25. Zero
        // means unknown in FLAC. The upper half of byte 21 belongs to the sample size and has to
        // stay.
        data[21] &= 0xf0;
        for (int i = 22; i < 26; ++i)
            data[i] = 0;
        // The reader takes over the stream, so the pointer may be used only as long as the reader
        // lives. The stream itself doesn't copy data, which therefore has to outlive both.
        auto* const stream = new CountingStream (data, false);
        const std::unique_ptr<juce::AudioFormatReader> reader (SafeFlacFormat().createReaderFor (stream, true));
        ASSERT_NE (reader, nullptr) << length;
        EXPECT_EQ (reader->lengthInSamples, length);
        // The same limit holds for 17 samples and for 300000: opening a file may not cost more
        // because it is longer.
        EXPECT_LT (stream->bytesRead, 150000) << "hours of silence fit into a megabyte";
    }
}

TEST_F (AudioFile, DamagedFlacFramesCostOnlyThemselves)
{
    constexpr int length = 12 * 4096;
    const auto noise = makeNoise (length, 1);
    const auto sound = encodeFlac (noise), silence = encodeFlac (std::vector<float> (length));
    const auto findFrames = [] (const juce::MemoryBlock& data)
    {
        std::vector<size_t> starts;
        const juce::uint8 sync[]{ 0xff, 0xf8, 0xc9 }; // 4096 samples at 44.1 kHz
        // Starts behind STREAMINFO. The three bytes could also turn up by chance within a frame,
        // which is why the number of frames is asserted before anything relies on it.
        for (size_t i = 42; i + 3 < data.getSize(); ++i)
            if (std::memcmp (&data[i], sync, sizeof (sync)) == 0)
                starts.push_back (i);
        return starts;
    };

    auto damaged = sound;
    const auto frames = findFrames (sound);
    ASSERT_EQ (frames.size(), 12u);
    // A frame ends with its checksum, so the byte before frame i belongs to frame i - 1, and one
    // flipped bit there invalidates that frame. With i = 1, 3, ... 11 the frames 0, 2, ... 10
    // break and the odd ones stay whole.
    for (size_t i = 1; i < frames.size(); i += 2)
        damaged[frames[i] - 1] ^= 1;
    EXPECT_EQ (load ("every other.flac", damaged), length);

    // Continues with the same data: i = 2, 4, ... 10 breaks the frames 1, 3, ... 9 as well. Only
    // frame 11 is whole now, and the length still has to be that of all twelve.
    for (size_t i = 2; i < frames.size(); i += 2)
        damaged[frames[i] - 1] ^= 1;
    EXPECT_EQ (load ("all but the last.flac", damaged), length);

    damaged = sound;
    // Breaks frame 3 alone. Frame 4 isn't compared below, but 2, 5 and 11 have to be found at
    // their old places: the gap must be filled, not closed up.
    damaged[frames[4] - 1] ^= 1;
    load ("one.flac", damaged);
    for (const int frame : { 2, 5, 11 }) // some versions of the decoder silence the next one, too
        EXPECT_NEAR (left[frame * 4096], noise[frame * 4096], 1e-4) << "what is whole stays in time";

    // A megabyte that holds nothing else.
    const auto first = findFrames (silence);
    ASSERT_GT (first.size(), 1u);
    // One frame of silence takes only a few bytes but stands for 4096 samples. With its checksum
    // broken and repeated up to a megabyte, it would keep a decoder busy that looks for a whole
    // one until the end.
    juce::MemoryBlock frame (&silence[first[0]], first[1] - first[0]);
    frame[frame.getSize() - 1] ^= 1;
    juce::MemoryOutputStream file;
    file.write (silence.getData(), first[0]);
    while (file.getDataSize() < 1000000)
        file.write (frame.getData(), frame.getSize());
    const auto hours = file.getMemoryBlock();
    CountingStream stream (hours, false);
    // The stream lives on the stack, so false is needed here: the format must not delete it when
    // it refuses the file.
    EXPECT_EQ (SafeFlacFormat().createReaderFor (&stream, false), nullptr);
    // The limit is a fifth of the file, so the search has to give up long before the end.
    EXPECT_LT (stream.bytesRead, 200000) << "each takes as long as a whole one";
}

TEST_F (AudioFile, RefusesWhatHoldsNoWholeSound)
{
    const auto flac = encodeFlac (makeNoise (30000, 1));
    juce::MemoryBlock vorbis;
    std::unique_ptr<juce::AudioFormatWriter> writer (juce::OggVorbisAudioFormat().createWriterFor (
        new juce::MemoryOutputStream (vorbis, false), 44100, 1, 16, {}, 5));
    const auto noise = makeNoise (30000, 1);
    const float* const channel = noise.data();
    ASSERT_TRUE (writer->writeFromFloatArrays (&channel, 1, 30000));
    // Completes the file, which the search for its pages below needs.
    writer = nullptr;
    size_t firstSound = 0; // the third page, behind two with the headers
    for (size_t i = 0, pages = 0; pages < 3; ++i)
        if (std::memcmp (&vorbis[i], "OggS", 4) == 0 && ++pages == 3)
            firstSound = i;

    // The first tuple determines the type of the list, and the second is converted to it. Both
    // cuts keep the headers and some bytes of sound; the Ogg file ends 100 bytes into its third
    // page.
    for (const auto& [name, data, size] : { std::tuple ("cut.flac", &flac, size_t (5000)),
                                            { "cut.ogg", &vorbis, firstSound + 100 } })
    {
        notices.clear();
        EXPECT_EQ (load (name, { data->getData(), size }), 0);
        hearNotices();
        EXPECT_TRUE (notices.joinIntoString ("").contains ("Unknown file format")) << name;
        // The whole file under the same name has to load, so it was the cut that made the
        // difference.
        EXPECT_GT (load (name, *data), 0);
    }
}

TEST_F (AudioFile, ReadsWhatAnInterruptedProgramHasRecorded)
{
    const auto noise = makeNoise (1000, 1);
    const float* const channel = noise.data();
    juce::WavAudioFormat wav;
    juce::AiffAudioFormat aiff;
    for (auto* const format : std::initializer_list<juce::AudioFormat*>{ &wav, &aiff })
    {
        juce::MemoryBlock data;
        std::unique_ptr<juce::AudioFormatWriter> writer (
            format->createWriterFor (new juce::MemoryOutputStream (data, false), 44100, 1, 16, {}, 0));
        ASSERT_TRUE (writer->writeFromFloatArrays (&channel, 1, 1000));
        writer = nullptr;

        const bool isAiff = format == &aiff;
        // Returns the place behind the name of a chunk, which is where its size stands.
        const auto find = [&data] (const char* id)
        {
            size_t i = 0;
            while (std::memcmp (&data[i], id, 4) != 0)
                ++i;
            return i + 4;
        };
        // These are the numbers that a writer can fill in only at the end: the size of the whole
        // file and that of the sound. A program that was interrupted leaves them at 0.
        std::vector places{ size_t (4), find (isAiff ? "SSND" : "data") };
        if (isAiff)
            places.push_back (find ("COMM") + 4 + 2);
        for (const auto place : places)
            std::fill_n (&data[place], 4, 0);
        EXPECT_NEAR (load ("interrupted" + format->getFileExtensions()[0], data), 1000, 4) << isAiff;
        EXPECT_NEAR (left[500], noise[500], 1e-4);
    }

    juce::MemoryOutputStream empty;
    writeWavHead (empty, 1);
    empty << "data";
    // Here the 0 is true, as another chunk follows. If it were taken for an interrupted recording,
    // the 1008 bytes of the LIST chunk would be played as 504 samples.
    empty.writeInt (0);
    empty << "LIST";
    empty.writeInt (1000);
    empty.writeRepeatedByte (1, 1000);
    EXPECT_EQ (load ("empty.wav", empty.getMemoryBlock()), 0) << "a title is no sound";

    juce::MemoryOutputStream emptyAiff;
    emptyAiff << "FORM";
    emptyAiff.writeIntBigEndian (1000);
    emptyAiff << "AIFFCOMM";
    emptyAiff.writeIntBigEndian (18);
    emptyAiff.write ("\0\1\0\0\0\0\0\x10\x40\x0e\xac\x44\0\0\0\0\0\0", 18);
    emptyAiff << "SSND";
    // The chunk counts 8 bytes of offset and block size before the sound, so a size of 8 means
    // that there is none. The chunk with the name that follows must not be taken for sound.
    emptyAiff.writeIntBigEndian (8);
    emptyAiff.writeRepeatedByte (0, 8);
    emptyAiff << "NAME";
    emptyAiff.writeIntBigEndian (900);
    emptyAiff.writeRepeatedByte (1, 900);
    EXPECT_EQ (load ("empty.aiff", emptyAiff.getMemoryBlock()), 0);
}

TEST_F (AudioFile, AFlacFileMayAnnounceMoreChannelsThanItHas)
{
    const auto noise = makeNoise (30000, 1);
    auto data = encodeFlac (noise);
    // The three bits above the lowest hold the number of channels less one, so this turns 0 into
    // 1. The frames themselves still hold one channel.
    data[20] |= 2; // two channels

    const std::unique_ptr<juce::AudioFormatReader> reader (
        jAudioFormatManager::getInstance().createReaderFor (std::make_unique<juce::MemoryInputStream> (data, false)));
    ASSERT_TRUE (reader != nullptr && reader->numChannels == 2);
    // The second start lies before the first, so the reader has to go back as well. In both places
    // the missing channel has to be a copy of the first, neither silence nor whatever the buffer
    // held.
    for (const int start : { 20000, 100 })
    {
        float first[10]{}, second[10]{};
        float* const both[] = { first, second };
        ASSERT_TRUE (readPlayable (*reader, both, 2, start, 10));
        for (int i = 0; i < 10; ++i)
        {
            EXPECT_NEAR (first[i], noise[static_cast<std::size_t> (start + i)], 1e-4);
            EXPECT_EQ (second[i], first[i]);
        }
    }
}

TEST_F (AudioFile, NotesAndMarkersAreNotEvenRead)
{
    // Each of these keeps JUCE busy for seconds or more: thousands of markers that aren't there, and thousands of notes
    // each of which claims the rest of the file.
    struct Counter : juce::MemoryInputStream
    {
        Counter (const juce::MemoryOutputStream& file, juce::int64& count)
            : MemoryInputStream (file.getData(), file.getDataSize(), true), bytesAsked (count)
        {
        }
        int read (void* destination, int size) override
        {
            bytesAsked += size;
            return MemoryInputStream::read (destination, size);
        }
        juce::int64& bytesAsked;
    };
    juce::int64 bytesAsked; // the readers go on counting
    const auto open = [&bytesAsked] (const juce::MemoryOutputStream& file)
    {
        bytesAsked = 0;
        std::unique_ptr<juce::AudioFormatReader> reader (
            jAudioFormatManager::getInstance().createReaderFor (std::make_unique<Counter> (file, bytesAsked)));
        // The limit grows with the file: readers may go over it several times, but not once for
        // each marker or note.
        EXPECT_LT (bytesAsked, 50 * (juce::int64) file.getDataSize());
        return reader;
    };
    const auto readLastSample = [&open] (const juce::MemoryOutputStream& file)
    {
        const auto reader = open (file);
        float sample = 0;
        float* const channel = &sample;
        // The length of 100 shows that the sound was found behind all the clutter, and reading
        // sample 99 that it is there to its end.
        EXPECT_TRUE (reader != nullptr && reader->lengthInSamples == 100 && readPlayable (*reader, &channel, 1, 99, 1));
        return sample;
    };

    juce::MemoryOutputStream aiff, wav, wrapper;
    aiff << "FORM";
    aiff.writeIntBigEndian (100000);
    aiff << "AIFFCOMM";
    aiff.writeIntBigEndian (18);
    aiff.writeShortBigEndian (1);
    aiff.writeIntBigEndian (100);
    aiff.writeShortBigEndian (16);
    aiff.write ("\x40\x0e\xac\x44\0\0\0\0\0\0", 10);
    for (int i = 0; i < 100; ++i)
    {
        aiff << "MARK";
        aiff.writeIntBigEndian (2);
        // As an unsigned number this is 65535 markers, in a chunk that has no room for a single
        // one. A hundred such chunks claim more than six million.
        aiff.writeShortBigEndian (-1);
    }
    aiff << "SSND";
    // 8 bytes of offset and block size and 200 of sound, which are 100 samples. Two bytes of 0x40
    // make 16448, and 16448 / 32768 is about 0.5.
    aiff.writeIntBigEndian (208);
    aiff.writeRepeatedByte (0, 8);
    aiff.writeRepeatedByte (0x40, 200);
    EXPECT_NEAR (readLastSample (aiff), 0.5, 0.01);

    constexpr int telephone = 7; // a coding that nobody here reads
    writeWavHead (wrapper, 1, telephone, 8);
    wrapper << "data";
    wrapper.writeInt ((int) aiff.getDataSize());
    wrapper << aiff.getMemoryBlock();
    // The sound of this WAV file is the whole AIFF file from above. As its coding is unknown, it
    // has to be refused, even though something readable is inside.
    EXPECT_EQ (open (wrapper), nullptr);

    writeWavHead (wav, 1);
    wav << "LIST";
    // Counts "adtl" with 4 bytes and 2000 notes with 8 each. Every note has the size 0, which
    // doesn't even leave room for the number that it should begin with.
    wav.writeInt (4 + 8 * 2000);
    wav << "adtl";
    for (int i = 0; i < 2000; ++i)
    {
        wav << "labl";
        wav.writeInt (0);
    }
    wav << "data";
    wav.writeInt (200);
    wav.writeRepeatedByte (0x40, 200);
    EXPECT_NEAR (readLastSample (wav), 0.5, 0.01);
}

TEST_F (AudioFile, WhatCantBeDecodedIsNoMp3)
{
    // The same sound as a WAV file may hold it, and as it can't: as ADPCM, and in a size that no reader knows.
    juce::MemoryBlock sound;
    ASSERT_TRUE (getSourceFolder().getChildFile ("tests/audio/files/joint.mp3").loadFileAsData (sound));
    // Hides load() of the fixture. It also checks the notices: none for a file that loads, and
    // exactly one for a file that is refused.
    const auto load = [&] (int coding, int bits)
    {
        juce::MemoryOutputStream wav;
        writeWavHead (wav, 1, coding, bits);
        wav << "data";
        wav.writeInt ((int) sound.getSize());
        wav << sound;
        notices.clear();
        const auto path = write ("sound.wav", wav);
        const int length = loadAudioFileToBuffers (path, left, right, 44100);
        hearNotices();
        EXPECT_EQ (notices.joinIntoString (""), length > 0 ? "" : "Notification message|Unknown file format " + path);
        return length;
    };
    // Only this coding declares the frames to be MP3. For the others a decoder would still find
    // the same frames if it searched for them, and play a file whose header says something else.
    EXPECT_EQ (load (0x55, 0), 11025);
    EXPECT_EQ (load (2, 4), 0);
    EXPECT_EQ (load (1, 20), 0);
    EXPECT_EQ (load (3, 16), 0);

    // A soft guitar without any head has many samples that look like frames.
    juce::MemoryOutputStream raw;
    // Small negative samples have 0xff as their upper byte. If the next sample's lower byte is
    // 0xe0 or more, the two look like the beginning of an MP3 frame.
    for (int i = 0; i < 100000; ++i)
        raw.writeShort ((short) (2000 * std::exp (-i * 3e-5) * std::sin (i * 0.014) * std::sin (i * 0.0007)));
    EXPECT_EQ (loadAudioFileToBuffers (write ("raw.caf", raw), left, right, 44100), 0);
}

TEST_F (AudioFile, KeepsTheToneWhenTheRateChanges)
{
    std::vector<float> tone;

    for (int i = 0; i < 48000; ++i)
        tone.push_back (static_cast<float> (std::sin (2 * std::numbers::pi * 1000 * i / 48000)));

    // One second stays one second: 48000 samples become 44100. The filter is off, so that only the
    // interpolation is measured.
    ASSERT_EQ (loadAudioFileToBuffers (write ("tone.wav", { tone }, 48000), left, right, 44100, { .antiAlias = false }),
               44100);

    // Compares each sample with the ideal tone, so a shift in time would fail as well as a wrong
    // pitch. The first and last samples are left out, where the interpolation lacks neighbours.
    for (int i = 10; i < 44000; ++i)
        ASSERT_NEAR (left[i], std::sin (2 * std::numbers::pi * 1000 * i / 44100), 2e-4) << i;
}

TEST_F (AudioFile, ReadsOpusInStepsOfAnySizeLikeInOne)
{
    auto& formats = jAudioFormatManager::getInstance();
    EXPECT_EQ (&formats, &jAudioFormatManager::getInstance());
    EXPECT_EQ (formats.getKnownFormat (0)->getFormatName(), "Ogg-Opus file");
    EXPECT_EQ (formats.getDefaultFormat()->getFormatName(), "WAV file");

    const std::unique_ptr<juce::AudioFormatReader> reader (formats.createReaderFor (getOpusFile()));
    ASSERT_NE (reader, nullptr);
    EXPECT_EQ (reader->numChannels, 2u);
    EXPECT_EQ (reader->lengthInSamples, 10000);
    EXPECT_EQ (reader->sampleRate, 48000);

    // The recording is a tone of 440 Hz on the left and 660 Hz on the right.
    juce::AudioBuffer<float> whole (2, 10000), inSteps (2, 10100);
    ASSERT_TRUE (reader->read (&whole, 0, 10000, 0, true, true));

    // Leaves out both ends. The wide tolerance allows for the losses of the codec, but not for
    // swapped channels.
    for (int i = 2000; i < 9000; ++i)
    {
        ASSERT_NEAR (whole.getSample (0, i), 0.5 * std::sin (2 * std::numbers::pi * 440 * i / 48000), 0.1) << i;
        ASSERT_NEAR (whole.getSample (1, i), 0.5 * std::sin (2 * std::numbers::pi * 660 * i / 48000), 0.1) << i;
    }

    // The last step begins at 9324 and takes 776 samples, so it runs over the end at 10000. An
    // AudioBuffer isn't cleared when it is made: the 100 zeros expected below have to come from
    // the reader.
    for (int start = 0; start < 10100; start += 777)
        reader->read (&inSteps, start, std::min (777, 10100 - start), start, true, true);

    for (int channel = 0; channel < 2; ++channel)
        for (int i = 0; i < 10100; ++i)
            ASSERT_EQ (inSteps.getSample (channel, i), i < 10000 ? whole.getSample (channel, i) : 0.0f) << i;
}

TEST_F (AudioFile, AnOpusFileMayBeginOnlySoManyStreams)
{
    // The library compares each with all others: hundreds of thousands fit into a few megabytes, and take minutes.
    juce::MemoryBlock recording;
    ASSERT_TRUE (getOpusFile().loadFileAsData (recording));
    const auto opens = [&] (int others)
    {
        // In Ogg the first pages of all streams come before any other page, so the additional
        // streams go between the first page of the recording and the rest.
        constexpr int headSize = 47; // of the recording's own beginning
        juce::MemoryOutputStream file;
        file.write (recording.getData(), headSize);
        for (int i = 0; i < others; ++i)
        {
            ogg_stream_state stream;
            ogg_stream_init (&stream, i);
            unsigned char word[] = "video";
            ogg_packet packet{ word, sizeof (word), 1, 0, 0, 0 };
            ogg_stream_packetin (&stream, &packet);
            ogg_page page;
            // Forces out a page although the packet doesn't fill one. The page points into the
            // memory of the stream, so it is written before the stream is cleared.
            ogg_stream_flush (&stream, &page);
            file.write (page.header, static_cast<size_t> (page.header_len));
            file.write (page.body, static_cast<size_t> (page.body_len));
            ogg_stream_clear (&stream);
        }
        file.write (&recording[headSize], recording.getSize() - headSize);
        return load ("film.opus", file.getMemoryBlock()) > 0;
    };
    // A few other streams, as in a film, are fine; the limit lies somewhere between 2 and 200.
    EXPECT_TRUE (opens (2));
    EXPECT_FALSE (opens (200));
}

TEST_F (AudioFile, ReadsVorbisForwardsAndBackwards)
{
    constexpr int length = 30000;
    const auto file = folder.getChildFile ("tone.ogg");
    juce::AudioBuffer<float> tone (2, length), decoded (2, length);
    for (int i = 0; i < length; ++i)
        for (const int channel : { 0, 1 })
            tone.setSample (channel, i, 0.5f * static_cast<float> (std::sin ((1 + channel) * 0.05 * i)));
    std::unique_ptr<juce::AudioFormatWriter> writer (
        juce::OggVorbisAudioFormat().createWriterFor (file.createOutputStream().release(), 44100, 2, 16, {}, 8));
    ASSERT_TRUE (writer->writeFromAudioSampleBuffer (tone, 0, length));
    writer = nullptr;

    const std::unique_ptr<juce::AudioFormatReader> reader (jAudioFormatManager::getInstance().createReaderFor (file));
    ASSERT_EQ (reader->lengthInSamples, length);
    // Reads 20000 to 29999, then 0 to 5000, then 5001 to 19999. That is a jump forwards, one
    // backwards and a seamless continuation, and together they fill the buffer without a gap.
    for (const int start : { 20000, 0, 5001 })
        reader->read (&decoded, start, start == 0 ? 5001 : start == 5001 ? 14999 : 10000, start, true, true);
    for (int i = 0; i < length; ++i)
        for (const int channel : { 0, 1 })
            ASSERT_NEAR (decoded.getSample (channel, i), tone.getSample (channel, i), 0.03) << i;
}

TEST_F (AudioFile, VorbisGetsNoTablesBeyondTheUsual)
{
    // A few bytes tell the decoder to make a table of 2 to the power of `size` entries with 15 values each.
    const auto opens = [] (int size)
    {
        juce::MemoryOutputStream file;
        ogg_stream_state stream;
        ogg_stream_init (&stream, 1);
        int number = 0;

        /** Numbers, and how many bits each of them takes. */
        const auto addPacket = [&] (const std::vector<long>& fields)
        {
            oggpack_buffer bits;
            oggpack_writeinit (&bits);
            for (size_t i = 0; i < fields.size(); i += 2)
                oggpack_write (&bits, static_cast<unsigned long> (fields[i]), static_cast<int> (fields[i + 1]));
            ogg_packet packet{};
            packet.packet = oggpack_get_buffer (&bits);
            packet.bytes = oggpack_bytes (&bits);
            // The first packet begins the stream and the fifth ends it, with 100 as the position
            // that gives the length. The number is raised only in the last of these lines, so all
            // of them see the same one.
            packet.b_o_s = number == 0;
            packet.e_o_s = number == 4;
            packet.granulepos = number == 4 ? 100 : 0;
            packet.packetno = number++;
            ogg_stream_packetin (&stream, &packet);
            // Empties the stream after each packet, so that none shares a page with another.
            // Vorbis needs this for the first header, which must be alone on its page.
            for (ogg_page page; ogg_stream_flush (&stream, &page) != 0;)
            {
                file.write (page.header, static_cast<size_t> (page.header_len));
                file.write (page.body, static_cast<size_t> (page.body_len));
            }
            oggpack_writeclear (&bits);
        };
        // All words of the table are `size` bits long, and 2 to the power of `size` of them use up
        // every combination. Writing that number itself takes size + 1 bits.
        const long name1 = 0x62726f76, name2 = 0x7369, entries = 1L << size;
        addPacket ({ 1, 8, name1, 32, name2, 16, 0, 32, 1, 8, 44100, 32, 0, 32, 0, 32, 0, 32, 0xb8, 8, 1, 8 });
        addPacket ({ 3, 8, name1, 32, name2, 16, 0, 32, 0, 32, 1, 8 });
        // With 15 values for each entry, the file holds as many numbers as the largest n whose
        // 15th power isn't above the entries: 1 for 2^10, 2 for 2^19. So a few bits unfold to 1024
        // * 15 = 15360 values, or to 7864320.
        addPacket ({ 5, 8, name1, 32, name2, 16, 0, 8,
                     // The table: lengths of its words, then the values, of which there are one or two
                     0x564342, 24, 15, 16, entries, 24, 1, 1, size - 1, 5, entries, size + 1, 1, 4, 0, 32, 0x60000001,
                     32, 0, 4, 0, 1, 1, size < 15 ? 1 : 2,
                     // One each of what a decoder needs besides, nearly all of it 0
                     0, 28, 1, 16, 0, 7, 4, 4, 0, 32, 0, 32, 0, 32, 0, 32, 0, 32, 0, 32, 0, 17, 1, 1 });
        addPacket ({ 0, 32 });
        addPacket ({ 0, 32 });
        ogg_stream_clear (&stream);
        // The memory block is a temporary, so the stream has to copy it.
        const std::unique_ptr<juce::AudioFormatReader> reader (jAudioFormatManager::getInstance().createReaderFor (
            std::make_unique<juce::MemoryInputStream> (file.getMemoryBlock(), true)));
        return reader != nullptr;
    };
    EXPECT_TRUE (opens (10));
    EXPECT_FALSE (opens (19));
}

TEST_F (AudioFile, DamagedFramesOfAnMp3HarmOnlyThemselves)
{
    const auto read = [&] (const juce::File& file)
    {
        const std::unique_ptr<juce::AudioFormatReader> reader (
            jAudioFormatManager::getInstance().createReaderFor (file));
        juce::AudioBuffer<float> sound (2, 11025);
        EXPECT_EQ (reader->lengthInSamples, 11025);
        // 6025 samples from 5000 on and then the first 5000 make up all 11025. Both reads have to
        // succeed for the damaged file, too.
        for (const int start : { 5000, 0 }) // also backwards
            EXPECT_TRUE (reader->read (&sound, start, start == 0 ? 5000 : 6025, start, true, true));
        return sound;
    };
    // A tone of 440 Hz on the left and, half as loud, of 1760 Hz on the right.
    const auto recording = getSourceFolder().getChildFile ("tests/audio/files/joint.mp3");
    const auto whole = read (recording);
    for (int i = 2000; i < 10000; ++i)
    {
        ASSERT_NEAR (whole.getSample (0, i), 0.366 * std::sin (2 * std::numbers::pi * 440 * i / 44100), 0.02) << i;
        ASSERT_NEAR (whole.getSample (1, i), 0.183 * std::sin (2 * std::numbers::pi * 1760 * i / 44100), 0.02) << i;
    }

    // The fifth frame says that it codes the right channel by its loudness alone, and has one wrong byte: some decoders
    // write beyond their tables then.
    juce::MemoryBlock data;
    ASSERT_TRUE (recording.loadFileAsData (data));
    // These places fit this very recording: with another file under the same name they would have
    // to be found anew.
    data[1256] = 0x54;
    data[1281] = 0x6b;
    const auto damaged = folder.getChildFile ("damaged.mp3");
    damaged.replaceWithData (data.getData(), data.getSize());
    const auto rest = read (damaged);
    // Compares the left channel outside of 2001 to 6999. That range is wider than the damaged
    // frame with its 1152 samples, because neighbouring frames of an MP3 overlap and may share
    // data.
    for (int i = 0; i < 11025; ++i)
        ASSERT_TRUE ((i > 2000 && i < 7000) || std::abs (rest.getSample (0, i) - whole.getSample (0, i)) < 1e-3) << i;
}

TEST (SimpleResample, KeepsLengthAndFirstValue)
{
    const auto noise = makeNoise (100, 1);
    const auto down = jsimpleresample<float> (48000, 44100).resample (noise.data(), 100);
    // 100 * 44100 / 48000 is 91.875, which is rounded down.
    ASSERT_EQ (down.size(), 91u);
    EXPECT_EQ (down[0], noise[0]);
    // With equal rates the values come back unchanged, not just nearly so.
    EXPECT_EQ (jsimpleresample<float> (48000, 48000).resample (noise.data(), 100), noise);

    // Two interleaved channels, each a straight line.
    std::vector<double> lines;

    for (int i = 0; i < 50; ++i)
        lines.insert (lines.end(), { i * 1.0, i * -2.0 });

    const auto up = jsimpleresample<double> (1, 2).resample (lines.data(), 50, 2);
    // 50 pairs become 100 pairs, which are 200 values. Pair 41 lies halfway between the pairs 20
    // and 21 of the source: 20.5 on the one line and -41 on the other. Mixed-up channels would
    // give neither.
    ASSERT_EQ (up.size(), 200u);
    EXPECT_NEAR (up[2 * 41], 20.5, 1e-6);
    EXPECT_NEAR (up[2 * 41 + 1], -41.0, 1e-6);
}

TEST (SimpleResample, FiltersOnlyWhereTheRateNeedsIt)
{
    alignedbuffer<float> buffer (2000);
    const auto peakAfter = [&] (float source, float target, bool before)
    {
        // The filter works in place, so each call needs a fresh signal.
        for (int i = 0; i < 2000; ++i)
            buffer[i] = i % 2 == 0 ? 1.0f : -1.0f; // half the rate, the first that has to go

        jsimpleresample<float> (source, target).antiAliasFilter (buffer, before, 20000);
        return buffer.findPeak (1500);
    };

    // Equal rates and a rise by less than half leave the signal alone, and the exact 1.0f shows
    // that no filter has touched it. Doubling the rate or dividing it by three has to remove
    // nearly all of it.
    EXPECT_EQ (peakAfter (44100, 44100, true), 1.0f);
    EXPECT_EQ (peakAfter (22050, 32000, false), 1.0f);
    EXPECT_LT (peakAfter (22050, 44100, false), 0.01f);
    EXPECT_LT (peakAfter (96000, 32000, true), 0.01f);
}
