/*
 * Rewrites text from reading order into the order in which it is drawn from left to right. Vowel
 * marks go first, then Arabic letters get their joined forms, then the text is cut into runs of
 * one direction, and those read to the left are reversed. Joining has to come before reversing, as
 * it looks at the neighbours in reading order.
 */
#include "game/accounts/RightToLeft.h"

#include <algorithm>
#include <cctype>
#include <vector>

namespace accounts {

namespace {

enum class Direction { None, Left, Right };  // towards which it is read

Direction DirectionOf(char16_t unit) {
    // Has to be tested first: these digits lie inside the range below, but are read to the right.
    if ((unit >= 0x0660 && unit <= 0x0669) || (unit >= 0x06F0 && unit <= 0x06F9)) return Direction::Right;  // digits
    // The forms that Joined puts in fall into these ranges too, so joined letters still count as
    // read to the left.
    if ((unit >= 0x0590 && unit < 0x0900) || (unit >= 0xFB1D && unit < 0xFE00) || (unit >= 0xFE70 && unit < 0xFEFF))
        return Direction::Left;
    // 0xD7 and 0xF7 are the multiplication and division signs among the Latin letters. Surrogates
    // count as letters here, so their pairs are never reversed.
    const bool isLetter = unit >= 0xC0 && (unit < 0x2000 || unit >= 0x2C00) && unit != 0xD7 && unit != 0xF7;
    return isLetter || (unit < 0x80 && std::isalnum(unit)) ? Direction::Right : Direction::None;
}

// If these stayed in, they would stand between two letters and break the join, since FormsOf knows
// no forms for them.
bool IsVowelMark(char16_t unit) {
    return (unit >= 0x0591 && unit <= 0x05BD) || (unit >= 0x064B && unit <= 0x065F) || unit == 0x0670;
}

// Each letter has one, two or four forms, one behind the other: alone, at the end, at the beginning, in the middle.
struct Forms {
    char16_t first = 0;
    int count = 0;
};
Forms FormsOf(char16_t letter) {
    constexpr std::pair<char16_t, Forms> others[] = {{0x067E, {0xFB56, 4}}, {0x0686, {0xFB7A, 4}},
                                                     {0x0698, {0xFB8A, 2}}, {0x06A9, {0xFB8E, 4}},
                                                     {0x06AF, {0xFB92, 4}}, {0x06CC, {0xFBFC, 4}}};
    for (auto& [other, forms] : others)  // of Persian
        if (other == letter) return forms;
    // Letters and forms are in the same order, so the forms of those before tell where a letter's own begin.
    struct Range {
        char16_t firstLetter, firstForm;
        // One digit for each letter from firstLetter on: how many forms it has.
        std::string_view counts;
    };
    constexpr Range ranges[] = {{0x0621, 0xFE80, "12222424244444222244444444"}, {0x0641, 0xFED1, "4444444224"}};
    for (auto& [firstLetter, firstForm, counts] : ranges) {
        if (letter < firstLetter || letter >= firstLetter + counts.size()) continue;
        const size_t index = letter - firstLetter;
        char16_t first = firstForm;
        // For 0x0628 the index is 7, the counts before it add up to 15, and its forms begin at
        // 0xFE80 + 15 = 0xFE8F.
        for (const char count : counts.substr(0, index)) first += count - '0';
        return {first, counts[index] - '0'};
    }
    return {};
}

std::u16string Joined(std::u16string_view text) {
    constexpr char16_t lam = 0x0644;
    constexpr std::u16string_view alefs = u"\u0622\u0623\u0625\u0627";  // one sign together with a lam before them
    std::u16string joined;
    bool isHeld = false;  // by the letter before
    for (size_t i = 0; i < text.size(); ++i) {
        Forms forms = FormsOf(text[i]);
        const char16_t next = i + 1 < text.size() ? text[i + 1] : 0;
        if (const size_t alef = alefs.find(next); text[i] == lam && next && alef != alefs.npos) {
            // The alefs stand in the order of their signs, two forms each: 0x0627 is at 3, which
            // gives 0xFEFB. The alef itself is then skipped.
            forms = {static_cast<char16_t>(0xFEF5 + 2 * alef), 2};
            ++i;
        }
        // Only a letter with four forms reaches on to the next, and only if that one has a form to
        // be joined by.
        const bool holds = forms.count == 4 && FormsOf(next).count > 1;
        // The offset is 0 alone, 1 at the end, 2 at the beginning, 3 in the middle. Three times
        // 0x0628 gives 0xFE91, 0xFE92, 0xFE90.
        joined += forms.count == 0 ? text[i]
                                   : static_cast<char16_t>(forms.first + (forms.count > 1 ? isHeld + 2 * holds : 0));
        isHeld = holds;
    }
    return joined;
}

}  // namespace

std::u16string InDrawnOrder(std::u16string_view text) {
    if (std::ranges::none_of(text, [](char16_t unit) { return DirectionOf(unit) == Direction::Left; }))
        return std::u16string(text);
    std::u16string letters(text);
    std::erase_if(letters, IsVowelMark);
    letters = Joined(letters);

    std::vector<Direction> directions;
    for (const char16_t unit : letters) directions.push_back(DirectionOf(unit));
    const auto strong = std::ranges::find_if(directions, [](Direction one) { return one != Direction::None; });
    // Vowel marks count as read to the left, so a text with no other such sign may have nothing
    // left that has a direction.
    const Direction whole = strong == directions.end() ? Direction::Right : *strong;
    // What has no direction goes with its neighbours if they agree, else with the whole.
    for (size_t i = 0; i < directions.size(); ++i) {
        if (directions[i] != Direction::None) continue;
        size_t end = i;
        while (end < directions.size() && directions[end] == Direction::None) ++end;
        const Direction before = i > 0 ? directions[i - 1] : whole,
                        after = end < directions.size() ? directions[end] : whole;
        std::fill(directions.begin() + i, directions.begin() + end, before == after ? before : whole);
    }
    std::u16string drawn;
    for (size_t i = 0, end = 0; i < letters.size(); i = end) {
        while (end < letters.size() && directions[end] == directions[i]) ++end;
        std::u16string part = letters.substr(i, end - i);
        if (directions[i] == Direction::Left) std::ranges::reverse(part);
        // With X and Y read to the left, "XY 12" has the runs "XY " and "12", and becomes "12 YX".
        drawn = whole == Direction::Left ? part + drawn : drawn + part;
    }
    return drawn;
}

}  // namespace accounts
