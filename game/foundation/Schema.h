#pragma once

// What an editor for the server's configuration must know of our records, as a JSON schema. Types, defaults, allowed
// numbers of enumerations and the classes that may stand for a base come from the record itself; marks add the rest:
//
//     struct CONFIG("LivesConfig") TITLE("Lives") LivesConfig {
//         KEY("maxLives") MINIMUM(1) MAXIMUM(20) DESCRIPTION("Full hearts") int MaxLives = 5;
//         KEY("refill") FORMAT(duration) REQUIRED int RefillSeconds = 1800;
//         KEY("gift") STRINGENUM("Rake", "Spade") std::string Gift;
//     };
//     std::string text = SchemaOf(TypeOf<LivesConfig>).WriteIndented();     // on the console: schema LivesConfig
//
// What an event tells is shown in the same way: schema vaultCoinsAdded. A member without DESCRIPTION is described by the
// remark at the end of its line, an event by the one above it.
//
// The game itself reads none of this; the build refuses packaged settings with a text that isn't allowed.

#include "engine/base/Json.h"
#include "engine/types/Marks.h"
#include "engine/types/Type.h"
#include "game/foundation/Names.h"

#define IGNOREPROPERTY MARK("IgnoreProperty")  // left out of the schema
#define MINIMUM(number) MARK("Minimum", number)
#define MAXIMUM(number) MARK("Maximum", number)
#define FORMAT(format) MARK("Format", ::foundation::schema::Format::format)
#define DEVELOPMENTSTATE(state) MARK("DevelopmentState", ::foundation::schema::DevelopmentState::state)  // repeatable
#define PLATFORM(platform) MARK("Platform", ::foundation::schema::Platform::platform)                    // repeatable

// The texts that a member may hold.
#define STRINGENUM(...) MARK("StringEnum", __VA_ARGS__)
#define CONSTANTENUM(type) MARK("ConstantEnum", &::engine::TypeOf<type>)  // the constants of a class marked CONSTANTS
// SCHEMAENUM("InventoryItems"), for what a list with that name holds, is among the marks that everybody has.

// How the editor shows it.
#define GRIDCOLUMNS(number) MARK("GridColumns", number)  // of twelve
#define ARRAYFORMAT(format) MARK("ArrayFormat", ::foundation::schema::ArrayFormat::format)
#define HEADERTEMPLATE(text) MARK("HeaderTemplate", text)  // above each element of a list

namespace foundation {

namespace schema {
enum class Format { date, datetime, duration, gameItemAmount, gameItemId, imageUrl };
enum class ArrayFormat { tabs, table, navbar, dropdown };
enum class DevelopmentState { Default, dev, prod };
enum class Platform { Default, ios, android, fireos, webgl, windows, osx };
}  // namespace schema

Json SchemaOf(const Type& record);
Json AllowedTexts(const engine::Member& member);  // a list; null if it may hold any

COMMAND("schema", "What an editor must know of a record, or what an event tells: schema NAME") std::string PrintSchema(
    const std::string& name);

}  // namespace foundation
