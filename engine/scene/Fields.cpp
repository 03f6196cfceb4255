/*
 * Turns authored JSON into values in memory, guided by the type tables. ReadFields matches the
 * keys of an object to members marked Field and hands each value to ReadValue, which picks a
 * reader registered for that exact type or else goes by the type's kind, calling itself for
 * elements and ReadFields for nested records. Pointers go to ReadReference, which looks in the
 * template's own objects or loads an asset. The name of the field being read is kept in the reader
 * all the while, so that errors from any depth can tell it.
 */
#include "engine/scene/Fields.h"

#include "engine/assets/AssetSource.h"
#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "engine/scene/Object.h"
#include "engine/types/Tables.h"

namespace engine {

namespace {

// Kept inside a function so that it is built on first use: AddSpecial is called while file-level
// constants are initialised, as below, and the order of those across files is not fixed.
std::unordered_map<const Type*, FieldReader::Special>& Specials() {
    static std::unordered_map<const Type*, FieldReader::Special> specials;
    return specials;
}

// Writes through the value as if it were an array of floats, so V must consist of exactly Count
// floats in a row, in the order of the list. The count is checked before anything is written.
template <class V, int Count> void ReadNumbers(FieldReader& reader, V& value, const Json& json) {
    if (!json.IsArray() || json.Items().size() != Count)
        reader.FailToRead(json, fmt::format("expected a list of {} numbers", Count));
    float* numbers = reinterpret_cast<float*>(&value);
    for (int i = 0; i < Count; ++i) {
        if (!json.Items()[i].IsNumber()) reader.FailToRead(json, "expected a number");
        numbers[i] = static_cast<float>(json.Items()[i].Number());
    }
}

// The chain runs to its end only because AddSpecial returns true; a false from one would leave the
// later types unregistered.
const bool specials =
    FieldReader::AddSpecial<Vec2>(ReadNumbers<Vec2, 2>) && FieldReader::AddSpecial<Vec3>(ReadNumbers<Vec3, 3>) &&
    FieldReader::AddSpecial<Vec4>(ReadNumbers<Vec4, 4>) && FieldReader::AddSpecial<Rect>(ReadNumbers<Rect, 4>) &&
    FieldReader::AddSpecial<Color>([](FieldReader& reader, Color& color, const Json& json) {
        // The four numbers are stored as they stand, not divided by 255 as the text form is.
        if (json.IsArray()) return ReadNumbers<Color, 4>(reader, color, json);
        // ParseColor knows neither file nor field; catching its error here adds both.
        try {
            color = ParseColor(json.Text());
        } catch (const std::exception& error) {
            reader.FailToRead(json, error.what());
        }
    });

}  // namespace

// Six digits are shifted up and given full opacity, so that both forms end as RRGGBBAA: "#FFCB2B"
// becomes 0xFFCB2BFF, which gives 255/255, 203/255, 43/255 and an alpha of 1. The parse has to
// reach the end of the text, so a stray letter among the digits throws too.
Color ParseColor(std::string_view text) {
    unsigned bits = 0;
    const bool isLong = text.size() == 9;
    if ((text.size() != 7 && !isLong) || text[0] != '#' ||
        std::from_chars(text.data() + 1, text.data() + text.size(), bits, 16).ptr != text.data() + text.size())
        throw std::invalid_argument(fmt::format("expected a colour such as \"#FFCB2B\", found '{}'", text));
    if (!isLong) bits = bits << 8 | 0xFF;
    return {(bits >> 24) / 255.f, (bits >> 16 & 255) / 255.f, (bits >> 8 & 255) / 255.f, (bits & 255) / 255.f};
}

// A second reader for the same type replaces the first.
bool FieldReader::AddSpecial(const Type& type, Special read) {
    Specials()[&type] = read;
    return true;
}

void FieldReader::Fail(const Json& at, std::string_view message) const {
    throw std::runtime_error(file.empty() ? std::string(message) : fmt::format("{}:{}: {}", file, at.Line(), message));
}

// Gives "size: expected a list of 2 numbers" while the field "size" is being read, and the bare
// message outside of any field.
std::string FieldReader::InField(std::string_view message) const {
    return field.empty() ? std::string(message) : fmt::format("{}: {}", field, message);
}

void FieldReader::FailToRead(const Json& value, std::string_view why) const { Fail(value, InField(why)); }

void FieldReader::PassOver(const Json& at, const std::string& message) const {
    if (!passesOver && !AssetSource::PassesOver(message)) Fail(at, message);
}

// Keys may come in any order, and members without a key are not touched.
void FieldReader::ReadFields(const Type& type, void* object, const Json& json,
                             std::initializer_list<std::string_view> known) {
    if (!json.IsObject()) Fail(json, fmt::format("expected the fields of {}, found {}", type.Name(), json.KindName()));
    const auto members = type.Members();
    // Puts the outer field's name back on every way out, exceptions included. Without it, an error
    // that follows a nested record would be blamed on the last field inside that record.
    const struct Around {
        std::string_view &now, before = now;
        ~Around() { now = before; }
    } around{field};
    for (auto& [key, value] : json.Entries()) {
        if (Contains(known, key)) continue;
        const Member* wanted = nullptr;
        for (auto* member : members) {
            auto* field = member->Find("Field");
            if (!field) continue;
            if (member->name == key) wanted = member;
            // The arguments of the Field mark are accepted as further names for the member, so
            // files written with those still load.
            for (auto& former : field->arguments)
                if (former.text == key) wanted = member;
        }
        if (!wanted) {
            std::string names;
            for (auto* member : members)
                if (auto* field = member->Find("Field"))
                    names +=
                        (names.empty() ? "" : ", ") + std::string(field->Text().empty() ? member->name : field->Text());
            PassOver(value, fmt::format("{} has no field '{}'; it has: {}", type.Name(), key, names));
            continue;
        }
        field = key;
        // The member may be declared in a base class, whose part need not begin at the object's
        // own address.
        void* owner = type.Cast(object, *wanted->owner);
        if (!wanted->IsProperty()) {
            ReadValue(*wanted->type, wanted->Address(owner), value);
        } else {
            // A property has no address to read into, so the value is built apart and then written
            // in one go. It starts from Create, not from what the property holds now.
            auto temporary = wanted->type->Create();
            ReadValue(*wanted->type, temporary.get(), value);
            wanted->Write(owner, temporary.get());
        }
    }
}

void FieldReader::ReadValue(const Type& type, void* value, const Json& json) {
    // Special readers come first, so a registered type is not treated by its kind, whatever that
    // is.
    if (auto special = Specials().find(&type); special != Specials().end()) return special->second(*this, value, json);
    if (!type.HasOperations()) Fail(json, fmt::format("values of type '{}' can't be authored", type.FullName()));
    const types::Shape& shape = type.Operations();
    auto expect = [&](bool fits, const char* what) {
        if (!fits) FailToRead(json, fmt::format("expected {}, found {}", what, json.KindName()));
    };
    switch (shape.kind) {
        case Type::Kind::Bool:
            expect(json.IsBool(), "true or false");
            *static_cast<bool*>(value) = json.Bool();
            break;
        case Type::Kind::Integer: {
            expect(json.IsInt(), "a whole number");
            const int64_t number = json.Int();
            // One signed byte allows -128 to 127 and one unsigned byte 0 to 255. Eight bytes are
            // left out, as the shift for the upper bound would go past what int64_t holds.
            if (shape.size < 8) {
                const int bits = static_cast<int>(shape.size) * 8;
                const int64_t low = shape.isSigned ? -(1ll << (bits - 1)) : 0,
                              high = (1ll << (shape.isSigned ? bits - 1 : bits)) - 1;
                expect(number >= low && number <= high, "a smaller number");
            }
            // Copies only the first bytes of the number, which are its low ones on a little-endian
            // machine; the range check above makes sure that the rest carries nothing.
            memcpy(value, &number, shape.size);
            break;
        }
        case Type::Kind::Real:
            expect(json.IsNumber(), "a number");
            if (shape.size == 4) {
                *static_cast<float*>(value) = static_cast<float>(json.Number());
            } else {
                *static_cast<double*>(value) = json.Number();
            }
            break;
        case Type::Kind::Text:
            expect(json.IsText(), "a text");
            *static_cast<std::string*>(value) = json.Text();
            break;
        case Type::Kind::Enumeration: {
            auto number = json.IsText() ? type.ValueOf(json.Text()) : std::nullopt;
            // An unknown name may be passed over, and the value then stays as it was. Anything
            // other than a text fails regardless.
            if (!number) {
                std::string names;
                for (auto& enumerator : type.Enumerators())
                    names += (names.empty() ? "" : ", ") + std::string(enumerator.name);
                if (!json.IsText())
                    FailToRead(json, fmt::format("expected one of: {}, found {}", names, json.KindName()));
                PassOver(json, InField(fmt::format("expected one of: {}, found '{}'", names, json.Text())));
                break;
            }
            memcpy(value, &*number, shape.size);
            break;
        }
        case Type::Kind::List:
            expect(json.IsArray(), "a list");
            shape.resize(value, json.Items().size());
            for (size_t i = 0; i < json.Items().size(); ++i)
                ReadValue(*shape.element, shape.at(value, i), json.Items()[i]);
            break;
        case Type::Kind::Map:
            expect(json.IsObject() && shape.key == &TypeOf<std::string>, "an object");
            // Entries that the constructor put in are dropped: the JSON replaces a map and does
            // not add to it.
            shape.clear(value);
            for (auto& [key, entry] : json.Entries()) ReadValue(*shape.element, shape.insert(value, &key), entry);
            break;
        case Type::Kind::Optional:
            if (json.IsNull()) {
                shape.clear(value);
            } else {
                // The element is read in the place that put returns, so it can itself be of any
                // kind that ReadValue takes.
                ReadValue(*shape.element, shape.put(value), json);
            }
            break;
        case Type::Kind::Pointer:
            ReadReference(type, value, json);
            break;
        default:
            ReadFields(type, value, json);
    }
}

void FieldReader::ReadReference(const Type& type, void* value, const Json& json) {
    const types::Shape& shape = type.Operations();
    const Type& target = *shape.element;
    if (json.IsNull()) return shape.clear(value);
    if (!json.IsText())
        FailToRead(json, fmt::format("expected the path of a {}, found {}", target.Name(), json.KindName()));
    const std::string& path = json.Text();
    const bool isBelowHere = path.starts_with("./");
    // "/panel/button" looks for "panel/button" from the root, "./label" for "label" from `here`,
    // and "/" alone means the root itself. If the reader was given no such starting object, the
    // path is tried as that of an asset instead.
    if (Object* from = isBelowHere ? here : root; from && (isBelowHere || path.starts_with('/'))) {
        const std::string_view place = std::string_view(path).substr(isBelowHere ? 2 : 1);
        Object* object = place.empty() ? from : from->FindChild(place);
        if (!object) Fail(json, fmt::format("there is no object '{}' in this template", path));
        if (&target == &TypeOf<Object>) return shape.take(value, object);
        // The first component that is a target, or derives from it or implements it, is taken. The
        // cast is needed because the target's part may lie elsewhere within the component.
        for (auto& component : object->Components()) {
            const Type& exact = Type::Of(*component);
            if (void* found = exact.Cast(Type::Whole(*component), target)) return shape.take(value, found);
        }
        Fail(json, fmt::format("'{}' has no {}", path, target.Name()));
    }
    Asset* asset = Resources::Load(target, path);
    void* found = nullptr;
    if (asset) {
        // A reader may make a class that no header declares; then the asset is at its place within the target.
        const Type& exact = Type::Of(*asset);
        found = exact.IsKnown() ? exact.Cast(Type::Whole(*asset), target) : target.FromBase(asset, TypeOf<Asset>);
    }
    if (!found) Fail(json, fmt::format("there is no {} '{}'", target.Name(), path));
    shape.take(value, found);
}

}  // namespace engine
