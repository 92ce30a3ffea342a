#pragma once

/** Has the thread that calls this run before all others, as sound has to: else each busy program, and each picture that
    our own window paints, makes gaps in it. To be called about once a second of sound, since a thread that never paused
    in between gives way for a while: it would hold up everything else. */
void putThisThreadFirst();
