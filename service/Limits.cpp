/*
 * Limits what a request may hold and makes foreign text fit for a terminal. ReadQuestion goes from
 * cheap to costly: it compares the length, estimates the number of values from the raw text,
 * parses it, and then has CheckSize walk through the result. Whatever goes beyond the measure of
 * its path ends in a Refusal.
 */
#include "service/Limits.h"

#include "engine/base/Text.h"
#include "game/backend/Accounts.h"
#include "game/backend/Support.h"
#include "service/Service.h"

namespace service {

const std::map<std::string_view, Measure>& Measures() {
    // An entry changes only what it names; SaveProgressCopy, for instance, keeps the usual depth
    // of 20 and 1000 entries.
    static const std::map<std::string_view, Measure> measures{
        {"", {}},
        {backend::UserSettingsCreate.path, {.kilobytes = 1024, .depth = 30}},
        {backend::UserSettingsPatch.path, {.kilobytes = 1024, .depth = 30}},
        {backend::SaveProgressCopy.path, {.kilobytes = 1024}},
        {backend::UserSupportConversationsSubmit.path, {.kilobytes = 1024}},
        {"/collect/", {.kilobytes = 256}},
        {crashesPath, {.kilobytes = 2048}},
    };
    return measures;
}

Measure MeasureOf(std::string_view path) {
    // Only the exact path is found. Something below "/collect/" gets the usual measure unless the
    // caller asks with that key itself.
    const auto known = Measures().find(path);
    return known == Measures().end() ? Measure() : known->second;
}

// valuesLeft is one count for the whole tree, passed on by reference, so many small lists use it
// up just as one large one does. The outermost value has depth 0; in {"a.b.c": 1} the 1 has depth
// 0 + 1 + 2 = 3.
static void CheckDepth(const Json& value, const Measure& most, int depth, int& valuesLeft) {
    const auto& entries = value.Entries();
    const auto& items = value.Items();
    if (depth > most.depth || std::max(entries.size(), items.size()) > static_cast<size_t>(most.entries) ||
        --valuesLeft < 0)
        throw Refusal(ReturnCode::ValidationError, "This is more than a game asks");
    for (auto& item : items) CheckDepth(item, most, depth + 1, valuesLeft);
    for (auto& [key, entry] : entries)
        CheckDepth(entry, most, depth + 1 + static_cast<int>(std::ranges::count(key, '.')), valuesLeft);
}

void CheckSize(const Json& value, const Measure& most) {
    int valuesLeft = mostValues;
    CheckDepth(value, most, 0, valuesLeft);
}

// Counts commas and opening brackets outside of strings. A value brings at most one comma before
// it and one bracket of its own: [1,2] has three values and two signs. This is a rough upper bound
// of 60,000 signs; CheckDepth counts exactly.
bool MayBeRead(std::string_view text) {
    int signs = 0;  // no more than two for each value
    bool isInString = false;
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (c == '"') isInString = !isInString;
        // Skips the escaped character, or else \" would seem to end the string.
        if (c == '\\') ++i;
        signs += !isInString && (c == ',' || c == '[' || c == '{');
    }
    return signs <= 2 * mostValues;
}

Json ReadQuestion(std::string_view path, const std::string& text) {
    const Measure most = MeasureOf(path);
    // A shift by 10 makes bytes of kilobytes: 64 are 65,536, and a text of just that length still
    // passes.
    if (text.size() > static_cast<size_t>(most.kilobytes) << 10 || !MayBeRead(text))
        throw Refusal(ReturnCode::ValidationError, "This is longer than what a game asks");
    auto question = JsonSerializer::ParseText(text);
    if (!question || !question->IsObject())
        throw Refusal(ReturnCode::InvalidOrMissingDataInBody, "This is no JSON object");
    CheckSize(*question, most);
    return std::move(*question);
}

void CheckRoom(const Service& service) {
    if (!service.HasRoom()) throw Refusal(ReturnCode::UnexpectedError, "The disk is nearly full");
}

// Replaces each unwanted character by one blank, in UTF-16, where each of those looked for is a
// single unit. Tabs and carriage returns become blanks too; only the line feed is spared.
std::string PlainText(std::string_view text) {
    std::u16string plain = engine::ToUtf16(text);
    std::ranges::replace_if(
        plain,
        [](char16_t c) {
            const bool isControl = (c < ' ' && c != '\n') || (c >= 0x7F && c < 0xA0);
            const bool turnsText = (c >= 0x202A && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069);
            const bool isBroken = c == 0xFFFD;  // it would take three bytes in place of one
            return isControl || turnsText || isBroken;
        },
        u' ');
    return engine::ToUtf8(plain);
}

std::string PlainLine(std::string_view text) {
    std::string line = PlainText(text);
    std::ranges::replace(line, '\n', ' ');
    return line;
}

}  // namespace service
