/*
 * Reads JSON into a tree of values, answers questions about them and writes them as text again.
 * JsonReader goes through the text once; its functions share the place reached, and each leaves it
 * just behind what it has read. Text that doesn't fit ends in a JsonError with file, line and
 * column. A value that is asked for another kind gives a fallback or an empty constant, so lookups
 * can be chained without checks.
 */
#include "engine/base/Json.h"

namespace engine {

namespace {
constexpr int deepest = 500;  // nested deeper than this is rubbish, and must not exhaust the stack
// The accessors return references, so what they give for a wrong kind or a missing key has to
// outlive the call.
const std::string noText;
const Json::Array noItems;
const Json::Object noEntries;
const Json nothing;
}  // namespace

class JsonReader {
public:
    JsonReader(std::string_view text, std::string_view file) : text(text), file(file) {
        // Skips the byte order mark that a UTF-8 file may begin with.
        if (text.starts_with("\xEF\xBB\xBF")) at = 3;
    }

    Json Document() {
        Json value;
        Read(value, 0);
        SkipSpace();
        if (at < text.size()) Fail("the end of the text");
        return value;
    }

private:
    [[noreturn]] void Fail(std::string_view expected) const {
        const size_t lineStart = at == 0 ? 0 : text.rfind('\n', at - 1) + 1;  // npos + 1 is 0
        const std::string found =
            at >= text.size()
                ? "the text ends"
                : fmt::format("found '{}'", text.substr(at, std::min<size_t>(12, text.find('\n', at) - at)));
        throw JsonError(fmt::format("{}:{}:{}: expected {}, {}", file.empty() ? "json" : file,
                                    1 + std::ranges::count(text.substr(0, at), '\n'), at - lineStart + 1, expected,
                                    found));
    }

    void SkipSpace() {
        while (at < text.size() && (text[at] == ' ' || text[at] == '\n' || text[at] == '\t' || text[at] == '\r')) {
            // Counting here is enough: a raw line break inside a quoted text is an error, so none
            // is passed elsewhere.
            line += text[at] == '\n';
            ++at;
        }
    }

    char Next() {
        SkipSpace();
        // The end reads as a zero character, which fits nothing that a caller expects, so each of
        // them fails without a check of its own.
        return at < text.size() ? text[at] : '\0';
    }

    void Word(std::string_view word) {
        if (text.substr(at, word.size()) != word) Fail("a value");
        // Letters that follow, as in "truex", are caught by the caller, which expects a comma, a
        // bracket or the end.
        at += word.size();
    }

    // Into its place at once: moving values costs more than reading them.
    void Read(Json& json, int depth) {
        if (depth > deepest) Fail("fewer nested values");
        const char next = Next();
        // Set after the space has been skipped, so it is the line on which the value itself
        // begins.
        json.line = line;
        switch (next) {
            case '{':
                Object(json.value.emplace<Json::Object>(), depth);
                break;
            case '[':
                Array(json.value.emplace<Json::Array>(), depth);
                break;
            case '"':
                Text(json.value.emplace<std::string>());
                break;
            case 't':
                Word("true"), json.value = true;
                break;
            case 'f':
                Word("false"), json.value = false;
                break;
            case 'n':
                // Nothing to store: Read is given only new values, which are still empty.
                Word("null");
                break;
            default:
                Number(json);
        }
    }

    void Object(Json::Object& entries, int depth) {
        ++at;
        // An object may close without an entry only here. After a comma a key has to follow, so
        // {"a":1,} is refused.
        if (Next() == '}') return void(++at);
        entries.reserve(4);
        for (;;) {
            if (Next() != '"') Fail("a key in quotes");
            std::string key;
            Text(key);
            if (Next() != ':') Fail("':'");
            ++at;
            // Nested values grow containers of their own, so this reference stays valid while they
            // are read. A key that comes twice is kept twice, and Find gives the first.
            Read(entries.emplace_back(std::move(key), Json()).second, depth + 1);
            const char next = Next();
            if (next != ',' && next != '}') Fail("',' or '}'");
            ++at;
            if (next == '}') return;
        }
    }

