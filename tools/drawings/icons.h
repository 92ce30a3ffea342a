#pragma once

class Gallery;

/** What stands on a schematic for filters, transforms and programs. */
void drawSymbolIcons (Gallery& gallery);

/** What schematics and the component dialogs find among the shared pictures: exposed values, the kinds of values, the
    ends of a module. */
void drawSharedIcons (Gallery& gallery);

/** A portrait of each tube that a stage can be fitted with. */
void paintTubes (Gallery& gallery);
