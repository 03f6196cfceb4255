#pragma once

namespace engine {

// Text is UTF-8; rules that count or compare UTF-16 units convert it. What is broken becomes U+FFFD.
std::u16string ToUtf16(std::string_view text);
std::string ToUtf8(std::u16string_view text);

// Whole characters only, so that no cut leaves a broken one.
std::string FirstCharacters(std::string_view text, int count);
void RemoveLastCharacter(std::string& text);

}  // namespace engine
