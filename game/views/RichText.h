#pragma once

// The markup of rich texts: <tag>…</tag> names the style of what stands between, and tags nest. Names are letters,
// digits and underscores; there are no attributes. Anything else in angle brackets is plain text. Badly nested tags
// never stop a text from showing.

#include "game/ui/Text.h"

namespace views {

struct SplitTextEntry {
    std::string Text;
    std::vector<std::string> Tags;  // open at this run, outermost first
    friend bool operator==(const SplitTextEntry&, const SplitTextEntry&) = default;
};
using SplitText = std::vector<std::vector<SplitTextEntry>>;  // lines of runs

// An empty line holds an empty run, so that it keeps its height.
SplitText GetSplitText(std::string_view text, bool* hasErrors = nullptr);

struct CharacterWithSize {
    char16_t Character;
    float Size;
};
// All characters, those of the tags too. `sizeOf` tells the size under an innermost tag; an empty one is no tag.
std::vector<CharacterWithSize> GetSplitTextWithSizes(std::string_view text,
                                                     const std::function<float(const std::string& tag)>& sizeOf);

// What a line breaks between: characters, but tags and pictures as a whole.
struct TokenWithSize {
    enum class Kind { Tag, Character, Newline, Space, Dash };
    Kind kind;
    size_t StartIndex, EndIndex;  // both inclusive
    float Width, Height;
};
std::vector<TokenWithSize> SplitIntoTokens(const std::vector<CharacterWithSize>& characters, ui::UIFont& font);

// The text with the line breaks that let it fill the area best: high enough, in few lines, and without overflowing.
// Forty scales of the text are tried for it.
std::string WrapRichText(const std::vector<CharacterWithSize>& characters, Vec2 area, ui::UIFont& font);

}  // namespace views
