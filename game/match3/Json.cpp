/*
 * Turns JSON text into a tree of JsonValue and back. DecodeJson runs a Reader, whose methods call
 * each other from value to value with one shared position and keep the earliest place that failed;
 * DecodeJson makes the snippet and line of the error from it. EncodeJson walks the tree with
 * Append, which leaves texts and numbers to the AppendJson functions. Int, Float and Bool first
 * try the stored type and otherwise go through the value's text.
 */
#include "game/match3/Json.h"

namespace match3 {

namespace {

constexpr int maxDepth = 64;  // deeper text is damaged, or meant to exhaust the stack

// The size of the code decides the number of bytes; each byte after the first carries six bits.
// 0xE9 takes two: 0xC0 | 3 is 0xC3, and 0x80 | 0x29 is 0xA9.
void AppendUtf8(std::string& out, uint32_t code) {
    if (code < 0x80) {
        out += static_cast<char>(code);
    } else if (code < 0x800) {
        out += static_cast<char>(0xC0 | code >> 6);
        out += static_cast<char>(0x80 | (code & 0x3F));
    } else if (code < 0x10000) {
        out += static_cast<char>(0xE0 | code >> 12);
        out += static_cast<char>(0x80 | (code >> 6 & 0x3F));
        out += static_cast<char>(0x80 | (code & 0x3F));
    } else {
        out += static_cast<char>(0xF0 | code >> 18);
        out += static_cast<char>(0x80 | (code >> 12 & 0x3F));
        out += static_cast<char>(0x80 | (code >> 6 & 0x3F));
        out += static_cast<char>(0x80 | (code & 0x3F));
    }
}

// Holds only a view, so the text must outlive the reader. Each method that reads a value starts
// with the position on its first character and on success leaves it just behind the last one; the
// loops of the callers count on that.
class Reader {
public:
    explicit Reader(std::string_view text) : text(text) {}

    size_t firstError = std::string::npos;

    JsonValue ReadTop() {
        SkipSpace();
        JsonValue value;
        if (!Read(value, 0)) return {};
        return value;
    }

private:
    void SkipSpace() {
        while (at < text.size()) {
            if (std::string_view(" \t\n\r").find(text[at]) != std::string_view::npos) {
                ++at;
            } else if (text.substr(at, 2) == "//") {
                // Stops at the newline, which the next turn skips as space. A comment on the last
                // line has none, and min turns npos into the end of the text.
                at = std::min(text.find('\n', at), text.size());
            } else {
                break;
            }
        }
    }

    // The smallest position wins, so a failure reported twice, as a broken key is by ReadString
    // and then ReadObject, keeps its first place.
    bool Fail() {
        firstError = std::min(firstError, at);
        return false;
    }

    // False when no value starts here. A damaged list or object is read as null, as far as its end can be found.
    bool Read(JsonValue& out, int depth) {
        // The outermost value has depth 0, so 65 lists inside each other still pass and the 66th
        // fails.
        if (at >= text.size() || depth > maxDepth) return Fail();
        const char c = text[at];
        if (c == '{') return ReadObject(out, depth);
        if (c == '[') return ReadArray(out, depth);
        if (c == '"') {
            std::string read;
            if (!ReadString(read)) return false;
            out.value = std::move(read);
            return true;
        }
        if (c == '-' || (c >= '0' && c <= '9')) return ReadNumber(out);
        // A word that doesn't match leaves the position alone, so the three can be tried in turn.
        return ReadWord(out, "true", {true}) || ReadWord(out, "false", {false}) || ReadWord(out, "null", {}) || Fail();
    }

    bool ReadWord(JsonValue& out, std::string_view word, JsonValue meaning) {
        if (text.substr(at, word.size()) != word) return false;
        at += word.size();
        out = std::move(meaning);
        return true;
    }

