#pragma once

/** Teaches the X server the words by which windows and their manager understand each other. JUCE takes for granted that
   a manager has done so: where none runs, its first window would end the program, or the host. To be called on the
   message thread before that window opens. */
void teachScreenWords();
