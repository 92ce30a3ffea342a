#pragma once

/** A control value that walks to its target in equal steps, so that a turned knob makes no click. */
template <typename T>
class glide
{
public:
    explicit glide (T start = T (0)) : value (start), target (start) {}

    void jumpTo (T newValue)
    {
        value = target = newValue;
        step = T (0);
    }

    void glideTo (T newTarget, int samples)
    {
        if (samples < 1)
            return jumpTo (newTarget);
        target = newTarget;
        step = (target - value) / T (samples);
        if (step == T (0))
            value = target;
    }

    /** Moves one sample on and returns the value for it. */
    T next()
    {
        if (step != T (0))
        {
            value += step;
            if (!(step > T (0) ? value < target : value > target)) // also when it is no number any more
                jumpTo (target);
        }
        return value;
    }

    T get() const { return value; }
    T getTarget() const { return target; }
    bool isMoving() const { return step != T (0); }

private:
    T value, target, step = T (0);
};
