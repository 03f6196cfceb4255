#include "Phrases.h"

#include <unicode/brkiter.h>

#include <memory>

#include "Files.h"

namespace {

bool IsOneOf(std::u16string_view signs, char16_t sign) { return signs.find(sign) != signs.npos; }
bool IsHiragana(char16_t sign) { return sign >= u'ぁ' && sign <= u'ん'; }
bool IsKatakana(char16_t sign) { return sign >= u'ァ' && sign <= u'ー'; }
bool IsKanji(char16_t sign) { return sign >= u'々' && sign <= u'鿿' && !IsHiragana(sign) && !IsKatakana(sign); }

// The dictionary ends phrases within words too, such as くだ|さい, しま|しょう or 受|信箱. A phrase begins where kanji or
// katakana follow other signs, and with hiragana only behind a particle or for what can be done:
// ダウンロード|できません.
bool BeginsPhrase(const icu::UnicodeString& text, int at) {
    const char16_t last = text[at - 1], next = text[at];
    if (IsKanji(next)) return !IsKanji(last) && !IsOneOf(u"えきぎけげしせちびべみめりれ", last);  // 受け|取る
    if (!IsHiragana(next) || IsOneOf(u"おご", next) || text.tempSubString(at, 2) == u"でき") return true;
    const bool isInWord = IsHiragana(last) || IsKatakana(last) || IsKanji(last);
    const auto start = text.tempSubString(at, 2);
    return (!isInWord || IsOneOf(u"がてでとにのはへもを", last)) && start != u"しょ" && start != u"すね";
}

std::string Marked(const std::string& text) {
    UErrorCode error = U_ZERO_ERROR;
    static const std::unique_ptr<icu::BreakIterator> phrases(
        icu::BreakIterator::createLineInstance(icu::Locale("ja@lw=phrase"), error));
    if (!phrases) Fail(std::string("Phrases can't be found: ") + u_errorName(error));
    const auto whole = icu::UnicodeString::fromUTF8(text);
    phrases->setText(whole);
    // Not beside letters and signs of ours, such as "{0}" or what a colour begins with, unless a sentence begins there.
    auto isJapanese = [&](int at) { return whole[at] >= 0x3000; };
    auto beginsSentence = [&](int at) { return whole[at] == u'{' && IsOneOf(u"。！？：", whole[at - 1]); };
    // A number that is filled in, behind a particle: コインを|{0}枚, but レベル{0} and あと{0}日.
    auto beginsNumber = [&](int at) {
        return whole[at] == u'{' && u_isdigit(whole[at + 1]) && IsOneOf(u"がでとにのはへもを", whole[at - 1]) &&
               !whole.tempSubString(0, at).endsWith(u"あと");
    };
    icu::UnicodeString marked;
    int start = 0;
    for (int end = phrases->next(); end != icu::BreakIterator::DONE; end = phrases->next()) {
        if (IsOneOf(u"おご", whole[end - 1]) && end < whole.length() && !IsHiragana(whole[end]))
            --end;  // お|庭: its prefix
        if (end == start) continue;
        marked.append(whole, start, end - start);
        if (end < whole.length() && isJapanese(end - 1) &&
            (isJapanese(end) || beginsSentence(end) || beginsNumber(end)) && BeginsPhrase(whole, end))
            marked.append(char16_t(0x200B));
        start = end;
    }
    std::string result;
    return marked.toUTF8String(result);
}

}  // namespace

std::string MarkPhrases(std::string translations) {
    const std::string begin = "\"JA\": ";
    for (size_t at = 0; (at = translations.find(begin, at)) != translations.npos;) {
        at += begin.size();
        const bool isList = translations[at] == '[';  // one of which is said
        if (isList) at = translations.find_first_not_of(" \n", at + 1);
        while (at < translations.size() && translations[at] == '"') {
            const size_t start = at + 1;
            size_t end = start;
            while (end < translations.size() && translations[end] != '"') end += translations[end] == '\\' ? 2 : 1;
            const std::string marked = Marked(translations.substr(start, end - start));
            translations.replace(start, end - start, marked);
            at = start + marked.size() + 1;
            if (isList) at = translations.find_first_not_of(", \n", at);
        }
    }
    return translations;
}