    bool ReadObject(JsonValue& out, int depth) {
        ++at;
        JsonValue::Object object;
        while (true) {
            SkipSpace();
            if (at >= text.size()) return Fail();
            // A comma is skipped like space wherever a member could start, hence also before the
            // closing brace.
            if (text[at] == ',') {
                ++at;
                continue;
            }
            if (text[at] == '}') {
                ++at;
                out.value = std::move(object);
                return true;
            }
            std::string key;
            JsonValue value;
            if (text[at] != '"' || !ReadString(key)) return Fail();
            SkipSpace();
            if (at >= text.size() || text[at] != ':') return Fail();
            ++at;
            SkipSpace();
            if (!Read(value, depth + 1)) return false;
            // A repeated name keeps its first place in the order but takes the last value: a 1, b
            // 2, a 3 ends as a 3, b 2.
            auto earlier = std::ranges::find(object, key, &JsonMember::name);
            if (earlier != object.end()) {
                earlier->value = std::move(value);
            } else {
                object.push_back({std::move(key), std::move(value)});
            }
        }
    }

    bool ReadArray(JsonValue& out, int depth) {
        ++at;
        JsonValue::Array array;
        while (true) {
            SkipSpace();
            if (at >= text.size()) return Fail();
            if (text[at] == ',') {
                ++at;
            } else if (text[at] == ']') {
                ++at;
                out.value = std::move(array);
                return true;
            } else if (!Read(array.emplace_back(), depth + 1)) {
                return false;
            }
        }
    }

    // Characters other than a quote or backslash are copied as they are, line breaks included.
    // Text that ends before the closing quote fails, even right behind a backslash.
    bool ReadString(std::string& out) {
        ++at;
        while (at < text.size()) {
            const char c = text[at++];
            if (c == '"') return true;
            if (c != '\\') {
                out += c;
                continue;
            }
            if (at >= text.size()) break;
            const char escape = text[at++];
            // Parallel lists: the letter at an index in names stands for the character at that
            // index in meanings, as n at 5 for the line feed.
            static constexpr std::string_view names = "\"\\/bfnrt", meanings = "\"\\/\b\f\n\r\t";
            if (escape == 'u') {
                uint32_t code;
                if (!ReadHex(code)) return Fail();
                // Characters above 0xFFFF come as two escapes with ten bits each. For d83d and
                // de00, 0x3D << 10 is 0xF400 and the low part is 0x200, which with 0x10000 makes
                // 0x1F600.
                if (code >= 0xD800 && code < 0xDC00 && text.substr(at, 2) == "\\u") {
                    at += 2;
                    uint32_t low;
                    if (!ReadHex(low)) return Fail();
                    code = 0x10000 + ((code - 0xD800) << 10) + ((low - 0xDC00) & 0x3FF);
                }
                AppendUtf8(out, code);
            } else if (auto found = names.find(escape); found != std::string_view::npos) {
                out += meanings[found];
            }
        }
        return Fail();
    }

    bool ReadHex(uint32_t& code) {
        // from_chars gets raw pointers, so four characters must be there first. It is also content
        // with fewer digits and would take 12 from 12zz, hence the test of end.
        if (text.size() - at < 4) return false;
        auto [end, error] = std::from_chars(text.data() + at, text.data() + at + 4, code, 16);
        if (error != std::errc() || end != text.data() + at + 4) return false;
        at += 4;
        return true;
    }

    bool ReadNumber(JsonValue& out) {
        // Gathers all characters that a number could contain and demands that the whole run
        // parses, so 1.2.3 fails instead of leaving a rest. The position hasn't moved by then, and
        // the error points to the start of the number.
        const size_t end = std::min(text.find_first_not_of("0123456789+-.eE", at), text.size());
        const std::string_view run = text.substr(at, end - at);
        double number;
        auto [stop, error] = std::from_chars(run.data(), run.data() + run.size(), number);
        if (error != std::errc() || stop != run.data() + run.size()) return Fail();
        int64_t integer;
        auto [integerStop, integerError] = std::from_chars(run.data(), run.data() + run.size(), integer);
        const bool isInteger = integerError == std::errc() && integerStop == run.data() + run.size();
        // 9007199254740993 becomes 9007199254740992 as a double, so the cast back differs and the
        // integer is kept. The bound keeps the cast within int64_t, which ends at about 9.22e18.
        const bool isExact = std::abs(number) < 9.2e18 && static_cast<int64_t>(number) == integer;
        if (isInteger && !isExact) {
            out.value = integer;
        } else {
            out.value = number;
        }
        at = end;
        return true;
    }

