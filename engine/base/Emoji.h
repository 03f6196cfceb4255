#pragma once

// Some emoji are written as several signs: a family, a flag, a hand with the colour of its skin. Texts that are laid out
// character by character have each of them joined first, into one character of a private plane. A font draws it as the
// one picture that it stands for, or as its first sign if it has none.

namespace engine {

std::u16string JoinEmoji(std::u16string_view text);
std::u32string_view SignsOf(char32_t joined);     // empty for other characters
size_t CountLastSigns(std::u16string_view text);  // of its last emoji or character

}  // namespace engine
