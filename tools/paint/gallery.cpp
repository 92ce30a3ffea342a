/*
 * Encodes painted canvases and writes them below one folder, noting each name that was written.
 * Pictures go through image and asPng, photos are encoded as JPEG, and strips stack their frames
 * before they are encoded; all of them end in write, which ends the program if a file fails. Size
 * 1 keeps the plain name, and size 2 is the same picture with twice the pixels under the sharp
 * name.
 */
#include "paint/gallery.h"

#include <iostream>

namespace
{
juce::String sharpName (const juce::String& name) { return "GUIx2 " + name; }

/** Nobody sees the last bit of a grain or a gradient, but it takes a fifth of the file. */
void dropLastBits (juce::Image image)
{
    // A juce::Image is a handle to shared pixels, so this changes the caller's picture although it
    // came by value.
    juce::Image::BitmapData data (image, juce::Image::BitmapData::readWrite);
    for (int y = 0; y < image.getHeight(); ++y)
        for (int x = 0; x < image.getWidth(); ++x)
        {
            auto* const pixel = data.getPixelPointer (x, y);
            // Clears the lowest bit of three bytes, 201 becoming 200, and leaves the alpha of an
            // ARGB pixel as it is. Colours stored multiplied by alpha can only get smaller, so
            // they stay within it.
            for (int part = 0; part < 3; ++part)
                pixel[part] &= 0xfe;
        }
}

juce::MemoryBlock asPng (const juce::Image& image)
{
    dropLastBits (image);
    juce::MemoryOutputStream stream;
    juce::PNGImageFormat().writeImageToStream (image, stream);
    return stream.getMemoryBlock();
}

/** A shadow that is nearly as dense as a thing would catch the mouse. */
void thinShadows (juce::Image& image)
{
    // Black at alpha 200 comes down to 150. From 250 on it counts as part of a thing and stays, as
    // does anything with visible colour.
    constexpr int densest = 150, firstOfThings = 250;
    juce::Image::BitmapData data (image, juce::Image::BitmapData::readWrite);
    for (int y = 0; y < image.getHeight(); ++y)
        for (int x = 0; x < image.getWidth(); ++x)
            if (const auto c = data.getPixelColour (x, y);
                c.getAlpha() > densest && c.getAlpha() < firstOfThings && c.getBrightness() < 0.02f)
                data.setPixelColour (x, y, c.withAlpha ((juce::uint8) densest));
}
} // namespace

void Gallery::write (const juce::String& name, const void* data, size_t size)
{
    const auto file = folder.getChildFile (name);
    file.getParentDirectory().createDirectory();
    if (!file.replaceWithData (data, size))
    {
        std::cerr << file.getFullPathName() << " can't be written\n";
        std::exit (1);
    }
    // Reached only after the file was written, so the list holds no name that failed.
    written.add (name);
}

void Gallery::image (const juce::String& name, const juce::Image& picture, int size)
{
    // The size only picks the name; the picture must already have been drawn at it.
    const auto png = asPng (picture);
    write (size == 1 ? name : sharpName (name), png.getData(), png.getSize());
}

void Gallery::picture (const juce::String& name, const Canvas& canvas, bool sharp)
{
    image (name, canvas.image (1), 1);
    if (sharp)
        image (name, canvas.image (2), 2);
}

void Gallery::thumbnail (const juce::String& name, const Canvas& canvas)
{
    image (name, canvas.image (0.5f), 1);
    image (name, canvas.image (1), 2);
}

void Gallery::part (const juce::String& name, const Canvas& canvas, Area area)
{
    // The area is in units, so it is multiplied by the size before it cuts the pixels.
    for (const int size : { 1, 2 })
        image (name, canvas.image (size).getClippedImage ((area * (float) size).toNearestInt()), size);
}

void Gallery::photo (const juce::String& name, const Canvas& canvas, juce::Colour ground, bool sharp)
{
    for (int size = 1; size <= (sharp ? 2 : 1); ++size)
    {
        const auto painted = canvas.image (size);
        // JPEG has no transparency, so the picture is laid on a ground. The new image is not
        // cleared, but fillAll covers every pixel.
        juce::Image opaque (juce::Image::RGB, painted.getWidth(), painted.getHeight(), false,
                            juce::SoftwareImageType());
        juce::Graphics g (opaque);
        g.fillAll (ground);
        g.drawImageAt (painted, 0, 0);

        juce::MemoryOutputStream stream;
        juce::JPEGImageFormat format;
        format.setQuality (0.92f);
        format.writeImageToStream (opaque, stream);
        write (size == 1 ? name : sharpName (name), stream.getData(), stream.getDataSize());
    }
}

void Gallery::strip (const juce::String& name, int width, int height, int frames,
                     const std::function<void (Canvas&, float)>& paint)
{
    juce::Image plain (juce::Image::ARGB, width, height * frames, true, juce::SoftwareImageType());
    juce::Image sharp (juce::Image::ARGB, 2 * width, 2 * height * frames, true, juce::SoftwareImageType());
    for (int i = 0; i < frames; ++i)
    {
        Canvas canvas ((float) width, (float) height);
        // Frames run from 0 to 1 with both ends included: four get 0, 1/3, 2/3 and 1. A single
        // frame gets 0, which avoids dividing by zero.
        paint (canvas, frames > 1 ? (float) i / (float) (frames - 1) : 0.0f);
        juce::Graphics (plain).drawImageAt (canvas.image (1), 0, i * height);
        juce::Graphics (sharp).drawImageAt (canvas.image (2), 0, i * 2 * height);
    }
    for (auto* picture : { &plain, &sharp })
    {
        // Must come before the encoding, which would otherwise keep the dense shadows.
        thinShadows (*picture);
        const auto size = picture == &plain ? 1 : 2;
        const auto png = asPng (*picture);
        juce::MemoryOutputStream file;
        const auto frameHeight = height * size > 255 ? 0 : height * size; // then the picture tells
        // Three bytes stand before the PNG: width, height of a frame, and number of frames. A
        // switch of 44 by 44 gives 44, 44, 3 and, when sharp, 88, 88, 3. Too great a height
        // becomes 0, but a width has no such way out: it may be 127 at most for its double to fit.
        // The jassert below checks that in debug builds only.
        for (const auto number : { width * size, frameHeight, frames })
        {
            jassert (number <= 255);
            file.writeByte ((char) number);
        }
        file.write (png.getData(), png.getSize());
        write (size == 1 ? name : sharpName (name), file.getData(), file.getDataSize());
    }
}

void Gallery::button (const juce::String& name, int width, int height,
                      const std::function<void (Canvas&, bool isOn)>& paint)
{
    // The three frames come at 0, 0.5 and 1: off, off but brightened, and on. The comparisons
    // leave a margin, so they do not hang on exact fractions.
    strip (name + "_E.b.filmstrip", width, height, 3,
           [&] (Canvas& canvas, float place)
           {
               paint (canvas, place > 0.9f);
               if (place > 0.4f && place < 0.6f)
                   canvas.brighten (1.25f);
           });
}

void Gallery::text (const juce::String& name, const juce::String& content)
{
    // The size leaves out the closing zero, so the file holds just the text.
    write (name, content.toRawUTF8(), content.getNumBytesAsUTF8());
}

void Gallery::data (const juce::String& name, const juce::MemoryBlock& content)
{
    write (name, content.getData(), content.getSize());
}