    std::string_view text;
    size_t at = 0;
};

// The depth only serves the indentation: with an indent of 2, the items of the outermost list
// start behind a line break and two spaces. With 0, newLine adds nothing.
void Append(std::string& out, const JsonValue& value, int indent, int depth) {
    auto newLine = [&](int to) {
        if (indent > 0) out.append("\n").append(to * indent, ' ');
    };
    if (auto* boolean = value.As<bool>()) {
        out += *boolean ? "true" : "false";
    } else if (auto* number = value.As<double>()) {
        AppendJsonNumber(out, *number);
    } else if (auto* integer = value.As<int64_t>()) {
        out += std::to_string(*integer);
    } else if (auto* text = value.As<std::string>()) {
        AppendJsonString(out, *text);
    } else if (auto* array = value.As<JsonValue::Array>()) {
        out += '[';
        for (size_t i = 0; i < array->size(); ++i) {
            if (i > 0) out += ',';
            newLine(depth + 1);
            Append(out, (*array)[i], indent, depth + 1);
        }
        if (!array->empty()) newLine(depth);
        out += ']';
    } else if (auto* object = value.As<JsonValue::Object>()) {
        out += '{';
        for (size_t i = 0; i < object->size(); ++i) {
            if (i > 0) out += ',';
            newLine(depth + 1);
            AppendJsonString(out, (*object)[i].name);
            out += indent > 0 ? ": " : ":";
            Append(out, (*object)[i].value, indent, depth + 1);
        }
        newLine(depth);
        out += '}';
    } else {
        out += "null";
    }
}

// The whole trimmed text must be used up: "3 pieces" is none. The plus is removed by hand because
// from_chars doesn't accept one.
template <class T> std::optional<T> Parse(const std::optional<std::string>& text) {
    if (!text) return std::nullopt;
    std::string_view trimmed = *text;
    while (!trimmed.empty() && trimmed.front() == ' ') trimmed.remove_prefix(1);
    while (!trimmed.empty() && trimmed.back() == ' ') trimmed.remove_suffix(1);
    if (trimmed.starts_with('+')) trimmed.remove_prefix(1);
    T parsed;
    auto [end, error] = std::from_chars(trimmed.data(), trimmed.data() + trimmed.size(), parsed);
    if (error != std::errc() || end != trimmed.data() + trimmed.size()) return std::nullopt;
    return parsed;
}

}  // namespace

// The pointer leads into this value, so it is good only while the value lives and isn't changed.
const JsonValue* JsonValue::Find(std::string_view key) const {
    auto* object = As<Object>();
    if (!object) return nullptr;
    auto found = std::ranges::find(*object, key, &JsonMember::name);
    return found == object->end() ? nullptr : &found->value;
}

std::optional<std::string> JsonValue::Text() const {
    if (auto* text = As<std::string>()) return *text;
    if (IsNull() || As<Array>() || As<Object>()) return std::nullopt;
    return EncodeJson(*this);
}

std::optional<int> JsonValue::Int() const {
    if (auto* number = As<double>()) {
        // The range is tested before the cast, which is undefined for a double that doesn't fit;
        // 3e9 gives none.
        const bool isInt = *number >= -2147483648.0 && *number <= 2147483647.0 && std::trunc(*number) == *number;
        return isInt ? std::optional(static_cast<int>(*number)) : std::nullopt;
    }
    return Parse<int>(Text());
}

std::optional<float> JsonValue::Float() const {
    if (auto* number = As<double>()) return static_cast<float>(*number);
    auto text = Text();
    if (text) std::ranges::replace(*text, ',', '.');
    return Parse<float>(text);
}

std::optional<bool> JsonValue::Bool() const {
    if (auto* boolean = As<bool>()) return *boolean;
    auto text = Text();
    if (!text) return std::nullopt;
    // Lowers ASCII letters only, so TRUE counts as true. The number 1 becomes the text 1 and gives
    // none.
    std::ranges::transform(*text, text->begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c; });
    if (*text == "true") return true;
    if (*text == "false") return false;
    return std::nullopt;
}