    void Array(Json::Array& items, int depth) {
        ++at;
        if (Next() == ']') return void(++at);
        items.reserve(4);
        for (;;) {
            // A bracket right after a comma fails in here as a missing value, so [1,] is refused.
            Read(items.emplace_back(), depth + 1);
            const char next = Next();
            if (next != ',' && next != ']') Fail("',' or ']'");
            ++at;
            if (next == ']') return;
        }
    }

    void Number(Json& json) {
        const char* begin = text.data() + at;
        const char* end = text.data() + text.size();
        // Takes the longest run of characters that a number may have and leaves its grammar to
        // from_chars, which has to use up the whole run: 1-2 stops at the minus and fails.
        const char* stop = begin;
        while (stop < end && (isdigit(static_cast<unsigned char>(*stop)) || strchr("+-.eE", *stop))) ++stop;
        const char* digits = begin + (begin < stop && *begin == '-');
        // A digit must come first, after a minus at most. This refuses .5 and +1.
        if (digits == stop || !isdigit(static_cast<unsigned char>(*digits))) Fail("a value");

        int64_t whole = 0;
        double real = 0;
        // Whole numbers are tried first to keep all 64 bits. 1.5 and 1e3 stop this attempt early,
        // and 9223372036854775808 is too large for it; all three are then read as real numbers.
        if (auto read = std::from_chars(begin, stop, whole); read.ec == std::errc() && read.ptr == stop) {
            json.value = whole;
        } else if (auto read = std::from_chars(begin, stop, real);
                   read.ptr == stop && read.ec != std::errc::invalid_argument) {
            json.value = real;
        } else {
            Fail("a number");
        }
        at += stop - begin;
    }

    unsigned Hex() {
        unsigned code = 0;
        auto read = std::from_chars(text.data() + at, text.data() + std::min(at + 4, text.size()), code, 16);
        // Fewer than four digits, or a text that ends too early, leave the pointer short of its
        // goal.
        if (read.ptr != text.data() + at + 4) Fail("four hexadecimal digits");
        at += 4;
        return code;
    }

    // Writes a code as UTF-8, with six bits in each byte after the first: 0xE9 becomes 0xC3 0xA9.
    // Surrogates must have been replaced before.
    static void AppendCode(std::string& to, unsigned code) {
        if (code < 0x80) {
            to += static_cast<char>(code);
        } else if (code < 0x800) {
            to += {static_cast<char>(0xC0 | code >> 6), static_cast<char>(0x80 | (code & 63))};
        } else if (code < 0x10000) {
            to += {static_cast<char>(0xE0 | code >> 12), static_cast<char>(0x80 | (code >> 6 & 63)),
                   static_cast<char>(0x80 | (code & 63))};
        } else {
            to += {static_cast<char>(0xF0 | code >> 18), static_cast<char>(0x80 | (code >> 12 & 63)),
                   static_cast<char>(0x80 | (code >> 6 & 63)), static_cast<char>(0x80 | (code & 63))};
        }
    }

