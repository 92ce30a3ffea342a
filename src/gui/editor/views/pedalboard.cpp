/*
 * Draws the floor and the pedal board over the full width of the component, and light and shadow
 * over the part in view. The constructor loads the pictures and derives the fixed heights from
 * them; setPedalRowEnd() then moves the add button as the row changes. paint() starts from a
 * stored image of floor and board, which renderBoard() renews when the size has changed, and lays
 * the rest over it, so the order of its calls is the order of the layers.
 */
#include "gui/editor/views/pedalboard.h"

#include "storage/simplearchive.h"

namespace
{
// The order must be that of the enum Picture, whose values are the indices: boardTile is 8, and so
// is its name here. The static_assert in the constructor checks only the count.
constexpr const char* pictureNames[] = {
    "floor_760x630.jpg",          "pedal_left_shadow.png", "pedal_right_shadow.png",     "pedal_top_shadow.png",
    "pedal_bottom_shadow.png",    "pedal_highlight.png",   "pedalboard_left.png",        "pedalboard_right.png",
    "pedalboard_tile.png",        "pedalboard_b_tile.png", "pedalboard_shadow_left.png", "pedalboard_shadow_right.png",
    "pedalboard_shadow_tile.png", "caution-chock.png",     "rug-highlight.png",
};

/** Fills an area with copies of a picture that begin in its corner. */
void tile (juce::Graphics& g, const juce::Image& picture, juce::Rectangle<int> area, float alpha = 1.0f)
{
    // The area is empty when, for instance, the component is narrower than the two end shadows
    // together.
    if (!picture.isValid() || area.isEmpty())
        return;
    g.setTiledImageFill (picture, area.getX(), area.getY(), alpha);
    g.fillRect (area);
}
} // namespace

jComponentWithPedalBackground::jComponentWithPedalBackground (const jSimpleArchive& archive, juce::Viewport& view,
                                                              genericlistener& listener, int availableHeight)
    : viewport (view), scale ((float) archive.getScale()), addButton (archive, "ImageButton_add_device_Light", listener)
{
    static_assert (std::size (pictureNames) == pictureCount);
    for (int i = 0; i < pictureCount; ++i)
        pictures[i] = archive.loadImage (pictureNames[i]);

    // The area is never higher than the floor's picture, and the board is centred in it.
    areaHeight = std::min (availableHeight, pictures[floor].getHeight());
    boardTop = std::max (0, areaHeight / 2 - pictures[boardLeft].getHeight() / 2);
    // Where the window is low, the gap above the pedals gives way, and each stands there whole.
    constexpr float gap = 105, pedalHeight = 288, edge = 12;
    // At scale 1 with a board 400 high, an area of 630 puts the board at 115 and the pedals at min
    // (220, 330) = 220. An area of 400 gives min (105, 100) = 100.
    pedalTop = std::max (0, std::min ((int) ((float) boardTop + scale * gap),
                                      (int) ((float) areaHeight - scale * (pedalHeight + edge))));
    // The horizontal bar goes to the top.
    viewport.setScrollBarPosition (true, false);

    setOpaque (true);
    addAndMakeVisible (addButton);
}

void jComponentWithPedalBackground::setPedalRowEnd (int x)
{
    pedalRowEnd = x;
    // It is called directly, as the row can change while the component's size stays the same.
    resized();
    repaint();
}

void jComponentWithPedalBackground::resized()
{
    const auto centred = (viewport.getWidth() - addButton.getWidth()) / 2;
    // A short row leaves the button in the middle of the view; a longer one pushes it along. With
    // a view of 1000 and a button of 60 the limit is 220: a row ending at 200 leaves it at 470,
    // one ending at 300 puts it at 450 at scale 1.
    const auto isRoomLeft = pedalRowEnd < viewport.getWidth() / 4 - addButton.getWidth() / 2;
    addButton.setTopLeftPosition (isRoomLeft ? centred : pedalRowEnd + (int) (150 * scale),
                                  (areaHeight - addButton.getHeight()) / 2);
}

