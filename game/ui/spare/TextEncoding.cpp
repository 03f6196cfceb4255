/*
 * Reads and writes colour codes in texts, in two notations. ParseSymbol knows [RRGGBB] and [-],
 * and StripSymbols walks a text with its help, skipping the length it returns. CreateSymbolList is
 * independent of both and cuts a text by codes whose first character names their kind. The
 * remaining methods turn colours into hex digits.
 */
#include "game/ui/spare/TextEncoding.h"

namespace ui {

Color UITextEncoding::ParseColor(std::string_view text, size_t offset) {
    auto part = [&](size_t at) {
        // Digits beyond the end of the text read as F, so an empty text gives white.
        auto digit = [&](size_t i) { return i < text.size() ? UIMath::HexToDecimal(text[i]) : 15; };
        // The factor is 1/255: "80" is 128 and becomes about 0.502.
        return static_cast<float>(digit(at) * 16 + digit(at + 1)) * 0.003921569f;
    };
    return {part(offset), part(offset + 2), part(offset + 4), 1};
}

int UITextEncoding::ParseSymbol(std::string_view text, size_t index, std::vector<Color>* colors) {
    // The shortest code, [-], takes three characters.
    if (index + 2 >= text.size()) return 0;
    if (text[index + 1] == '-') {
        if (text[index + 2] != ']') return 0;
        if (colors && colors->size() > 1) colors->pop_back();
        return 3;
    }
    if (index + 7 >= text.size() || text[index + 7] != ']') return 0;
    if (colors) {
        Color color = ParseColor(text, index + 1);
        // The code carries no alpha, so the colour takes it from the one it is stacked on.
        if (!colors->empty()) color.a = colors->back().a;
        colors->push_back(color);
    }
    return 8;
}

std::string UITextEncoding::StripSymbols(std::string_view text) {
    std::string result;
    for (size_t i = 0; i < text.size();) {
        if (text.substr(i, 2) == "\\n") {
            result += '\n';
            i += 2;
        } else if (const int length = text[i] == '[' ? ParseSymbol(text, i) : 0) {
            i += length;
        } else {
            result += text[i++];
        }
    }
    return result;
}

std::string UITextEncoding::EncodeColor(const Color& color) {
    // The shift drops the alpha byte: FF8000FF becomes FF8000. The unsigned cast keeps a set top
    // bit from being dragged along as a sign.
    return UIMath::DecimalToHex(static_cast<int>(static_cast<uint32_t>(UIMath::ColorToInt(color)) >> 8));
}

std::string UITextEncoding::ColorToString(const Color& color) {
    const auto within = [](float channel) { return std::clamp(channel, 0.f, 1.f); };
    const Color clamped{within(color.r), within(color.g), within(color.b), within(color.a)};
    return fmt::format("{:08X}", static_cast<uint32_t>(UIMath::ColorToInt(clamped)));
}

// Blocks refer to the text by position and exclude brackets and kind: "a[#FF0000]b" gives Text at
// 0 of length 1, SetColor at 3 of length 6 and Text at 10 of length 1.
std::vector<UITextEncoding::Block> UITextEncoding::CreateSymbolList(std::string_view text) {
    std::vector<Block> blocks;
    size_t start = 0;
    while (true) {
        const size_t open = text.find('[', start);
        if (open == text.npos) {
            if (start < text.size())
                blocks.push_back({SymbolType::Text, static_cast<int>(start), static_cast<int>(text.size() - start)});
            return blocks;
        }
        // Pushed even when empty, so a code always follows a Text block, possibly of length 0.
        blocks.push_back({SymbolType::Text, static_cast<int>(start), static_cast<int>(open - start)});
        const char kind = open + 1 < text.size() ? text[open + 1] : 0;
        const size_t close = text.find(']', open + 2);
        const SymbolType type = kind == '#'   ? SymbolType::SetColor
                                : kind == 'i' ? SymbolType::Italic
                                : kind == '@' ? SymbolType::Sprite
                                              : SymbolType::Unknown;
        // The rest of the text gets no block, also when the closing bracket is missing.
        if (type == SymbolType::Unknown || close == text.npos) return blocks;
        blocks.push_back({type, static_cast<int>(open + 2), static_cast<int>(close - open - 2)});
        start = close + 1;
    }
}

}  // namespace ui
