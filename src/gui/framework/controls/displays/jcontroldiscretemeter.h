#pragma once

#include "gui/framework/control/jcontrol.h"

/** A row of twenty lamps that shows a level. */
class jControlDiscreteMeter : public jControl
{
public:
    void renderControl() override;
    int getTipDisplayMs() const override { return 250; }
    bool isDisplayOnly() const override { return true; }

private:
    static constexpr int numSegments = 20;
};