    void Text(std::string& result) {
        ++at;
        for (;;) {
            const size_t plain = at;
            while (at < text.size() && text[at] != '"' && text[at] != '\\' &&
                   static_cast<unsigned char>(text[at]) >= 0x20)
                ++at;
            // Plain stretches are copied in one go; only a quote, a backslash, a control character
            // or the end interrupts them.
            result.append(text, plain, at - plain);
            if (at >= text.size() || static_cast<unsigned char>(text[at]) < 0x20) Fail("'\"' at the end of a text");
            if (text[at++] == '"') return;
            const char escaped = at < text.size() ? text[at] : '\0';
            // The two lists run in step: n is at index 5 of the names, and the line break at index
            // 5 of the values.
            static constexpr std::string_view names = "\"\\/bfnrt", values = "\"\\/\b\f\n\r\t";
            if (const size_t known = names.find(escaped); escaped && known != names.npos) {
                result += values[known];
                ++at;
            } else if (escaped == 'u') {
                ++at;
                unsigned code = Hex();
                if (code >= 0xD800 && code < 0xDC00 && text.substr(at, 2) == "\\u") {
                    at += 2;
                    const unsigned low = Hex();
                    code = low >= 0xDC00 && low < 0xE000 ? 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00) : 0xFFFD;
                }
                // Half a pair on its own has no form in UTF-8, so it is replaced as well.
                AppendCode(result, code >= 0xD800 && code < 0xE000 ? 0xFFFD : code);
            } else {
                Fail("a known escape such as \\n");
            }
        }
    }

    std::string_view text, file;
    size_t at = 0;
    int line = 1;
};

Json::Json() = default;
Json::Json(const Json&) = default;
Json::Json(Json&&) noexcept = default;
Json& Json::operator=(const Json&) = default;
Json& Json::operator=(Json&&) noexcept = default;
Json::~Json() = default;
Json::Json(bool value) : value(value) {}
Json::Json(Whole whole) : value(whole.number) {}
Json::Json(double number) : value(number) {}
Json::Json(std::string text) : value(std::move(text)) {}
Json::Json(Array items) : value(std::move(items)) {}
Json::Json(Object entries) : value(std::move(entries)) {}
// The line doesn't count. 1 and 1.0 differ, as they are held as different types.
bool Json::operator==(const Json& other) const { return value == other.value; }

Json Json::Parse(std::string_view text, std::string_view file) { return JsonReader(text, file).Document(); }

std::string NumberText(double number) {
    if (!std::isfinite(number)) return "null";  // JSON has no other word for it
    char buffer[32];
    // Without a precision, to_chars gives the shortest digits that read back as the same number,
    // and they fit into the buffer.
    auto end = std::to_chars(buffer, std::end(buffer), number).ptr;
    std::string text(buffer, end);
    if (text.find_first_of(".e") == text.npos) text += ".0";  // reads back as a real number
    return text;
}

void AppendQuoted(std::string& to, std::string_view text) {
    to += '"';
    for (const char c : text) {
        switch (c) {
            case '"':
                to += "\\\"";
                break;
            case '\\':
                to += "\\\\";
                break;
            case '\n':
                to += "\\n";
                break;
            case '\r':
                to += "\\r";
                break;
            case '\t':
                to += "\\t";
                break;
            case '\b':
                to += "\\b";
                break;
            case '\f':
                to += "\\f";
                break;
            default:
                // The cast matters where char is signed: bytes of UTF-8 sequences would be
                // negative there and be taken for control characters.
                if (static_cast<unsigned char>(c) < 0x20) {
                    fmt::format_to(std::back_inserter(to), "\\u{:04x}", static_cast<int>(c));
                } else {
                    to += c;
                }
        }
    }
    to += '"';
}

namespace {

// indent -1 writes everything in one line.
void WriteTo(std::string& to, const Json& json, int indent) {
    auto breakLine = [&](int depth) {
        if (indent >= 0) to.append("\n").append(depth * 2, ' ');
    };
    // One line has to stay one line: -1 + 1 would be 0 and turn the line breaks on for nested
    // values.
    const int inner = indent < 0 ? -1 : indent + 1;
    if (json.IsNull()) {
        to += "null";
    } else if (json.IsBool()) {
        to += json.Bool() ? "true" : "false";
    } else if (json.IsInt()) {
        // Written from the integer itself, since a double is exact only up to 2^53.
        to += std::to_string(json.Int());
    } else if (json.IsNumber()) {
        to += NumberText(json.Number());
    } else if (json.IsText()) {
        AppendQuoted(to, json.Text());
    } else if (json.IsArray()) {
        to += '[';
        for (bool first = true; auto& item : json.Items()) {
            if (!std::exchange(first, false)) to += ',';
            breakLine(inner);
            WriteTo(to, item, inner);
        }
        // An empty list stays "[]", without a line break inside.
        if (!json.Items().empty()) breakLine(indent);
        to += ']';
    } else {
        to += '{';
        for (bool first = true; auto& [key, value] : json.Entries()) {
            if (!std::exchange(first, false)) to += ',';
            breakLine(inner);
            AppendQuoted(to, key);
            to += indent < 0 ? ":" : ": ";
            WriteTo(to, value, inner);
        }
        if (!json.Entries().empty()) breakLine(indent);
        to += '}';
    }
}

}  // namespace

