#pragma once

// Kinds of characters in all alphabets, whatever language this machine is set to.

namespace engine {

bool IsLetterOrDigit(char16_t unit);
bool IsCombining(char16_t unit);  // it stands above, below or around the letter before it
char16_t ToLower(char16_t unit);

}  // namespace engine
