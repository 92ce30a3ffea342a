#include <clocale>
#include <cstring>
#include <wctype.h>

// The linker puts the functions below in the place of the system's, which follow the player's language.

static locale_t anywhere()
{
    static const auto all = newlocale (LC_CTYPE_MASK, "C.UTF-8", nullptr),
                      latin = newlocale (LC_CTYPE_MASK, "C", nullptr); // some hosts bring languages of their own
    return all != nullptr ? all : latin;
}

// JUCE asks for capitals when it compares names. In a Turkish host that makes "İ" of "i", and the "HTinZmin" of an
// amplifier isn't found as "HTInZmin".
extern "C" wint_t __wrap_towupper (wint_t letter) { return towupper_l (letter, anywhere()); }
extern "C" wint_t __wrap_towlower (wint_t letter) { return towlower_l (letter, anywhere()); }

// JUCE can only read what the system says in English.
extern "C" char* __wrap_strerror (int error) { return strerror_l (error, anywhere()); }
