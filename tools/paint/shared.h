#pragma once

#include "paint/gallery.h"

// The pictures that all skins share, each kind in a file of its own.
Paintings paintKnobs();
Paintings paintSwitches();
Paintings paintFootswitches();
Paintings paintTreadles();
Paintings paintLamps();
Paintings paintMeters();
Paintings paintSymbols();
Paintings paintMicrophones();
Paintings paintLoudspeakerBoxes();
Paintings makeTypefaces();

// Those of the editor's views.
Paintings paintPedalboard();
Paintings paintTitleBar();
Paintings paintBrowser();
Paintings paintSplash();
Paintings paintMixers();

// Those of the sounds that an instrument can be given.
Paintings paintInstruments();
