#pragma once

// Labels put one character after the other, from left to right. Lines with Hebrew and Arabic are brought into that order
// first, and Arabic letters into the form that joins them to their neighbours; labels do it by themselves. Vowel marks are
// left out.

#include <string>
#include <string_view>

namespace foundation {

std::u16string InDrawnOrder(std::u16string_view text);  // each line on its own

}  // namespace foundation
