#pragma once

// Labels put one character after the other, from left to right. Lines with Hebrew and Arabic are brought into that order
// first, and Arabic letters into the form that joins them to their neighbours; labels do it by themselves. Vowel marks are
// left out.

#include <string>
#include <string_view>

namespace foundation {

// Where a paragraph goes on in a new line. It reads from the side from which its first letter does.
inline constexpr char16_t wrap = u'\u2028';

// Begins a paragraph that reads from the left although its first word does not, such as one with a Hebrew name.
inline constexpr char16_t fromTheLeft = u'\u200E';

std::u16string InDrawnOrder(std::u16string_view text);  // its lines all end with \n
bool ReadsFromTheRight(std::u16string_view paragraph);

}  // namespace foundation
