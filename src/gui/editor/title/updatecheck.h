#pragma once

class jEngineGUI;

/** Asks the maker's server about once a week whether there is a newer version, and tells the player. The window goes on
    meanwhile. */
void checkForUpdate (jEngineGUI& editor);
