#pragma once

// JSON text as values. Objects keep the order of their entries; every value knows the line it stood on, so that whoever
// reads it can say where something is wrong.
//
//     Json level = Json::Parse(text, "levels/1.json");     // throws a JsonError that names file, line and column
//     int moves = level["moves"].Int(20);                  // 20 when absent
//     for (auto& [id, goal] : level["goals"].Entries()) …
//     std::string text = Json(Json::Object{{"moves", 12}}).Write();

namespace engine {

class JsonError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

class Json {
public:
    using Array = std::vector<Json>;
    using Entry = std::pair<std::string, Json>;
    using Object = std::vector<Entry>;

    // All in the source: half of the project includes this, and a variant takes long to compile.
    Json();
    Json(const Json&);
    Json(Json&&) noexcept;
    Json& operator=(const Json&);
    Json& operator=(Json&&) noexcept;
    ~Json();

    Json(std::nullptr_t) : Json() {}
    Json(bool value);
    template <std::integral I> Json(I number) : Json(Whole{static_cast<int64_t>(number)}) {}
    Json(double number);
    Json(std::string text);
    Json(std::string_view text) : Json(std::string(text)) {}
    Json(const char* text) : Json(std::string(text)) {}
    Json(Array items);
    Json(Object entries);

    static Json Parse(std::string_view text, std::string_view file = {});
    std::string Write() const;          // in one line
    std::string WriteIndented() const;  // for people

    bool IsNull() const { return value.index() == 0; }
    bool IsBool() const { return value.index() == 1; }
    bool IsInt() const { return value.index() == 2; }
    bool IsNumber() const { return IsInt() || value.index() == 3; }
    bool IsText() const { return value.index() == 4; }
    bool IsArray() const { return value.index() == 5; }
    bool IsObject() const { return value.index() == 6; }
    const char* KindName() const;  // "a number", "a text" …, for messages

    // The value, or the given one where there is no such value.
    bool Bool(bool otherwise = false) const;
    int64_t Int(int64_t otherwise = 0) const;  // numbers with a fraction are cut
    double Number(double otherwise = 0) const;
    const std::string& Text() const;  // empty if it is none
    std::string Text(std::string_view otherwise) const { return IsText() ? Text() : std::string(otherwise); }
    const Array& Items() const;     // empty if it is no array
    Array TakeItems();              // the same without a copy; here they are gone
    const Object& Entries() const;  // empty if it is no object

    const Json* Find(std::string_view key) const;
    Json* Find(std::string_view key) { return const_cast<Json*>(std::as_const(*this).Find(key)); }
    bool Has(std::string_view key) const { return Find(key); }
    const Json& operator[](std::string_view key) const;  // null if absent
    Json& operator[](std::string_view key);              // makes an object of a null, and the entry if absent
    const Json& operator[](const char* key) const { return (*this)[std::string_view(key)]; }
    Json& operator[](const char* key) { return (*this)[std::string_view(key)]; }
    void Erase(std::string_view key);
    void Append(Json item);  // makes an array of a null

    int Line() const { return line; }  // 0 if it was not read from text

    bool operator==(const Json& other) const;

private:
    friend class JsonReader;
    struct Whole {
        int64_t number;
    };
    Json(Whole whole);
    std::variant<std::monostate, bool, int64_t, double, std::string, Array, Object> value;
    int line = 0;
};

// As JSON and people write them: the shortest text that reads back as the same number.
std::string NumberText(double number);
// Appends text in quotes, with everything escaped that JSON wants escaped.
void AppendQuoted(std::string& to, std::string_view text);

}  // namespace engine
