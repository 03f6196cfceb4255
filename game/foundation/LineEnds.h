#pragma once

// Where lines of Japanese, Chinese and Thai may end. These have no blanks, so any character may be the last of a
// line, but for a few: no line begins with a full stop, and none ends with an opening bracket.

#include "engine/base/LetterGroups.h"

namespace foundation {

struct LineEndRules {
    std::u16string_view noLineStart, noLineEnd, noSplit;  // the last: neither before nor behind them
    bool MayEndBetween(char16_t last, char16_t next) const {
        return !noLineEnd.contains(last) && !noLineStart.contains(next) && !noSplit.contains(last) &&
               !noSplit.contains(next);
    }
};

inline constexpr LineEndRules chineseLineEnds{u"!%),.:;?]}¢°·’'\"†‡›℃∶、。〃〆〕〗〞﹚﹜！＂％＇），．：；？］｝～",
                                              u"$(£¥·‘\"〈《「『【〔〖〝﹙﹛＄（．［｛￡￥", u""};
inline constexpr LineEndRules japaneseLineEnds{
    u")]"
    u"｝〕〉》」』】〙〗〟’\"｠»ヽヾーァィゥェォッャュョヮヵヶぁぃぅぇぉっゃゅょゎゕゖㇰㇱㇲㇳㇴㇵㇶㇷㇸㇹㇺㇻㇼㇽ"
    u"ㇾㇿ々〻‐゠–〜?？!！‼⁇⁈⁉・、:;,。.",
    u"([｛〔〈《「『【〘〖〝‘\"｟«", u"—ー…‥〳〴〵"};

inline constexpr LineEndRules thaiLineEnds{u"ะาำๅๆฯ", u"เแโใไ", u""};

// No syllable of Thai ends with the first of these marks, and none begins with a letter that has the last: it is not spoken.
inline bool IsInSyllable(char16_t last, char16_t next) {
    const auto has = [](char16_t letter, std::u32string_view marks) {
        return engine::LettersOf(letter).find_first_of(marks) != std::u32string_view::npos;
    };
    return has(last, U"\u0E31\u0E37\u0E47") || has(next, U"\u0E4C");
}

// Where a phrase of Japanese ends: seen by nobody, but a line may end there.
inline constexpr char16_t phraseEnd = u'\u200B';

// Without the marks of both: for texts that leave the game, and for those that the player may change.
inline std::string WithoutLineEnds(std::string text) {
    for (std::string_view mark : {"\u200B", "\r"})
        for (size_t at; (at = text.find(mark)) != text.npos;) text.erase(at, mark.size());
    return text;
}

// Of a text in any language that has no better place to end the line, as far as it is written: how many of its last
// characters move to the next line together with `next`. 0 also if they would be all of the line.
inline size_t CharactersBeforeLineEnd(std::u16string_view line, char16_t next) {
    for (size_t moved = 0; moved < line.size(); ++moved, next = line[line.size() - moved])
        if (const char16_t last = line[line.size() - moved - 1];
            japaneseLineEnds.MayEndBetween(last, next) && chineseLineEnds.MayEndBetween(last, next) &&
            thaiLineEnds.MayEndBetween(last, next) && !IsInSyllable(last, next))
            return moved;
    return 0;
}

}  // namespace foundation
