#pragma once

/** Gives circuits that clone amplifiers their wizard, and their file choosers an ear. */
void installWizardPages();
