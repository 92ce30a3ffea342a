#pragma once

/** Teaches the X server the words by which windows and their manager understand each other. JUCE takes for granted that
   a manager has done so: where none runs, its first window would end the program, or the host. From then on managers
   also hear which windows have one size, and which are dialogs, and JUCE hears where they put a window only once it is
   shown. A program whose screen goes comes to its own end all the same. To be called on the message thread before the
   first window opens. */
void teachScreenWords();
