/*
 * Loads pictures of many kinds through a folder archive and checks their size and single pixels.
 * The fixture writes real PNG, JPEG, SVG and strip files, and its archive picks a variant, decodes
 * it and scales it. The tests at the end call the image functions and the decoder directly,
 * without an archive. Several inputs are tiny but would unfold to gigabytes or run for minutes, so
 * there a quick refusal or a quick end is the result that counts.
 */
#include "storage/images.h"

#include "storage/foreignsvg.h"
#include "storage/imagedecoder.h"
#include "storage/simplearchivedirectory.h"
#include "storagefixture.h"

namespace
{
juce::MemoryBlock encode (const juce::Image& image, juce::ImageFileFormat&& format)
{
    juce::MemoryOutputStream stream;
    format.writeImageToStream (image, stream);
    return stream.getMemoryBlock();
}

class ArchiveImagesTest : public StorageTest
{
protected:
    // The extension decides the format, with PNG for everything but .jpg. The picture is blank,
    // since these tests look at nothing but its size.
    void writeImage (const juce::String& name, int width, int height) const
    {
        const auto image = createBlankImage (width, height);
        const auto data =
            name.endsWith (".jpg") ? encode (image, juce::JPEGImageFormat()) : encode (image, juce::PNGImageFormat());
        folder.getChildFile (name).replaceWithData (data.getData(), data.getSize());
    }

    /** The size of a picture as the archive loads it at a scale, as "width x height". */
    juce::String load (const juce::String& name, double scale, bool nativeSize = false)
    {
        // The scale stays set on the archive after this call, so a later direct loadImage uses it
        // too.
        archive.setScale (scale);
        return archive.loadImage (name, nativeSize)
            .getBounds()
            .withZeroOrigin()
            .toString()
            .fromFirstOccurrenceOf ("0 0 ", false, false);
    }

    // This is initialised before the test's SetUp runs, so folder has to be ready once the base
    // class is constructed.
    jSimpleArchiveDirectory archive{ folder.getFullPathName() };
};
} // namespace

TEST_F (ArchiveImagesTest, PrefersVariantsDrawnForTheScale)
{
    writeImage ("knob.png", 10, 20);
    EXPECT_EQ (load ("knob.png", 1.0), "10 20");
    EXPECT_EQ (load ("knob.png", 3.0), "30 60");
    EXPECT_EQ (load ("knob.png", 0.5), "5 10");

    // The variants are a little larger than exact multiples, 44 instead of 40, so the resulting
    // size tells which file was used.
    writeImage ("GUIx4 knob.png", 44, 88);
    // With no variant for 2, the one for 4 is halved, 44 to 22, in preference to enlarging the
    // plain picture.
    EXPECT_EQ (load ("knob.png", 2.0), "22 44");
    writeImage ("GUIx2 knob.png", 24, 48);
    EXPECT_EQ (load ("knob.png", 2.0), "24 48");
    // A scale of 1.5 shrinks the variant for 2: 24 * 1.5 / 2 = 18.
    EXPECT_EQ (load ("knob.png", 1.5), "18 36");
    EXPECT_EQ (load ("knob.png", 1.0), "10 20");
    // At native size the plain picture comes back, whatever the scale and the variants.
    EXPECT_EQ (load ("knob.png", 2.0, true), "10 20");
}

TEST_F (ArchiveImagesTest, FindsPicturesWithoutTheirExtension)
{
    writeImage ("panel.png", 10, 10);
    EXPECT_EQ (load ("panel", 1.0), "10 10");
    // With both files present, a name without extension finds the jpg before the png.
    writeImage ("panel.jpg", 20, 10);
    EXPECT_EQ (load ("panel", 1.0), "20 10");
    EXPECT_FALSE (archive.loadImage ("nothing").isValid());
    EXPECT_FALSE (archive.loadImage ("").isValid());
}

