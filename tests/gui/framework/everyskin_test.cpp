/*
 * Builds one skin from the three factory tables, gives each control in it the same attributes, and
 * checks how many controls come up, whether they keep repainting and what they open or leave on
 * disk. The fixture swaps the shared folder, PATH and the user door for its own while a test runs.
 * Pictures have to be in the archive before openAll builds the panel, and touchAll then works
 * through the controls of that panel.
 */
#include "common/userdoor.h"
#include "gui/framework/panelfixture.h"
#include "gui/framework/skin/controlfactory.h"

#include <cstdlib>

namespace
{
/** Skins that hold every kind of control. They may come from anywhere. */
class EverySkinTest : public PanelFixture
{
protected:
    EverySkinTest()
    {
        shared.createDirectory();
        setSharedFolder (shared);

        // What the player's desktop would open leaves a note here instead.
        writeScript (root.getChildFile ("bin/xdg-open"));
        setPath (root.getChildFile ("bin").getFullPathName() + ":" + path);
    }
    ~EverySkinTest() override
    {
        // The door and PATH belong to the whole process, so later tests need the old ones back.
        setUserDoor (otherDoor);
        setPath (path);
        root.deleteRecursively();
    }

    using Attributes = std::vector<std::pair<const char*, juce::String>>;

    /** One control of each kind, side by side, all with the same attributes. */
    void openAll (const Attributes& given)
    {
        juce::XmlElement skin ("jControlPanel");
        skin.setAttribute ("cx", 600);
        skin.setAttribute ("cy", 300);
        for (const auto& table : { getKnobElements(), getDisplayElements(), getFieldElements() })
            for (const auto& kind : table)
            {
                const int index = skin.getNumChildElements();
                auto* const element = skin.createNewChildElement (kind.tag);
                element->setAttribute ("MapName", kind.tag);
                // The count before adding gives the cell: index 9 lands at x = 70, y = 60. Cells
                // of 70 x 60 keep the 60 x 40 controls apart.
                element->setAttribute ("x", index % 8 * 70);
                element->setAttribute ("y", index / 8 * 60);
                element->setAttribute ("cx", 60);
                element->setAttribute ("cy", 40);
                // Comes after the defaults because a repeated name replaces the earlier value, so
                // a test may set its own cx or x.
                for (const auto& [name, value] : given)
                    element->setAttribute (name, value);
            }
        // Counts elements, not controls: the panel leaves out those it can't build, and the
        // difference is tested below.
        numKinds = skin.getNumChildElements();
        panel = nullptr;
        archive.add ("skin.xml", skin.toString());
        panel = std::make_unique<ValuePanel> (&window, &archive);
        panel->loadFromXml (archive, "skin.xml");
        window.addAndMakeVisible (*panel);
        window.setSize (panel->getWidth(), panel->getHeight());
        if (!window.isOnDesktop())
            openWindow (window);
        look();
        wait (50);
    }

    void addAllPictures()
    {
        for (const auto* kind : { "r", "b", "h", "v" })
            addPicture ("p_E." + juce::String (kind) + ".filmstrip", 20, 60, juce::Colours::white, { 20, 20, 3 });
        for (const auto* name : { "p.png", "p_min.png", "p_max.png", "p_0.png", "p_4.png" })
            addPicture (name, 20, 20, juce::Colours::grey);
    }

    /** The hand touches each control, and closes what opens. */
    void touchAll()
    {
        for (auto* const control : panel->getControls())
        {
            mouse.moveTo (*control, { 5, 5 });
            mouse.press();
            mouse.moveBy (3, -3);
            wait (5);
            mouse.release();
            // An open menu or dialog would take the click meant for the next control.
            juce::PopupMenu::dismissAllActiveMenus();
            // Runs backwards, since a dialog that closes may drop out of the list.
            for (int i = window.getNumChildComponents(); --i >= 0;)
                if (auto* const dialog = window.getChildComponent (i); dialog != panel.get())
                {
                    mouse.moveTo (*dialog, { 2, 2 }); // beside it
                    mouse.press();
                    mouse.release();
                }
        }
        wait (300); // some buttons wait until their click was seen
    }

    /** A program that leaves a note when it is started. */
    void writeScript (const juce::File& script) const
    {
        script.create();
        // Plain line feeds matter: JUCE writes CR LF by default, and the first line would then
        // name a program with a CR at its end. Appending gathers one line for each start.
        script.replaceWithText ("#!/bin/sh\necho \"$1\" >> '" + opened.getFullPathName() + "'\n", false, false, "\n");
        script.setExecutePermission (true);
    }

    /** Message boxes would wait for an answer. */
    struct DeafDoor : UserDoor
    {
        void notify (const juce::String&, const juce::String&) override {}
        void ask (const UserQuestion&, Answer) override {}
    };

    // Looks at the direct children of root, folders included, but not inside them.
    int countFiles() const { return root.getNumberOfChildFiles (juce::File::findFilesAndDirectories, "*"); }

    static void setPath (const juce::String& value) { setenv ("PATH", value.toRawUTF8(), 1); }

    // Initialised in this order: path is read before the constructor changes PATH, and root exists
    // before the files named inside it. createTempFile picks a name without creating anything.
    const juce::String path = std::getenv ("PATH");
    const juce::File root = juce::File::createTempFile ("skins"), shared = root.getChildFile ("shared"),
                     opened = root.getChildFile ("opened");
    const std::shared_ptr<UserDoor> otherDoor = setUserDoor (std::make_shared<DeafDoor>());
    int numKinds = 0;
};
} // namespace