// The error is written only on failure, so a caller that uses one again must reset it first.
JsonValue DecodeJson(std::string_view text, JsonError* error) {
    Reader reader(text);
    JsonValue value = reader.ReadTop();
    if (error && reader.firstError != std::string::npos) {
        const size_t at = std::min(reader.firstError, text.size());
        // With fewer than 5 characters before the damage the snippet starts at 0: damage at 2
        // shows up to 17 characters, later damage up to 20.
        const size_t from = at < 5 ? 0 : at - 5;
        *error = {at, std::string(text.substr(from, at + 15 - from)),
                  static_cast<int>(std::ranges::count(text.substr(0, at), '\n')) + 1};
    }
    return value;
}

std::string EncodeJson(const JsonValue& value, int indent) {
    std::string out;
    Append(out, value, indent, 0);
    return out;
}

void AppendJsonString(std::string& out, std::string_view text) {
    static constexpr std::string_view special = "\"\\\b\f\n\r\t", names = "\"\\bfnrt";
    out += '"';
    for (size_t i = 0; i < text.size(); ++i) {
        const auto c = static_cast<uint8_t>(text[i]);
        if (auto found = special.find(text[i]); found != std::string_view::npos) {
            out += '\\';
            out += names[found];
        } else if (c >= 32 && c < 127) {
            out += text[i];
        } else {
            // One or two UTF-16 units; bytes that are no UTF-8 count as Latin letters.
            const int more = c >= 0xF0 ? 3 : c >= 0xE0 ? 2 : c >= 0xC0 ? 1 : 0;
            uint32_t code = c;
            // The mask strips the length bits of the first byte, and each further byte adds six
            // bits: 0xC3 0xA9 gives 3 << 6 | 0x29 = 0xE9. When the text ends too soon, the byte
            // stands for itself.
            if (more > 0 && i + more < text.size()) {
                code = c & (0x3F >> more);
                for (int n = 0; n < more; ++n) code = code << 6 | (static_cast<uint8_t>(text[++i]) & 0x3F);
            }
            if (code >= 0x10000) {
                // The reverse of the pair in ReadString: 0x1F600 less 0x10000 is 0xF600, which
                // gives d83d and de00. The high half is computed first because code is overwritten
                // below.
                const uint32_t high = 0xD800 + ((code - 0x10000) >> 10 & 0x3FF);
                fmt::format_to(std::back_inserter(out), "\\u{:04x}", high);
                code = 0xDC00 + ((code - 0x10000) & 0x3FF);
            }
            fmt::format_to(std::back_inserter(out), "\\u{:04x}", code);
        }
    }
    out += '"';
}

void AppendJsonNumber(std::string& out, double number) {
    // JSON has no notation for infinity or NaN.
    if (!std::isfinite(number)) number = 0;
    // Whole numbers get neither point nor exponent, so 3.0 is written as 3; below 1e15 the cast
    // can't overflow.
    if (std::trunc(number) == number && std::abs(number) < 1e15) {
        out += std::to_string(static_cast<int64_t>(number));
    } else {
        fmt::format_to(std::back_inserter(out), "{}", number);
    }
}

// A fraction is formatted as a float, so 0.1f gives 0.1; widened to double it would give
// 0.10000000149011612. Infinity equals its own trunc and becomes 0 in the other overload, while
// NaN fails that comparison and ends in the last branch.
void AppendJsonNumber(std::string& out, float number) {
    if (std::trunc(number) == number) return AppendJsonNumber(out, static_cast<double>(number));
    if (std::isfinite(number))
        fmt::format_to(std::back_inserter(out), "{}", number);
    else
        out += '0';
}

}  // namespace match3
