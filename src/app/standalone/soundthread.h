#pragma once

/** Has the thread that calls this run before all others, as sound has to: else each busy program, and each picture that
    our own window paints, makes gaps in it. Cheap enough to be asked again now and then, since the thread gives way when
    it works for too long without a pause. */
void putThisThreadFirst();
