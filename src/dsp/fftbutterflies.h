/*
 * Computes Fourier transforms of 2, 3, 4, 5 or 8 values with exp (-i w t) as the forward sign,
 * written once for any V that offers +, -, * and construction from a float. Results overwrite the
 * input array, so an input that is still needed is read before its slot is written. Complex
 * radices 2 and 4 are worked out directly, odd ones through two real butterflies, and the complex
 * backward() reuses forward() by swapping parts. Nothing is scaled, so forward and then backward
 * multiplies by the number of values.
 */
#pragma once

/** The small transforms that longer ones are built of. V is a float, or several side by side. */
namespace fftButterflies
{

// Stays an aggregate, because the operators build their results with braces, re first.
template <typename V>
struct Complex
{
    V re, im;
};

template <typename V>
inline Complex<V> operator+ (Complex<V> a, Complex<V> b)
{
    return { a.re + b.re, a.im + b.im };
}

template <typename V>
inline Complex<V> operator- (Complex<V> a, Complex<V> b)
{
    return { a.re - b.re, a.im - b.im };
}

template <typename V>
inline Complex<V> operator* (Complex<V> a, Complex<V> b)
{
    return { a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re };
}

template <typename V>
inline Complex<V> conjugate (Complex<V> a)
{
    return { a.re, -a.im };
}

// Equals i times the conjugate, which is what lets backward() run on forward().
template <typename V>
inline Complex<V> swapped (Complex<V> a)
{
    return { a.im, a.re };
}

constexpr float sqrtHalf = 0.70710678118654752f;                                  // cos (pi / 4)
constexpr float cosThird = -0.5f, sinThird = 0.86602540378443865f;                // of 2 pi / 3
constexpr float cosFifth = 0.30901699437494742f, sinFifth = 0.95105651629515357f; // of 2 pi / 5
// Of 4 pi / 5, hence the negative cosine. The larger multiples of 2 pi / 5 fold back onto these
// four constants, with the sign of the sine changed.
constexpr float cosTwoFifths = -0.80901699437494742f, sinTwoFifths = 0.58778525229247313f;

/** A few real values and their spectrum, in place. The spectrum is packed as X0, then re and im of X1, X2 ..., and for
    an even radix the last real term at the end. Backward gives the values times the radix. */
template <int radix>
struct RealButterfly;

template <>
struct RealButterfly<2>
{
    template <typename V>
    static void forward (V (&x)[2])
    {
        // Taken before x[0] is overwritten, since both results need both inputs.
        const V difference = x[0] - x[1];
        x[0] = x[0] + x[1];
        x[1] = difference;
    }

    // Sum and difference undo themselves up to a factor of two: 3, 5 becomes 8, -2 and then 6, 10.
    template <typename V>
    static void backward (V (&x)[2])
    {
        forward (x);
    }
};

template <>
struct RealButterfly<3>
{
    template <typename V>
    static void forward (V (&x)[3])
    {
        // Later minus earlier value gives the imaginary part the sign of exp (-i w t).
        const V sum = x[1] + x[2], difference = x[2] - x[1];
        // Needs the old x[0], so it comes before the line that adds the sum to it.
        x[1] = x[0] + sum * V (cosThird);
        x[0] = x[0] + sum;
        x[2] = difference * V (sinThird);
    }

    template <typename V>
    static void backward (V (&x)[3])
    {
        // Bin 2 is the conjugate of bin 1 and isn't stored; doubling bin 1 accounts for both.
        const V re = x[1] + x[1], turned = (x[2] + x[2]) * V (sinThird);
        const V base = x[0] + re * V (cosThird);
        x[0] = x[0] + re;
        x[1] = base - turned;
        x[2] = base + turned;
    }
};

template <>
struct RealButterfly<4>
{
    // For example 1, 2, 3, 4 becomes 10, -2, 2, -2: X0, then re and im of X1, then X2. Backward
    // turns that into 4, 8, 12, 16.
    template <typename V>
    static void forward (V (&x)[4])
    {
        const V even = x[0] + x[2], odd = x[1] + x[3];
        const V re = x[0] - x[2], im = x[3] - x[1];
        x[0] = even + odd;
        x[1] = re;
        x[2] = im;
        x[3] = even - odd;
    }

