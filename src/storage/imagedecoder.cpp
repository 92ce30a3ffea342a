/*
 * Turns the bytes of a PNG or JPEG into an ARGB image, or tells its size alone, by calling libpng
 * and libjpeg directly. decodeImage() picks the decoder by the first bytes of the data, not by a
 * file's name, and whatever is neither gives an empty image. Both decoders read the header first
 * and check the size before they ask for the memory of the pixels. A PNG passes through
 * removeTexts() before libpng sees it. A JPEG goes through JpegReader, whose methods have to be
 * called in the order readHeader(), start(), readRow().
 */
#include "storage/imagedecoder.h"

#include "common/readfile.h"
#include "storage/images.h"
#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>
#include <png.h>

namespace
{
/** Many times what any skin, screenshot or background has. What is scaled up may be larger: isReasonableImageSize(). */
bool isUsualSize (juce::uint64 width, juce::uint64 height) { return width * height <= 1 << 24; }

/** A PNG without the texts in it: nobody reads them, and each may unfold to megabytes. */
juce::MemoryBlock removeTexts (const juce::MemoryBlock& png)
{
    constexpr size_t signature = 8, frame = 12; // of each part: its size, its name and a checksum
    juce::MemoryBlock rest (png.getData(), signature);
    juce::MemoryInputStream input (png, false);
    for (size_t start = signature, size = 0; start < png.getSize(); start += size)
    {
        input.setPosition ((juce::int64) start);
        // A part with 100 bytes of content takes 12 + 100 = 112 bytes of the file. The size is cut
        // to what is left, so a length that points beyond the end doesn't make append() read past
        // it.
        size = std::min (frame + (juce::uint32) input.readIntBigEndian(), png.getSize() - start);
        // The three names have only their last two letters in common, 'X' (0x58) and 't' (0x74),
        // so one comparison finds them all.
        if ((input.readIntBigEndian() & 0xffff) != 0x5874) // "tEXt", "zTXt" and "iTXt"
            rest.append (&png[start], size);
    }
    return rest;
}

juce::Image decodePng (const juce::MemoryBlock& file)
{
    const auto data = removeTexts (file);
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (png_image_begin_read_from_memory (&png, data.getData(), data.getSize()) == 0)
        return {};

    juce::Image image;
    // Only the header has been read by now. Checking here keeps a small file that claims a huge
    // size from taking the memory; the largest square that passes is 4096 x 4096.
    if (isUsualSize (png.width, png.height))
    {
        png.format = PNG_FORMAT_BGRA;
        png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;
        image = createBlankImage ((int) png.width, (int) png.height);
        const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::readWrite);
        if (png_image_finish_read (&png, nullptr, pixels.data, pixels.lineStride, nullptr) == 0)
            image = {};

        // libpng delivers colours that aren't multiplied by alpha, while JUCE keeps ARGB pixels
        // premultiplied. After a failed read the image is empty, and the loop must not run.
        for (int y = 0; image.isValid() && y < pixels.height; ++y)
            for (int x = 0; x < pixels.width; ++x)
                reinterpret_cast<juce::PixelARGB*> (pixels.getPixelPointer (x, y))->premultiply();
    }
    png_image_free (&png);
    return image;
}

/** The library reports errors by a jump, so its calls stay apart from everything that has a destructor. */
class JpegReader
{
public:
    JpegReader()
    {
        info.err = jpeg_std_error (&errors);
        errors.error_exit = [] (j_common_ptr common)
        { std::longjmp (static_cast<JpegReader*> (common->client_data)->onError, 1); };
        errors.output_message = [] (j_common_ptr) {};
        progress.progress_monitor = [] (j_common_ptr common)
        {
            constexpr int mostScans = 100; // a small file can have thousands, which take minutes
            if (reinterpret_cast<j_decompress_ptr> (common)->input_scan_number > mostScans)
                common->err->error_exit (common);
        };
        // jpeg_create_decompress() clears the struct except for err and client_data, so these two
        // are set before it and progress after it. All three point into this object, which
        // therefore must not be copied or moved.
        info.client_data = this;
        jpeg_create_decompress (&info);
        info.progress = &progress;
    }
    ~JpegReader() { jpeg_destroy_decompress (&info); }

