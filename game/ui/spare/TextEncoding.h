#pragma once

// Colour codes inside texts: [FF8000] colours what follows, [-] goes back to the colour before. Labels show them as
// they are; whoever takes texts with codes strips them, or reads them here.

#include "game/ui/UIMath.h"

namespace ui {

struct UITextEncoding {
    enum class SymbolType { Unknown, Text, SetColor, Sprite, Italic };
    struct Block {
        SymbolType type;
        int startIndex, length;
        friend bool operator==(const Block&, const Block&) = default;
    };

    static Color ParseColor(std::string_view text, size_t offset);  // RRGGBB
    // The length of the code that begins at an opening bracket, 0 if it is none. Its colour goes onto the stack, whose
    // first entry stays.
    static int ParseSymbol(std::string_view text, size_t index, std::vector<Color>* colors = nullptr);
    static std::string StripSymbols(std::string_view text);  // also turns \n, written with two characters, into a line
    static std::string EncodeColor(const Color& color);
    static std::string ColorToString(const Color& color);  // RRGGBBAA, as templates and settings write it
    // Cuts a text into plain runs and the codes [#RRGGBB], [i…] and [@sprite]; ends at a code of another kind.
    static std::vector<Block> CreateSymbolList(std::string_view text);
};

}  // namespace ui