    template <typename V>
    static void backward (V (&x)[4])
    {
        const V even = x[0] + x[3], odd = x[0] - x[3];
        const V re = x[1] + x[1], im = x[2] + x[2];
        x[0] = even + re;
        x[1] = odd - im;
        x[2] = even - re;
        x[3] = odd + im;
    }
};

template <>
struct RealButterfly<5>
{
    template <typename V>
    static void forward (V (&x)[5])
    {
        // Values 1 and 4, and 2 and 3, lie mirrored on the circle: they share a cosine and have
        // opposite sines, so sums give the real parts and differences the imaginary ones.
        const V sum1 = x[1] + x[4], difference1 = x[4] - x[1];
        const V sum2 = x[2] + x[3], difference2 = x[3] - x[2];
        x[1] = x[0] + sum1 * V (cosFifth) + sum2 * V (cosTwoFifths);
        x[3] = x[0] + sum1 * V (cosTwoFifths) + sum2 * V (cosFifth);
        x[0] = x[0] + sum1 + sum2;
        x[2] = difference1 * V (sinFifth) + difference2 * V (sinTwoFifths);
        // Bin 2 turns the second pair by 8 pi / 5, whose sine is -sinFifth, hence the minus.
        x[4] = difference1 * V (sinTwoFifths) - difference2 * V (sinFifth);
    }

    template <typename V>
    static void backward (V (&x)[5])
    {
        const V re1 = x[1] + x[1], im1 = x[2] + x[2], re2 = x[3] + x[3], im2 = x[4] + x[4];
        const V base1 = x[0] + re1 * V (cosFifth) + re2 * V (cosTwoFifths);
        const V base2 = x[0] + re1 * V (cosTwoFifths) + re2 * V (cosFifth);
        // The imaginary parts add with opposite signs to mirrored values, so one product serves
        // x[1] and x[4], and turned2 serves x[2] and x[3].
        const V turned1 = im1 * V (sinFifth) + im2 * V (sinTwoFifths);
        const V turned2 = im1 * V (sinTwoFifths) - im2 * V (sinFifth);
        x[0] = x[0] + re1 + re2;
        x[1] = base1 - turned1;
        x[2] = base2 - turned2;
        x[3] = base2 + turned2;
        x[4] = base1 + turned1;
    }
};

template <>
struct RealButterfly<8>
{
    template <typename V>
    static void forward (V (&x)[8])
    {
        // Sums of values half a circle apart feed the even bins as a transform of four; the
        // differences feed the odd bins 1 and 3.
        const V sum0 = x[0] + x[4], sum1 = x[1] + x[5], sum2 = x[2] + x[6], sum3 = x[3] + x[7];
        const V difference0 = x[0] - x[4], difference1 = x[1] - x[5];
        const V difference2 = x[2] - x[6], difference3 = x[3] - x[7];
        // An eighth of a turn has equal sine and cosine, so one factor is enough for both parts.
        const V re = (difference1 - difference3) * V (sqrtHalf), im = (difference1 + difference3) * V (sqrtHalf);
        const V even = sum0 + sum2, odd = sum1 + sum3;
        x[0] = even + odd;
        x[1] = difference0 + re;
        x[2] = -(difference2 + im);
        x[3] = sum0 - sum2;
        x[4] = sum3 - sum1;
        x[5] = difference0 - re;
        x[6] = difference2 - im;
        x[7] = even - odd;
    }

