#pragma once

#include "circuit/standard_digital.h"

/** Carries no sound: only parameters that the controls of a panel share, with their maps and transformations. */
template <typename T>
class parameter_matrix : public standard_digital<T>
{
public:
    using standard_digital<T>::standard_digital;

    void initFromParameters() override {}
    void processMono() override {}
    void processStereo() override {}
};