std::string Json::Write() const {
    std::string text;
    WriteTo(text, *this, -1);
    return text;
}

std::string Json::WriteIndented() const {
    std::string text;
    WriteTo(text, *this, 0);
    // Level 0 turns the line breaks on and puts the outermost bracket at the margin.
    return text + "\n";
}

const char* Json::KindName() const {
    // Indexed by the alternative that the value holds, so the names must keep the order of the
    // variant's types. Whole and real numbers share a name.
    static constexpr const char* names[] = {"nothing", "true or false", "a number", "a number",
                                            "a text",  "a list",        "an object"};
    return names[value.index()];
}

bool Json::Bool(bool otherwise) const { return IsBool() ? std::get<bool>(value) : otherwise; }

int64_t Json::Int(int64_t otherwise) const {
    if (auto* whole = std::get_if<int64_t>(&value)) return *whole;
    auto* real = std::get_if<double>(&value);
    // Casting a double beyond the range of int64_t is undefined, and the range ends near 9.22e18.
    // The negated comparison also sends NaN to the fallback. Fractions are cut towards zero: -2.9
    // gives -2.
    if (!real || !(std::abs(*real) < 9.2e18)) return otherwise;
    return static_cast<int64_t>(*real);
}

double Json::Number(double otherwise) const {
    if (auto* whole = std::get_if<int64_t>(&value)) return static_cast<double>(*whole);
    auto* real = std::get_if<double>(&value);
    return real ? *real : otherwise;
}

const std::string& Json::Text() const { return IsText() ? std::get<std::string>(value) : noText; }
const Json::Array& Json::Items() const { return IsArray() ? std::get<Array>(value) : noItems; }
// Moves the items out without copying; the value remains a list, now empty.
Json::Array Json::TakeItems() { return IsArray() ? std::exchange(std::get<Array>(value), {}) : Array(); }
const Json::Object& Json::Entries() const { return IsObject() ? std::get<Object>(value) : noEntries; }

// Goes through the entries in order, so the first of equal keys wins. A value that is no object
// has no entries and gives null.
const Json* Json::Find(std::string_view key) const {
    for (auto& entry : Entries())
        if (entry.first == key) return &entry.second;
    return nullptr;
}

const Json& Json::operator[](std::string_view key) const {
    auto* found = Find(key);
    return found ? *found : nothing;
}

// Asking for a missing key adds it with an empty value, and a value of another kind becomes an
// object and loses what it held. Adding a further key may move the entries, so the reference
// shouldn't be kept beyond that.
Json& Json::operator[](std::string_view key) {
    if (auto* found = Find(key)) return *found;
    if (!IsObject()) value = Object();
    return std::get<Object>(value).emplace_back(std::string(key), Json()).second;
}

void Json::Erase(std::string_view key) {
    // Takes out each entry with this key, not just the one that Find would give.
    if (IsObject()) std::erase_if(std::get<Object>(value), [&](auto& entry) { return entry.first == key; });
}

void Json::Append(Json item) {
    // As with a new key, a value of another kind is replaced, here by an empty list.
    if (!IsArray()) value = Array();
    std::get<Array>(value).push_back(std::move(item));
}

}  // namespace engine