TEST_F (ArchiveImagesTest, DrawsSvgAtTheScale)
{
    // There is no width or height, so the view box gives the size, 40 by 20, which doubles to 80
    // by 40. It starts at x = 20, so the rectangle at 40 covers the pixels from 40 to 80 across
    // and 0 to 20 down.
    write ("sign.svg", "<svg viewBox='20 0 40 20'>"
                       "<rect x='40' width='20' height='10' fill='#ff0000'/></svg>");
    archive.setScale (2.0);
    const auto image = archive.loadImage ("sign");
    ASSERT_EQ (image.getBounds(), juce::Rectangle<int> (80, 40));
    EXPECT_EQ (image.getPixelAt (50, 15), juce::Colours::red);
    EXPECT_TRUE (image.getPixelAt (50, 25).isTransparent());
    EXPECT_TRUE (image.getPixelAt (30, 15).isTransparent());

    write ("huge.svg", "<svg width='1e9' height='1e9'><rect width='1e9' height='1e9'/></svg>");
    EXPECT_FALSE (archive.loadImage ("huge").isValid());

    // The clip path refers to itself and so does the use element. Both circles must be broken,
    // while the clip still works on the last rectangle.
    write ("loops.svg", "<svg width='10' height='10' xmlns:xlink='x'><clipPath id='c'><g clip-path='url(#c)'>"
                        "<rect width='5' height='5'/></g></clipPath><use id='u' xlink:href='#u'/>"
                        "<rect clip-path='url(#c)' width='9' height='9' fill='#ff0000'/></svg>");
    EXPECT_EQ (archive.loadImage ("loops").getPixelAt (5, 5), juce::Colours::red);
}

TEST_F (ArchiveImagesTest, DrawsWhatOtherProgramsExport)
{
    // The embedded picture is made here and put into the drawing as base64, so that no file is
    // needed beside it.
    juce::Image blue (juce::Image::ARGB, 8, 8, true);
    blue.clear (blue.getBounds(), juce::Colours::blue);
    const auto png = encode (blue, juce::PNGImageFormat());
    write ("export.svg",
           "<svg width='40' height='10' xmlns:xlink='x'><style>.a, .b { fill: #ff0000 } .b{stroke:none}</style>"
           "<rect class='b' width='10' height='10'/>"
           "<rect x='10' width='10' height='10' style='fill:#00ff00; stroke:none'/>"
           "<image x='20' width='10' height='10' xlink:href='data:image/png;base64," +
               juce::Base64::toBase64 (png.getData(), png.getSize()) +
               "'/>"
               "<path d='M30 5 h10' style='stroke:#ffffff;stroke-width:10;stroke-dasharray:5,5'/></svg>");
    const auto image = archive.loadImage ("export");
    EXPECT_EQ (image.getPixelAt (5, 5), juce::Colours::red);
    EXPECT_EQ (image.getPixelAt (15, 5), juce::Colours::lime);
    EXPECT_EQ (image.getPixelAt (25, 5), juce::Colours::blue);
    // The dashes are 5 long with gaps of 5. The line is painted from x = 30 to 35 and clear from
    // 35 to 40.
    EXPECT_EQ (image.getPixelAt (32, 5), juce::Colours::white);
    EXPECT_TRUE (image.getPixelAt (37, 5).isTransparent());
}

// A drawing passes if the parser returns something for it. Costly dashes and broken paths are
// accepted as long as they end soon, but drawings that multiply their own content are refused.
TEST_F (ArchiveImagesTest, SvgOfAStrangerEndsSoon)
{
    const auto repeat = [] (const char* text, int times) { return juce::String::repeatedString (text, times); };
    const auto draw = [] (const juce::String& content)
    { return parseForeignSvg ("<svg width='400' height='400' xmlns:xlink='x'>" + content + "</svg>") != nullptr; };

    // The outline is 1200 long and a dash with its gap 0.00002, which would make 60 million
    // dashes.
    EXPECT_TRUE (draw ("<rect width='300' height='300' stroke='red' stroke-dasharray='0.00001,0.00001'/>"));
    EXPECT_TRUE (draw ("<style>.a{stroke-dasharray:0.1;stroke:red}</style><g class='a'>" +
                       repeat (("<path d='M0 0" + repeat (" h100 h-100", 2000) + "'/>").toRawUTF8(), 100) + "</g>"));
    // Each path ends in a command that lacks its number, partly followed by blanks or control
    // characters. The parser has to stop at the end of the text instead of waiting for a number.
    for (const auto* end : { "h", "V", "h ,", "v h\n", "h 5&#12;", "v&#11;" })
        EXPECT_TRUE (draw (juce::String ("<path d='M0 0 L9 9 ") + end + "'/>")) << end;

    // Copies of copies that no memory would hold.
    EXPECT_FALSE (
        draw ("<path id='p' d='M0 0" + repeat (" l1 1", 20000) + "'/>" + repeat ("<use xlink:href='#p'/>", 5000)));
    // Clipping 4000 shapes by 4000 others would take 16 million copies, from a file of a few dozen
    // kilobytes.
    EXPECT_FALSE (draw ("<clipPath id='c'>" + repeat ("<rect/>", 4000) + "</clipPath><g clip-path='url(#c)'>" +
                        repeat ("<rect/>", 4000) + "</g>"));

    // A picture file that the drawing names stays closed.
    writeImage ("secret.png", 9, 9);
    const auto named = parseForeignSvg ("<svg xmlns:xlink='x'><image xlink:href='" +
                                        folder.getChildFile ("secret.png").getFullPathName() + "'/></svg>");
    ASSERT_NE (named, nullptr);
    // The drawing itself is accepted, and just the picture is missing from it.
    EXPECT_EQ (named->getNumChildComponents(), 0);
}

