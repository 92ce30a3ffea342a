/*
 * Feeds the readers for foreign XML and foreign expressions with odd, damaged and oversized texts.
 * The XML tests compare either the document written back as one line or the error message, which
 * parse() returns through the same string. The expression test does likewise with the value or the
 * error.
 */
#include "common/foreignexpression.h"
#include "common/foreignxml.h"

#include <gtest/gtest.h>

namespace
{
juce::String repeat (const juce::String& text, int times) { return juce::String::repeatedString (text, times); }

/** The document as one line, or what is wrong with it. */
juce::String parse (const juce::String& text)
{
    juce::String error;
    const auto xml = parseForeignXml (text, &error);
    return xml != nullptr ? xml->toString (juce::XmlElement::TextFormat().singleLine().withoutHeader()) : error;
}
} // namespace

TEST (ForeignXml, ReadsWhatPeopleAndProgramsWrite)
{
    // Of the entities, &#65; and &#x42; become A and B, while a lone &, &#0;, an unknown name and
    // the surrogate &#xd800; stay as text and are escaped again on writing. Of two equal
    // attributes the first wins. The literals are split before the e because it would otherwise
    // count as a digit of \x9f.
    const std::pair<const char*, const char*> cases[] = {
        { "\xef\xbb\xbf<?xml version='1.0'?><!DOCTYPE a [<!ELEMENT a (b)>]><!-- hi --><a/>", "<a/>" },
        { "<a b='1' c = \"it's\">\r\n <d/>\n</a>", "<a b=\"1\" c=\"it's\"><d/></a>" },
        { "<a><?x y?>text</a>", "<a>text</a>" },
        { "<a>one<!-- > -->two<b/> &amp; <![CDATA[<three>]]></a>", "<a>onetwo<b/> &amp; &lt;three&gt;</a>" },
        { "<a b='R&B &lt;&#65;&#x42;&#0;&unknown;&#xd800;'/>",
          "<a b=\"R&amp;B &lt;AB&amp;#0;&amp;unknown;&amp;#xd800;\"/>" },
        { "<a b='first' b='second'/>", "<a b=\"first\"/>" },
        { "<Stra\xc3\x9f"
          "e n=\"gr\xc3\xbc\xc3\x9f\"/>",
          "<Stra\xc3\x9f"
          "e n=\"gr&#252;&#223;\"/>" },
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ (parse (juce::String::fromUTF8 (text)), juce::String::fromUTF8 (expected)) << text;
}

TEST (ForeignXml, SaysWhatIsDamagedAndWhere)
{
    // The quote within <!--"--> opens no value: a count of levels that took it for one would skip
    // the 300000 elements behind it.
    const std::pair<juce::String, const char*> cases[] = {
        { "", "line 1: there is no element" },
        { "amp", "line 1: there is no element" },
        { "<a>\n<b>\n</a>", "line 3: an element isn't closed" },
        { "<a>\n<b c=d/></a>", "line 2: a value has no quotes" },
        { "<a b/>", "line 1: the attribute b has no value" },
        { "<a b='", "line 1: a value doesn't end" },
        { "<a><!--</a>", "line 1: a comment doesn't end" },
        { "<!DOCTYPE a <b>", "line 1: the document type doesn't end" },
        { repeat ("<a>", 300000), "line 1: there are too many levels" },
        { "<a <!--\"--> >" + repeat ("<b>", 300000) + "\"/>", "line 1: there are too many levels" },
        { "<a" + repeat (" b=''", 100000) + "/>", "line 1: an element has too many attributes" },
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ (parse (text), expected) << text.substring (0, 60);

    juce::String names;
    for (int i = 0; i < 20000; ++i)
        names << "<n" << i << "/>";
    // The limit is on different names: 20000 of them are refused, but 100000 elements that share
    // one name pass. Their text has 3 + 400000 + 4 characters.
    EXPECT_EQ (parse ("<a>" + names + "</a>"), "line 1: there are too many names");
    EXPECT_EQ (parse ("<a>" + repeat ("<b/>", 100000) + "</a>").length(), 400007);

    juce::String error;
    EXPECT_EQ (parseForeignXml (juce::File ("/no/such/file.xml"), &error), nullptr);
    EXPECT_EQ (error, "it can't be read");
}

TEST (ForeignXml, ReadsFilesThatArentUtf8)
{
    const juce::TemporaryFile file (".xml");
    // The bytes fc and df are no UTF-8 and have to be read as Latin-1. The last byte, f0, would
    // begin a sequence of four, so a decoder that trusts it runs past the end. The open comment
    // behind the root element does no harm.
    const std::string latin ("<a b='gr\xfc\xdf'/><!-- \xf0");
    ASSERT_TRUE (file.getFile().replaceWithData (latin.data(), latin.size()));
    const auto xml = parseForeignXml (file.getFile());
    ASSERT_NE (xml, nullptr);
    EXPECT_EQ (xml->getStringAttribute ("b"), juce::String::fromUTF8 ("gr\xc3\xbc\xc3\x9f"));
}

TEST (ForeignXml, SurvivesDamage)
{
    const juce::String whole ("<?xml version='1.0'?><!DOCTYPE a><a b='1' c=\"&amp;&#65;\"><!-- x --><d e='f'>text &lt;"
                              "</d><![CDATA[ <g> ]]><?h i?><j/></a>");
    // The fixed seed gives the same 20000 texts on each run, so a failure can be repeated.
    juce::Random random (1);
    for (int i = 0; i < 20000; ++i)
    {
        std::string damaged = whole.toStdString();
        for (int changes = 0; changes < 3; ++changes)
            damaged[(size_t) random.nextInt ((int) damaged.size())] = "<>&;'\"!-?/[] =ab#\x01"[random.nextInt (18)];
        // Nothing is compared here: the test passes if no call crashes or hangs.
        parseForeignXml (juce::String (damaged));
    }
}

TEST (ForeignExpression, EndlessOnesAreAnError)
{
    const auto evaluate = [] (const juce::String& text)
    {
        juce::String error;
        // The result is evaluated before the error is looked at, so a refused text must still give
        // an expression that can be evaluated.
        const auto value = parseForeignExpression (text, error).evaluate();
        return error.isEmpty() ? juce::String (value) : error;
    };
    EXPECT_EQ (evaluate ("(1 + 2) * 4"), "12");
    EXPECT_EQ (evaluate (repeat ("(", 450) + "5" + repeat (")", 450)), "5");
    EXPECT_EQ (evaluate ("max (" + repeat ("0.5, ", 1000) + "2)"), "2");
    // Characters alone don't decide: the 1000 arguments above take about 5000 and pass, while 600
    // times "this . " takes 4200 and is refused.
    for (const auto& endless : { repeat ("(", 100000) + "5" + repeat (")", 100000), repeat ("a.", 100000) + "a",
                                 repeat ("this . ", 600) + "a", "max (" + repeat ("1,", 10000) + "1)" })
        EXPECT_EQ (evaluate (endless), "the expression is too long") << endless.substring (0, 20);
}
