#pragma once

// Entities as JSON, one member per component, named like its class:
//
//     {"BoardPosition": {"x": 3, "y": 4}, "Colorable": {"Color": "Blue"}}
//
// The keys inside are those of the components' KEY marks. What such a text does not name, or sets to something that
// does not convert, keeps its value; unknown names are ignored (the build refuses both, see FindSlips).
// Enumerations may be written by name, numbers as text, and a text that holds JSON as that JSON.

#include "engine/base/Json.h"
#include "game/match3/Entity.h"

namespace match3 {

// The keyed members of any object; of a subclass, pass its own type.
Json ToJson(const void* object, const Type& type);
void ReadJson(void* object, const Type& type, const Json& json);

// Implemented by classes that are stored in another form than they are used in.
class IJsonSerializationCallback {
public:
    virtual ~IJsonSerializationCallback() = default;
    virtual void PreSerialize() = 0;     // before it is written; the entity writes a copy of the component
    virtual void PostDeserialize() = 0;  // after it was read
};

// The entity's components in the order of their numbers. Identifiable is left out, as the id stands beside the text.
std::string ToJson(const Entity& entity);

// Overwrites what the JSON names. Components that the entity lacks are added first, if that is allowed. Text that is no
// JSON object is refused with an exception.
void DeserializeComponentsFromJson(Entity& entity, std::string_view json, bool addMissing);

// What entity JSON says in vain: names that mean nothing, and values that don't convert.
struct Slip {
    std::string member;   // "Health.Hitpoints"
    std::string fault;    // "must be a whole number, not "two""
    int line = 0;         // in the text that the JSON was read from
    bool isName = false;  // that means nothing here, but may to a newer game
};
std::vector<Slip> FindSlips(const Json& entityJson);

}  // namespace match3