// A strip is a PNG behind three bytes: width, height of a frame, and number of frames.
TEST_F (ArchiveImagesTest, FilmstripKeepsWholeFrames)
{
    const auto writeStrip =
        [this] (const juce::String& name, juce::uint8 width, juce::uint8 frameHeight, juce::uint8 frames, int height)
    {
        juce::MemoryOutputStream stream;
        for (const auto byte : { width, frameHeight, frames })
            stream.writeByte ((char) byte);
        stream << encode (createBlankImage (width, height), juce::PNGImageFormat());
        folder.getChildFile (name).replaceWithData (stream.getData(), stream.getDataSize());
    };
    writeStrip ("knob.strip", 40, 40, 64, 2560);
    // The picture is 30 high and holds six frames of 5, though the header says 3.
    writeStrip ("two sets.strip", 5, 5, 3, 30);
    writeStrip ("treadle.strip", 40, 0, 3, 1200); // frames higher than a byte can say

    archive.setScale (1.5);
    const auto knob = archive.loadFilmstrip ("knob.strip");
    ASSERT_TRUE (knob.has_value());
    EXPECT_EQ (knob->frameCount, 64);
    EXPECT_EQ (knob->frameWidth, 60);
    // The frame is scaled first and then multiplied, 64 * 60 = 3840, so that each frame begins on
    // a whole pixel.
    EXPECT_EQ (knob->image.getBounds(), juce::Rectangle<int> (60, 3840));
    // A frame of 5 becomes 7.5 and is cut to 7, and six of them make 42. Scaling the whole strip
    // would give 45 and shift the frames.
    EXPECT_EQ (archive.loadFilmstrip ("two sets.strip")->image.getBounds(), juce::Rectangle<int> (7, 42));

    // A height of 0 means that the picture decides: 1200 / 3 = 400, and 400 * 1.5 = 600.
    EXPECT_EQ (archive.loadFilmstrip ("treadle.strip")->frameHeight, 600);

    write ("short.strip", "abc");
    EXPECT_FALSE (archive.loadFilmstrip ("short.strip"));
    EXPECT_FALSE (archive.loadFilmstrip ("missing.strip"));
}

TEST (Images, CropLeavesTheVisiblePart)
{
    auto image = createBlankImage (20, 20);
    image.clear ({ 5, 6, 4, 8 }, juce::Colours::red);
    const auto content = cropImageToContent (image, 0.1f);
    EXPECT_EQ (content.getBounds(), juce::Rectangle<int> (3, 7));
    EXPECT_EQ (content.getPixelAt (0, 0), juce::Colours::red);
    // If nothing is visible, or there is no picture at all, the result is an invalid image rather
    // than an empty crop.
    EXPECT_FALSE (cropImageToContent (createBlankImage (9, 9), 0.1f).isValid());
    EXPECT_FALSE (cropImageToContent ({}, 0.1f).isValid());
}

TEST (Images, ShrinkingAveragesAllPixels)
{
    auto image = createBlankImage (4, 4);
    image.clear ({ 0, 0, 1, 4 }, juce::Colours::white);
    const auto half = resampleImage (image, 2, 2);
    // Each new pixel stands for 2 by 2 old ones. Two of the four are white here, which gives half
    // the alpha, where picking a single pixel would give 255 or 0.
    EXPECT_NEAR (half.getPixelAt (0, 0).getAlpha(), 128, 1);
    EXPECT_EQ (half.getPixelAt (1, 1).getAlpha(), 0);
}

TEST (Images, AThreadIsNotEnlargedToAWindowsWidth)
{
    // The result would be about 187 by 11 million pixels at four bytes each.
    EXPECT_FALSE (scaleImage (createBlankImage (1, 60000), 187.5).isValid()) << "it would take gigabytes";
}

