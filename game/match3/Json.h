#pragma once

// The JSON of pieces and levels, which people write by hand. Commas may be missing or doubled; a later member of the
// same name replaces the earlier one; // starts a comment. What is damaged inside an object or a list makes only that
// object or list null, and the error tells where the first damage is, so that tools can refuse what the game would
// forgive.

#include "game/foundation/Names.h"

namespace match3 {

struct JsonMember;

struct JsonError {
    size_t index = std::string::npos;  // none: everything was read
    std::string snippet;               // from 5 characters before to 15 after it
    int line = 0;

    explicit operator bool() const { return index != std::string::npos; }
    std::string ToString() const { return fmt::format("line {}: damaged JSON near '{}'", line, snippet); }
};

struct JsonValue {
    using Array = std::vector<JsonValue>;
    using Object = std::vector<JsonMember>;  // in the order of the text

    // Numbers are doubles; only integers that a double can't hold stay integers.
    std::variant<std::nullptr_t, bool, double, int64_t, std::string, Array, Object> value;

    template <class T> const T* As() const { return std::get_if<T>(&value); }
    bool IsNull() const { return value.index() == 0; }
    const JsonValue* Find(std::string_view key) const;  // of an object; none elsewhere
    // A number or a truth value as text; null and lists give none.
    std::optional<std::string> Text() const;
    std::optional<int> Int() const;      // 3.0 and "3" are 3; 3.5 is none
    std::optional<float> Float() const;  // "0,5" is 0.5
    std::optional<bool> Bool() const;
};

struct JsonMember {
    std::string name;
    JsonValue value;
};

JsonValue DecodeJson(std::string_view text, JsonError* error = nullptr);

// Compact without an indent.
std::string EncodeJson(const JsonValue& value, int indent = 0);
void AppendJsonString(std::string& out, std::string_view text);
void AppendJsonNumber(std::string& out, double number);
void AppendJsonNumber(std::string& out, float number);

}  // namespace match3
