#pragma once

// Labels put one character after the other, from left to right. Names in Hebrew and Arabic are brought into that order
// first, and Arabic letters into the form that joins them to their neighbours:
//
//     label.SetText(ToUtf8(InDrawnOrder(ToUtf16(name))));
//
// Numbers and words in other scripts within such a name keep their own direction. Vowel marks are left out.

#include <string>
#include <string_view>

namespace accounts {

std::u16string InDrawnOrder(std::u16string_view text);

}  // namespace accounts
