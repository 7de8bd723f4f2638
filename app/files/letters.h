// Recognises letters and digits in any script.
#pragma once

#include <unicode/uchar.h>

namespace app {

inline bool is_letter(char32_t c) {
    return u_hasBinaryProperty(UChar32(c), UCHAR_ALPHABETIC);
}
// Includes fractions, and the numerals of scripts that have their own.
inline bool is_number(char32_t c) {
    return U_GET_GC_MASK(UChar32(c)) & U_GC_N_MASK;
}

}  // namespace app
