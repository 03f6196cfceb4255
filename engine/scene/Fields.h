#pragma once

// Authored values: JSON into the FIELD members of components, data assets and nested records, by their type tables.
//
//     {"speed": 90, "color": "#FFCB2B", "size": [120, 60], "icon": "Icons/Life", "target": "/panel/button"}
//
// Numbers, texts, booleans, enumerators by name, vectors and rectangles as lists, colours as "#RRGGBB" or "#RRGGBBAA",
// lists, optionals and nested records. Handles to assets take a resource path; those to objects and components take the
// place of the object in the same template: "/panel/button" from its root, "./label" from the object that the component
// is on, for parts that other templates use. What is missing keeps the constructor's value. Anything that
// does not fit throws, and names file, line and what was expected.
//
// Installed games read what later builds have published, and pass over the fields and enumerators that only those know: so
// a new one harms nobody if its constructor's value means "as before".

#include "engine/base/Asset.h"
#include "engine/base/Json.h"
#include "engine/base/Math.h"
#include "engine/types/Type.h"

namespace engine {

class Object;

class FieldReader {
public:
    // Without a file, errors name no place.
    explicit FieldReader(std::string file, Object* root = nullptr) : file(std::move(file)), root(root) {}

    // Keys in `known` are the caller's own and are passed over.
    void ReadFields(const Type& type, void* object, const Json& json,
                    std::initializer_list<std::string_view> known = {});
    void ReadValue(const Type& type, void* value, const Json& json);
    Object* here = nullptr;  // where "./" begins
    [[noreturn]] void Fail(const Json& at, std::string_view message) const;
    [[noreturn]] void FailToRead(const Json& value, std::string_view why) const;  // the same, with the field's name
    // Of a word that nobody knows: fails unless it may come from a newer build.
    void PassOver(const Json& at, const std::string& message) const;
    bool passesOver = false;  // for whoever reads a second time what had its first reader

    // Types with a form of their own.
    using Special = void (*)(FieldReader& reader, void* value, const Json& json);
    static bool AddSpecial(const Type& type, Special read);
    template <class T> static bool AddSpecial(void (*read)(FieldReader&, T&, const Json&)) {
        static auto* typed = read;
        return AddSpecial(TypeOf<T>, [](FieldReader& reader, void* value, const Json& json) {
            typed(reader, *static_cast<T*>(value), json);
        });
    }

    const std::string file;

private:
    std::string InField(std::string_view message) const;
    void ReadReference(const Type& type, void* value, const Json& json);
    Object* root;
    std::string_view field;  // that is being read
};

Color ParseColor(std::string_view text);  // "#RRGGBB" or "#RRGGBBAA"; throws

}  // namespace engine
