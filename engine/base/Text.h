#pragma once

namespace engine {

// Text is UTF-8; rules that count or compare UTF-16 units convert it. What is broken becomes U+FFFD.
std::u16string ToUtf16(std::string_view text);
std::string ToUtf8(std::u16string_view text);
// An emoji has two of these units. The whole character at its first, 0 at its second.
char32_t CharacterAt(std::u16string_view text, size_t index);

// Whole characters only, so that no cut leaves a broken one.
std::string FirstCharacters(std::string_view text, int count);
void RemoveLastCharacter(std::string& text);

}  // namespace engine
