#pragma once

// Thai, Hindi and others write marks above, below and around a letter, and make one of several. Texts that are laid out
// character by character have each such group joined first, into one character of a private area; a font draws it by its own
// rules.

namespace engine {

std::u16string JoinLetters(std::u16string_view text);
std::u32string_view LettersOf(char32_t joined);  // empty for other characters

}  // namespace engine