void jComponentWithPedalBackground::renderBoard()
{
    // An image needs at least one pixel each way, even while the component has no size.
    board = juce::Image (juce::Image::RGB, std::max (1, getWidth()), std::max (1, getHeight()), true);
    juce::Graphics g (board);
    g.setImageResamplingQuality (juce::Graphics::mediumResamplingQuality);
    g.drawImage (pictures[floor], getLocalBounds().toFloat());

    const auto& left = pictures[boardShadowLeft];
    const auto& right = pictures[boardShadowRight];
    const auto& between = pictures[boardShadowTile];
    g.drawImageAt (left, 0, boardTop);
    g.drawImageAt (right, getWidth() - right.getWidth(), boardTop);
    // The strip between the end shadows is flush with the bottom of the left one.
    tile (g, between,
          { left.getWidth(), boardTop + left.getHeight() - between.getHeight(),
            getWidth() - left.getWidth() - right.getWidth(), between.getHeight() });

    const auto inset = (int) (scale * 50.0f), width = getWidth() - 2 * inset;
    // One pixel lower and one less high, so the edge below still begins at boardTop plus the
    // picture's height.
    const juce::Rectangle top (inset, boardTop + 1, width, pictures[boardTile].getHeight() - 1);
    tile (g, pictures[boardTile], top);
    tile (g, pictures[boardEdge], { inset, top.getBottom(), width, pictures[boardEdge].getHeight() });
}

void jComponentWithPedalBackground::paint (juce::Graphics& g)
{
    if (board.getWidth() != getWidth() || board.getHeight() != getHeight())
        renderBoard();
    g.drawImageAt (board, 0, 0);

    // What follows the view is placed from its scroll position. Scrolled by 300 in a view of 1000,
    // a picture 400 wide is centred at 300 + 300 = 600.
    const auto seenWidth = viewport.getMaximumVisibleWidth(), seenLeft = viewport.getViewPositionX();
    const auto centred = [&] (const juce::Image& image) { return seenLeft + (seenWidth - image.getWidth()) / 2; };
    g.drawImageAt (pictures[rugHighlight], centred (pictures[rugHighlight]), boardTop + (int) (scale * 95.0f));

    // The ends belong to the board and scroll with it.
    g.drawImageAt (pictures[boardLeft], 0, boardTop);
    g.drawImageAt (pictures[boardRight], getWidth() - pictures[boardRight].getWidth(), boardTop);

    const auto shade = [&] (Picture which, int x, int y, int width, int height, float alpha) {
        tile (g, pictures[which], { x, y, width, height }, alpha);
    };
    const auto bottomHeight = pictures[bottomShade].getHeight();
    shade (leftShade, seenLeft, 0, pictures[leftShade].getWidth(), getHeight(), 0.25f);
    shade (rightShade, seenLeft + seenWidth - pictures[rightShade].getWidth() + 1, 0, pictures[rightShade].getWidth(),
           getHeight(), 0.25f);
    shade (topShade, seenLeft, (int) (scale * -10.0f), seenWidth, pictures[topShade].getHeight(), 0.75f);
    shade (bottomShade, seenLeft, getHeight() - bottomHeight + (int) (scale * 11.0f), seenWidth, bottomHeight, 0.35f);

    // The opacity holds for the pictures drawn after it until it is set again.
    g.setOpacity (0.33f);
    g.drawImageAt (pictures[highlight], centred (pictures[highlight]), 0);
    // The picture is drawn only if it ends above the pedals. At scale 1 and 80 high, it ends at
    // 217 above pedals at 220; in the low area of 400 it would end at 102, below their top at 100,
    // and is left out.
    if (const int top = boardTop + (int) (scale * 22.0f); top + pictures[chock].getHeight() < pedalTop)
    {
        g.setOpacity (0.66f);
        g.drawImageAt (pictures[chock], (int) (scale * 72.0f), top);
    }

    addButton.paintWords (g, findColour (juce::Label::textColourId));
}
