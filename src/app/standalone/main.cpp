/*
 * Lets JUCE provide the program's entry point, which runs theApp.
 */
#include "app/standalone/app.h"

START_JUCE_APPLICATION (theApp)