    bool readHeader (const juce::MemoryBlock& data)
    {
        // A jump is valid only while the function that called setjmp() still runs, so each reading
        // method sets a target of its own.
        if (setjmp (onError) != 0)
            return false;
        jpeg_mem_src (&info, static_cast<const unsigned char*> (data.getData()), (unsigned long) data.getSize());
        return jpeg_read_header (&info, TRUE) == JPEG_HEADER_OK;
    }

    bool start()
    {
        if (setjmp (onError) != 0)
            return false;
        // Makes every pixel three bytes, also in a grey picture, as the row buffer in decodeJpeg()
        // expects. A colour space that the library can't turn into RGB ends as an error, and so as
        // false.
        info.out_color_space = JCS_RGB;
        return jpeg_start_decompress (&info) != FALSE;
    }

    bool readRow (juce::uint8* rgb)
    {
        if (setjmp (onError) != 0)
            return false;
        return jpeg_read_scanlines (&info, &rgb, 1) == 1;
    }

    jpeg_decompress_struct info{};

private:
    jpeg_error_mgr errors{};
    jpeg_progress_mgr progress{};
    std::jmp_buf onError{};
};

juce::Image decodeJpeg (const juce::MemoryBlock& data)
{
    JpegReader reader;
    if (!reader.readHeader (data) || !isUsualSize (reader.info.image_width, reader.info.image_height) ||
        !reader.start())
        return {};

    const auto width = (int) reader.info.output_width, height = (int) reader.info.output_height;
    auto image = createBlankImage (width, height);
    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::writeOnly);
    juce::HeapBlock<juce::uint8> row ((size_t) width * 3);
    // A row that fails ends the loop. The image was created clear, so the rows from there on stay
    // transparent.
    for (int y = 0; y < height && reader.readRow (row); ++y)
        for (int x = 0; x < width; ++x)
            reinterpret_cast<juce::PixelARGB*> (pixels.getPixelPointer (x, y))
                ->setARGB (255, row[3 * x], row[3 * x + 1], row[3 * x + 2]);
    return image;
}

bool startsWith (const juce::MemoryBlock& data, std::initializer_list<juce::uint8> signature)
{
    // Longer than the signatures compared here, so std::equal() can't run past the end, and
    // removeTexts() can count on its first 8 bytes.
    constexpr size_t smallestPicture = 16;
    return data.getSize() >= smallestPicture &&
           std::equal (signature.begin(), signature.end(), static_cast<const juce::uint8*> (data.getData()));
}

bool isPng (const juce::MemoryBlock& data) { return startsWith (data, { 0x89, 'P', 'N', 'G' }); }
bool isJpeg (const juce::MemoryBlock& data) { return startsWith (data, { 0xff, 0xd8, 0xff }); }
} // namespace

juce::Image decodeImage (const juce::MemoryBlock& data)
{
    return isPng (data) ? decodePng (data) : isJpeg (data) ? decodeJpeg (data) : juce::Image();
}

juce::Image decodeImage (const juce::File& file)
{
    juce::MemoryBlock data;
    return loadFile (file, data) ? decodeImage (data) : juce::Image();
}

// Decodes no pixels, and so also tells the size of a picture that decodeImage() refuses as too
// large.
juce::Rectangle<int> readImageArea (const juce::MemoryBlock& data)
{
    if (JpegReader jpeg; isJpeg (data) && jpeg.readHeader (data))
        return { (int) jpeg.info.image_width, (int) jpeg.info.image_height };

    if (!isPng (data))
        return {};
    const auto rest = removeTexts (data);
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (png_image_begin_read_from_memory (&png, rest.getData(), rest.getSize()) == 0)
        return {};
    const juce::Rectangle<int> area ((int) png.width, (int) png.height);
    png_image_free (&png);
    return area;
}
