#pragma once

// Marks stand before what they describe and tell the type tables (Type.h) what the game may do with it. The compiler
// sees nothing of them; the generator in tools/types reads them from the headers during the build. Nothing is
// registered by hand.
//
//     struct RECORD("piggyBank") PiggyBankState {            // a saved record
//         KEY("cc") int CollectedCoins = 0;                  // and its member's name in JSON
//     };
//     class BOARDCOMPONENT(60) Health : public Component<Health> {
//         KEY("Hitpoints") int Hitpoints() const;            // a property: read by this function
//         void SetHitpoints(int value);                      // and written by this one
//     };
//     COMMAND("coins", "Adds coins") void AddCoins(int amount);
//
// A mark stands first: before static, virtual, explicit and a parameter's type; after template<…>, struct, class or
// enum class. Its arguments are texts, numbers and enumerators readable from the global namespace.

#define MARK(name, ...) [[maybe_unused]]

// Members.
#define KEY(...) MARK("Key", __VA_ARGS__)  // name in JSON; a NullOmissionOption may follow
// FIELD: set in templates, by the name that follows if there is one. FIELD(0): a bundle's view may lack it
// (game/feature/FeatureBundle.h).
#define FIELD(...) MARK("Field", __VA_ARGS__)
#define BUTTON(name) MARK("Button", #name)               // event raised by the template's handler of that name
#define PROVIDES MARK("Provides")                        // of a composer: the container offers it to others
#define SCHEMAENUM(...) MARK("SchemaEnum", __VA_ARGS__)  // a text of the list with this name; true: or a new one

// What they are, for who sets the game up (game/foundation/Schema.h); of classes too.
#define TITLE(text) MARK("Title", text)
#define DESCRIPTION(text) MARK("Description", text)
#define REQUIRED MARK("Required")      // it must be present
#define REQUIREALL MARK("RequireAll")  // of a record: all of its members must

// Functions.
#define HANDLER MARK("Handler")                    // method that a template or a message calls by name
#define COMMAND(...) MARK("Command", __VA_ARGS__)  // called from the console: name, description
#define ENUMVALUES(name) MARK("EnumValues", name)  // gives such a list; the server knows all others

// Classes.
#define RECORD(...) MARK("Record", __VA_ARGS__)                // saved: its name there
#define CONFIG(...) MARK("Config", __VA_ARGS__)                // configuration module: its name
#define EVENT(...) MARK("Event", __VA_ARGS__)                  // analytics event: name, category
#define JSONTYPE(...) MARK("JsonType", __VA_ARGS__)            // may stand for its base; id under which it reads back
#define PUBLICDATA(key) MARK("PublicData", key)                // shown to other players
#define ASSET(...) MARK("Asset", __VA_ARGS__)                  // authored as text, a data asset
#define COMPONENT() MARK("Component")                          // templates put it on objects of the scene
#define BOARDCOMPONENT(number) MARK("BoardComponent", number)  // what a piece on the board has; the order counts
#define REQUIRES(type) MARK("Requires", &::engine::TypeOf<type>)  // companion component
#define ORDER(...) MARK("Order", __VA_ARGS__)  // among the updates of a frame, group of its late ones
#define TUTORIAL(id) MARK("Tutorial", id)      // condition, model, data or events of tutorials
#define MAPFEATURE MARK("MapFeature")          // handler of a feature that shows on the main map
#define CONSTANTS MARK("Constants")            // its static texts are known by name
#define FLAGS MARK("Flags")                    // enumeration: any number is a value