TEST_F (EverySkinTest, DoesWithoutAnyPicture)
{
    constexpr int needPictures = 4; // knobs, buttons and the two faders with a strip
    for (const double scale : { 1.0, 1.5 })
    {
        archive.setScale (scale);
        openAll ({ { "filmstrip_p", "none" }, { "bg", "none" }, { "cTopLabel", "none" } });
        EXPECT_EQ ((int) panel->getControls().size(), numKinds - needPictures);
    }
    // Replaces the 60 x 40 of openAll with nothing; getting through building and drawing is the
    // whole test.
    openAll ({ { "cx", "0" }, { "cy", "0" } });
}

TEST_F (EverySkinTest, RepaintsNothingWhileNothingMoves)
{
    addAllPictures();
    // A timer of 20 ms can fire about ten times in each 200 ms watched below, so a control that
    // repaints on its timer without a change is noticed.
    openAll ({ { "filmstrip_p", "p" }, { "bg", "p" }, { "fMin", "0" }, { "fMax", "1" }, { "iTimer", "20" } });
    for (const auto* control : panel->getControls())
        panel->values[control->getMapName()] = 0.5;
    panel->values.erase ("jControlCPUguage"); // works out its own
    // This is right of the last column, which ends at 7 * 70 + 60 = 550, so no control is hovered.
    mouse.moveTo (*panel, { 599, 299 });
    const auto isStill = [this]
    {
        const auto before = panel->painted;
        wait (200);
        return panel->painted == before;
    };
    EXPECT_TRUE (waitUntil (isStill)); // needles have swung
    // One quiet stretch could be chance, so two more must follow.
    EXPECT_TRUE (isStill() && isStill());
}

TEST_F (EverySkinTest, HoldsWhatStrangersAskFor)
{
    addAllPictures();
    writeScript (shared.getChildFile ("run.sh"));
    const auto files = countFiles();

    // 1e300 is a valid double but far beyond a float. 2000000000 still fits an int, but twice that
    // doesn't. The third would read arguments that aren't there if it were used as a format.
    const juce::String hugeNumber ("1e300"), hugeInt ("2000000000"), printf ("%s%n%99999999f%.9999f%");
    const Attributes pictures{ { "filmstrip_p", "p" }, { "bg", "p" } };
    const std::vector<Attributes> skins{
        // Sizes
        { { "cx", hugeInt }, { "cy", hugeInt }, { "x", "-" + hugeInt } },
        { { "bgscale", hugeNumber }, { "fImageScaling", hugeNumber } },
        { { "fLabelSize", hugeNumber },
          { "fLabelSizeHorizScale", hugeNumber },
          { "fAmount", hugeNumber },
          { "fAmount2", hugeNumber },
          { "cBottomLabel", "Text" },
          { "cTopLabel", "Text" } },
        // Numbers that divide by nothing, and no numbers
        { { "fMin", "1" }, { "fMax", "1" }, { "fLog", "nan" }, { "fAmount", "nan" }, { "mindegree", "inf" } },
        { { "iMin", "3" }, { "iMax", "3" }, { "fHz", "inf" }, { "fSensitivity", "nan" }, { "iTimer", "-5" } },
        { { "iMin", hugeInt }, { "iMax", "-" + hugeInt }, { "bClickToActivate", "1" } },
        // Texts that are more than texts
        { { "tipformat", printf }, { "tipformat_integer", printf }, { "fMin", "0" }, { "fMax", "1" } },
        { { "cTopLabel", juce::String::repeatedString ("(", 50000) + "x" } },
        // Ways out of the shared folder, and programs in it
        { { "cTopLabel", "../bin" }, { "cBottomLabel", "*" }, { "bUseInfo4", "1" } },
        { { "cTopLabel", "../../../../../../etc" }, { "cBottomLabel", "../*" }, { "bUseInfo4", "1" } },
        { { "cTopLabel", "run.sh" } },
    };
    // A copy, so that the pictures can go in front, where a skin's own attributes would still win
    // over them.
    for (auto skin : skins)
    {
        skin.insert (skin.begin(), pictures.begin(), pictures.end());
        openAll (skin);
        touchAll();
        for (const auto& target : juce::StringArray::fromLines (opened.loadFileAsString().trim()))
            EXPECT_TRUE (target.isEmpty() || target == shared.getFullPathName()) << target;
        // Each skin starts without notes, and the file count at the end must not include them.
        opened.deleteFile();
    }
    // The panel goes first, so that whatever its end leaves behind is counted too.
    panel = nullptr;
    EXPECT_EQ (countFiles(), files);
}

TEST_F (EverySkinTest, AFolderOpensInThePlayersOwnProgram)
{
    shared.getChildFile ("presets").createDirectory();
    open ("<jControlFSlaunch MapName='OPEN' cTopLabel='/presets' x='10' y='10' cx='30' cy='30'/>");
    mouse.click (get ("OPEN"));
    // The script runs as a process of its own, so its note comes later than the click.
    EXPECT_TRUE (waitUntil ([this] { return opened.getSize() > 0; }));
    EXPECT_EQ (opened.loadFileAsString().trim(), shared.getChildFile ("presets").getFullPathName());
}
