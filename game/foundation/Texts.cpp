#include "game/foundation/Texts.h"

#include <farmhash.h>

#include "engine/base/Digest.h"
#include "engine/base/Text.h"
#include "game/foundation/Logging.h"

namespace foundation {

std::string CreateMd5(std::string_view text) {
    std::string ascii;
    for (char16_t unit : ToUtf16(text)) ascii += unit < 0x80 ? static_cast<char>(unit) : '?';
    std::string digest = ToHex(Md5(ascii));
    for (char& c : digest) c = static_cast<char>(std::toupper(static_cast<unsigned char>(c)));
    return digest;
}

// Of all scripts: on a Japanese keyboard the space bar types the last one.
static constexpr std::array<std::string_view, 25> whiteSpace{
    " ",      "\t",     "\n",     "\v",     "\f",     "\r",     "\u0085", "\u00A0", "\u1680",
    "\u2000", "\u2001", "\u2002", "\u2003", "\u2004", "\u2005", "\u2006", "\u2007", "\u2008",
    "\u2009", "\u200A", "\u2028", "\u2029", "\u202F", "\u205F", "\u3000"};

std::string_view Trim(std::string_view text) {
    for (size_t before = 0; before != text.size();) {
        before = text.size();
        for (auto space : whiteSpace) {
            while (text.starts_with(space)) text.remove_prefix(space.size());
            while (text.ends_with(space)) text.remove_suffix(space.size());
        }
    }
    return text;
}

std::string StripEmojis(std::string_view text) {
    std::u16string units = ToUtf16(text);
    std::erase_if(units, [](char16_t unit) { return unit >= 0xD800 && unit < 0xE000; });
    return ToUtf8(units);
}

std::string Shortened(std::string_view text, int mostCharacters) {
    std::string first = FirstCharacters(text, mostCharacters);
    return first == text ? first : first + "...";
}

std::string ToConcatenatedString(const std::vector<std::string>& parameters, int maxLength) {
    std::string text = fmt::format("{}", fmt::join(parameters, ","));
    if (maxLength <= 0 || FirstCharacters(text, maxLength).size() == text.size()) return text;
    return FirstCharacters(text, maxLength - 4) + "...";
}

std::string UnescapeUnicodeSequences(std::string_view text) {
    std::u16string units = ToUtf16(text), result;
    for (size_t i = 0; i < units.size(); ++i) {
        const bool isMarked = i + 5 < units.size() && units[i] == u'\\' && units[i + 1] == u'u';
        const std::string four = isMarked ? ToUtf8(units.substr(i + 2, 4)) : "";
        const std::string_view digits = Trim(four);
        const char* const end = digits.data() + digits.size();
        unsigned code = 0;
        const bool isSequence = !digits.empty() && std::from_chars(digits.data(), end, code, 16).ptr == end;
        result += isSequence ? static_cast<char16_t>(code) : units[i];
        if (isSequence) i += 5;
    }
    return ToUtf8(result);
}

std::string UrlEncode(std::string_view text, std::string_view alsoPlain) {
    std::string encoded;
    for (const char c : text) {
        const auto byte = static_cast<unsigned char>(c);
        const bool isPlain = (byte < 0x80 && std::isalnum(byte)) || std::string_view("-_.~").contains(c);
        encoded += isPlain || alsoPlain.contains(c) ? std::string(1, c) : fmt::format("%{:02X}", byte);
    }
    return encoded;
}

std::string UrlDecode(std::string_view text) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        unsigned char byte = 0;
        if (text[i] == '%' && i + 2 < text.size() &&
            std::from_chars(&text[i + 1], &text[i + 1] + 2, byte, 16).ptr == &text[i + 1] + 2) {
            result += static_cast<char>(byte);
            i += 2;
        } else {
            result += text[i];
        }
    }
    std::ranges::replace(result, '+', ' ');
    return result;
}

std::map<std::string, std::string> ParseQueryParams(std::string_view address) {
    if (const size_t start = address.find('?'); start != address.npos) address.remove_prefix(start + 1);
    std::map<std::string, std::string> parameters;
    for (bool isLast = false; !isLast;) {
        const size_t end = address.find('&');
        const std::string_view part = address.substr(0, end);
        const size_t equals = part.find('=');
        const bool isNew = parameters
                               .emplace(UrlDecode(part.substr(0, equals)),
                                        equals == part.npos ? std::string() : UrlDecode(part.substr(equals + 1)))
                               .second;
        if (!isNew) throw std::invalid_argument("an address with a parameter twice");
        isLast = end == address.npos;
        if (!isLast) address.remove_prefix(end + 1);
    }
    return parameters;
}

std::optional<std::map<std::string, std::string>> Base64StringToDictionary(std::string_view data) {
    const std::string_view packed = Trim(data);
    const auto decoded = packed.size() % 4 == 0 ? FromBase64(packed) : std::nullopt;  // else it was cut short
    if (!decoded) {
        Log::Error("RuntimeTools",
                   "StringExtensions::Base64StringToDictionary - Failed to Convert String. It looks like the string is "
                   "not Base64 format. Length {}",
                   data.size());
        return std::nullopt;
    }
    Log::Info("RuntimeTools", "A receipt has been decoded");
    std::string text = *decoded;
    std::erase_if(text, [](char c) { return std::string_view("{}\" \t\r\n").contains(c); });
    std::map<std::string, std::string> entries;
    for (std::string_view rest = text; !rest.empty();) {
        const std::string_view part = rest.substr(0, rest.find(';'));
        rest.remove_prefix(std::min(part.size() + 1, rest.size()));
        if (part.empty()) continue;
        const size_t equals = part.find('=');
        if (equals == part.npos || !entries.emplace(part.substr(0, equals), part.substr(equals + 1)).second) {
            Log::Error("RuntimeTools", "A receipt has an entry twice, or one without a value");
            return std::nullopt;
        }
    }
    return entries;
}

uint64_t Fingerprint64(std::string_view guid) { return util::Fingerprint64(guid.data(), guid.size()); }

}  // namespace foundation