TEST (ImageDecoder, ReadsWhatJuceWrites)
{
    auto image = createBlankImage (16, 16);
    image.clear (image.getBounds(), juce::Colour (0x80ff8000));
    const auto png = decodeImage (encode (image, juce::PNGImageFormat()));
    ASSERT_EQ (png.getBounds(), image.getBounds());
    EXPECT_EQ (readImageArea (encode (image, juce::PNGImageFormat())), image.getBounds());
    EXPECT_EQ (png.getPixelAt (3, 3).getAlpha(), 0x80);
    // Colours are stored multiplied by their alpha, so at half alpha the red comes back slightly
    // rounded.
    EXPECT_NEAR (png.getPixelAt (3, 3).getRed(), 0xff, 4);
    EXPECT_EQ (png.getPixelAt (3, 3).getBlue(), 0);

    image.clear (image.getBounds(), juce::Colours::blue);
    const auto jpeg = decodeImage (encode (image, juce::JPEGImageFormat()));
    ASSERT_EQ (jpeg.getBounds(), image.getBounds());
    EXPECT_EQ (readImageArea (encode (image, juce::JPEGImageFormat())), image.getBounds());
    EXPECT_GT (jpeg.getPixelAt (3, 3).getBlue(), 250);
    EXPECT_LT (jpeg.getPixelAt (3, 3).getRed(), 5);
}

TEST (ImageDecoder, RefusesSmallFilesThatUnfoldForMinutes)
{
    const auto repeat = [] (const char* bytes, int times) { return juce::String::repeatedString (bytes, times); };
    const auto decode = [] (const juce::String& hex)
    {
        juce::MemoryBlock data;
        data.loadFromHexString (hex);
        return decodeImage (data).isValid();
    };

    // A grey JPEG of which each further scan makes nothing finer.
    const auto tables = "ffd8 ffdb004300" + repeat ("01", 64) + "ffc2000b08 00100010 01011100 ffc4001400 01" +
                        repeat ("00", 16) + "ffc4001410 01" + repeat ("00", 16) + "ffda0008010100000000";
    // The same scan is harmless ten times over and refused a thousand times over, so the limit is
    // on the repetition and not on the kind of scan.
    EXPECT_TRUE (decode (tables + repeat ("ffda0008010100013f00", 10) + "ffd9"));
    EXPECT_FALSE (decode (tables + repeat ("ffda0008010100013f00", 1000) + "ffd9"));
    // The replaced digits are height and width, so the picture claims to be 65535 pixels each way.
    EXPECT_FALSE (decode (tables.replace ("00100010", "ffffffff") + "ffd9")) << "gigabytes";

    // The texts of a PNG may be megabytes each. The library, which refuses a picture that begins with one, sees none.
    for (const char* text : { "\0\0\0\0tEXt\0\0\0\0", "\0\0\0\0zTXt\0\0\0\0", "\0\0\0\0iTXt\0\0\0\0" })
    {
        auto png = encode (createBlankImage (16, 16), juce::PNGImageFormat());
        // Position 8 is right behind the signature. The length 12 is given explicitly because the
        // text contains zeros, at which a C string would end.
        png.insert (text, 12, 8);
        EXPECT_EQ (decodeImage (png).getWidth(), 16);
        EXPECT_EQ (readImageArea (png).getWidth(), 16);
    }
}

TEST (ImageDecoder, DamagedPicturesAreSurvived)
{
    // The fixed seed makes the same damage in each run, so a crash can be repeated.
    juce::Random random (1);
    auto image = createBlankImage (40, 40);
    for (int i = 0; i < 1600; ++i)
        image.setPixelAt (i % 40, i / 40, juce::Colour ((juce::uint32) random.nextInt()));

    for (const auto& whole : { encode (image, juce::PNGImageFormat()), encode (image, juce::JPEGImageFormat()) })
        for (int i = 0; i < 500; ++i)
        {
            auto damaged = whole;
            // The first eight bytes stay whole, which keeps the PNG signature intact and lets the
            // damage reach the code behind it.
            damaged[8 + random.nextInt ((int) damaged.getSize() - 8)] = (char) random.nextInt (256);
            if (i % 4 == 0)
                damaged.setSize ((size_t) random.nextInt ((int) damaged.getSize()));
            // The result doesn't matter. The test passes if no call crashes or hangs, also for the
            // files cut short in every fourth round.
            decodeImage (damaged);
        }
}
