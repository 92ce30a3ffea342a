/*
 * Does one of four jobs with a source and a target: packs a folder, unpacks an archive, or
 * converts a value tree from or to XML. main picks the job by what the source is and by the
 * extensions of the names, and the chosen function does the work and hands back a juce::Result. A
 * failure ends as a message on the error stream and exit code 1.
 */
#include "common/atomicfile.h"
#include "common/foreignxml.h"
#include "storage/simplearchive.h"
#include "storage/simplearchivecreate.h"
#include "storage/valuetreefile.h"
#include "storage/valuetreexml.h"

#include <iostream>

namespace
{
constexpr auto usage = R"(pack FOLDER FILE.sa     packs a folder into a content archive
pack FILE.sa FOLDER     unpacks it
pack FILE.xml FILE.vt   turns XML into a binary value tree
pack FILE.vt FILE.xml   and back

In the XML a plain number is an int under a name like "iSync", a bool under one like "bEnabled" and a double under any
other. Another type is written in front of the value: int:5, int64:5, double:5, bool:true, text:5, binary:BASE64.
)";

juce::Result packFolder (const juce::File& folder, const juce::File& archive)
{
    // Checked before the writer exists; an archive inside the folder could be picked up as one of
    // its own files.
    if (archive.isAChildOf (folder))
        return juce::Result::fail ("The archive would lie in the folder that it packs");

    jSimpleArchiveCreate writer (archive);
    const auto added = writer.addFolder (folder);
    return added.wasOk() ? writer.write() : added;
}

juce::Result unpackArchive (const juce::File& file, const juce::File& folder)
{
    const jSimpleArchive archive (file.getFullPathName());
    return archive.isValid() ? archive.extractTo (folder)
                             : juce::Result::fail (file.getFullPathName() + " is no archive, or damaged");
}

// Nothing is written unless the XML could be read: on a null result the target stays untouched and
// the parser's message is passed on.
juce::Result xmlToTree (const juce::File& source, const juce::File& target)
{
    juce::String error;
    const auto xml = parseForeignXml (source, &error);
    return xml != nullptr ? writeFileAtomically (target, writeValueTree (valueTreeFromXml (*xml)))
                          : juce::Result::fail (source.getFullPathName() + ": " + error);
}

juce::Result treeToXml (const juce::File& source, const juce::File& target)
{
    const auto tree = readValueTree (source);
    if (!tree.isValid())
        return juce::Result::fail (source.getFullPathName() + " holds no value tree");

    // A tree can hold what XML has no form for; a null result stands for that, and no target is
    // written.
    const auto xml = valueTreeToXml (tree);
    return xml != nullptr ? writeFileAtomically (target, xml->toString())
                          : juce::Result::fail (source.getFullPathName() + " holds names or values that XML can't");
}
} // namespace

int main (int argc, char** argv)
{
    if (argc != 3)
    {
        std::cerr << usage;
        return 1;
    }

    // Relative paths count from the working directory, and absolute ones are taken as they are.
    const auto here = juce::File::getCurrentWorkingDirectory();
    const auto source = here.getChildFile (juce::String::fromUTF8 (argv[1]));
    const auto target = here.getChildFile (juce::String::fromUTF8 (argv[2]));

    // Holds unless one of the branches below sets another result.
    auto result = juce::Result::fail ("Don't know how to turn " + source.getFileName() + " into " +
                                      target.getFileName() + "\n" + usage);
    // An existing file is never taken as the folder to unpack into; such a pair falls through to
    // the message above.
    if (!source.exists())
        result = juce::Result::fail (source.getFullPathName() + " doesn't exist");
    else if (source.isDirectory() && target.hasFileExtension ("sa"))
        result = packFolder (source, target);
    else if (source.hasFileExtension ("sa") && !target.existsAsFile())
        result = unpackArchive (source, target);
    else if (source.hasFileExtension ("xml") && target.hasFileExtension ("vt"))
        result = xmlToTree (source, target);
    else if (source.hasFileExtension ("vt") && target.hasFileExtension ("xml"))
        result = treeToXml (source, target);

    if (result.failed())
        std::cerr << "pack: " << result.getErrorMessage() << std::endl;
    return result.wasOk() ? 0 : 1;
}
