#pragma once

// Records to JSON and back: what the game stores, sends and receives.
//
//     struct RECORD("piggyBank") PiggyBankState {
//         KEY("cc") int CollectedCoins = 0;
//         KEY("id") std::optional<std::string> VaultId;      // left out while there is none
//     };
//     std::string text = JsonSerializer::Encode(state);
//     if (auto read = JsonSerializer::Decode<PiggyBankState>(text)) …
//
// What a text lacks keeps the constructor's value, and keys that no member has are passed over. A class that may stand
// where its base is declared has an id, JSONTYPE("gift"), written under "_type_". Texts that are no JSON give none;
// values that do not fit their member throw a JsonException that names the member. Threads may use it side by side.

#include "engine/base/Json.h"
#include "engine/types/Marks.h"
#include "engine/types/Tables.h"
#include "game/foundation/Names.h"

namespace foundation {

using engine::Json;
using engine::Type;
using engine::TypeOf;

class JsonException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};
class DuplicateSerializableNameException : public JsonException {
public:
    using JsonException::JsonException;
};

// The second argument of KEY. By default optional texts, numbers and objects are left out while there is none.
enum class NullOmissionOption { DefaultBehavior = 0, NeverOmitNull = 1, AlwaysOmitNull = 2 };

struct IJsonSerializationCallback {
    virtual ~IJsonSerializationCallback() = default;
    virtual void PreSerialize() {}
    virtual void PostDeserialize() {}
};

// A member whose content its record does not describe: a list or an object.
struct JsonTreeValue {
    Json IncomingValue;

    // The items of a list, or the one object; none if it is neither.
    template <class T> std::optional<std::vector<T>> GetValuesAsIEnumerable() const;
};

class JsonSerializer {
public:
    template <class T> static std::string Encode(const T& object) {
        return EncodeText(Exact(object), Whole(object), true);
    }
    template <class T> static std::optional<T> Decode(std::string_view text) {
        const auto json = ParseText(text);
        if (!json || json->IsNull()) return std::nullopt;
        return FromJson<T>(*json);
    }
    // An object of T or of the class derived from it that the text names; none if it names a stranger.
    template <class T> static std::shared_ptr<T> DecodeShared(std::string_view text) {
        std::shared_ptr<T> object;
        if (const auto json = ParseText(text)) DecodeValue(Known<std::shared_ptr<T>>(), &object, *json);
        return object;
    }

    // Without a type key at the top.
    template <class T> static Json ToJson(const T& object) { return EncodeValue(Exact(object), Whole(object)); }
    template <class T> static T FromJson(const Json& json) {
        T value{};
        DecodeValue(Known<T>(), &value, json);
        return value;
    }
    template <class T> static void Apply(T& object, const Json& json) {
        ApplyObject(Exact(object), Whole(object), json);
    }

    // The same for whoever has only the type.
    static std::string EncodeText(const Type& exact, const void* object, bool withTypeKey = false);
    static Json EncodeValue(const Type& exact, const void* object);
    static void DecodeValue(const Type& declared, void* value, const Json& json);
    static void ApplyObject(const Type& exact, void* object, const Json& json);

    static std::string WriteText(const Json& json);  // numbers as the game's services expect them
    static std::optional<Json> ParseText(std::string_view text);

private:
    template <class T> static const Type& Known() {
        (void)engine::types::isKnown<T>;
        return TypeOf<T>;
    }
    template <class T> static const Type& Exact(const T& object) {
        if constexpr (std::is_polymorphic_v<T>) {
            if (const Type& exact = Type::Of(object); exact.IsKnown()) return exact;
        }
        return Known<T>();
    }
    template <class T> static void* Whole(const T& object) {
        if constexpr (std::is_polymorphic_v<T>) {
            if (Type::Of(object).IsKnown()) return Type::Whole(const_cast<T&>(object));
        }
        return const_cast<T*>(&object);
    }
};

template <class T> std::optional<std::vector<T>> JsonTreeValue::GetValuesAsIEnumerable() const {
    if (IncomingValue.IsObject()) return std::vector<T>{JsonSerializer::FromJson<T>(IncomingValue)};
    if (!IncomingValue.IsArray()) return std::nullopt;
    return JsonSerializer::FromJson<std::vector<T>>(IncomingValue);
}

std::string GeneralNumberText(double number);  // at most 15 digits: "1E+20", "0.1"

}  // namespace foundation