    template <typename V>
    static void backward (V (&x)[8])
    {
        const V even = x[0] + x[7], odd = x[0] - x[7];
        const V re2 = x[3] + x[3], im2 = x[4] + x[4];
        const V sum0 = even + re2, sum2 = even - re2, sum1 = odd - im2, sum3 = odd + im2;
        // Bins 1 and 3 add up to twice difference0, and their imaginary parts differ by twice
        // difference2. Doubling again gives four times each, matching the sums above, so the last
        // additions give eight times the values.
        const V twice0 = x[1] + x[5], twice2 = x[6] - x[2];
        const V re = (x[1] - x[5]) * V (sqrtHalf), im = (x[2] + x[6]) * V (sqrtHalf);
        const V difference0 = twice0 + twice0, difference2 = twice2 + twice2;
        const V difference1 = (re - im) + (re - im), difference3 = -((re + im) + (re + im));
        x[0] = sum0 + difference0;
        x[4] = sum0 - difference0;
        x[1] = sum1 + difference1;
        x[5] = sum1 - difference1;
        x[2] = sum2 + difference2;
        x[6] = sum2 - difference2;
        x[3] = sum3 + difference3;
        x[7] = sum3 - difference3;
    }
};

/** What a radix-4 step of even length does with its middle bin: four real values turned by 0, 1/8, 2/8 and 3/8 of a
    circle give two complex bins, packed as re, im, re, im. */
template <typename V>
inline void middleForward (V (&x)[4])
{
    // The input 1, 0, 0, 0 gives 1, 0, 1, 0, and middleBackward() returns 4, 0, 0, 0 from it.
    const V difference = (x[1] - x[3]) * V (sqrtHalf), sum = (x[1] + x[3]) * V (sqrtHalf);
    const V first = x[0], third = x[2];
    x[0] = first + difference;
    x[1] = -(third + sum);
    x[2] = first - difference;
    x[3] = third - sum;
}

template <typename V>
inline void middleBackward (V (&x)[4])
{
    // The factor sqrtHalf meets the one from middleForward() and makes 1/2, which cancels the
    // doubling from adding two bins.
    const V re = (x[0] - x[2]) * V (sqrtHalf), im = (x[1] + x[3]) * V (sqrtHalf);
    const V first = x[0] + x[2], third = x[3] - x[1];
    x[0] = first + first;
    x[1] = (re - im) + (re - im);
    x[2] = third + third;
    x[3] = -((re + im) + (re + im));
}

/** The transform of a few complex values, in place. */
template <int radix, typename V>
inline void forward (Complex<V> (&z)[radix])
{
    // Only 2, 4 and the odd radices fit here: in the last branch an even radix would read
    // re[radix], one past the end.
    if constexpr (radix == 2)
    {
        const Complex<V> difference = z[0] - z[1];
        z[0] = z[0] + z[1];
        z[1] = difference;
    }
    else if constexpr (radix == 4)
    {
        const Complex<V> even = z[0] + z[2], odd = z[1] + z[3], difference = z[0] - z[2], turned = z[1] - z[3];
        z[0] = even + odd;
        // This is difference - i * turned; z[3] is difference + i * turned. Multiplying by i only
        // swaps parts and changes a sign, so no product is needed.
        z[1] = { difference.re + turned.im, difference.im - turned.re };
        z[2] = even - odd;
        z[3] = { difference.re - turned.im, difference.im + turned.re };
    }
    else
    {
        // An odd radix costs no more as the transforms of the real and of the imaginary parts.
        V re[radix], im[radix];

        for (int i = 0; i < radix; ++i)
        {
            re[i] = z[i].re;
            im[i] = z[i].im;
        }

        RealButterfly<radix>::forward (re);
        RealButterfly<radix>::forward (im);
        z[0] = { re[0], im[0] };

        for (int i = 1; i <= radix / 2; ++i)
        {
            z[i] = { re[2 * i - 1] - im[2 * i], re[2 * i] + im[2 * i - 1] };
            z[radix - i] = { re[2 * i - 1] + im[2 * i], im[2 * i - 1] - re[2 * i] };
        }
    }
}

// Swapping re and im before and after turns exp (-i w t) into exp (+i w t), so the result is the
// inverse times the radix.
template <int radix, typename V>
inline void backward (Complex<V> (&z)[radix])
{
    for (auto& value : z)
        value = swapped (value);

    forward<radix> (z);

    for (auto& value : z)
        value = swapped (value);
}

} // namespace fftButterflies
