#pragma once

// Marks stand before what they describe and tell the type tables (Type.h) what the game may do with it. The compiler
// sees nothing of them; the generator in tools/types reads them from the headers during the build. Nothing is
// registered by hand.
//
//     struct RECORD("piggyBank") PiggyBankState {            // a saved record
//         KEY("cc") int CollectedCoins = 0;                  // and its member's name in JSON
//     };
//     class COMPONENT(60) Health : public Component<Health> {
//         KEY("Hitpoints") int Hitpoints() const;            // a property: read by Hitpoints(), written by
//         SetHitpoints(v)
//     };
//     COMMAND("coins", "Adds coins") void AddCoins(int amount);
//
// A mark stands first: before static, virtual, explicit and a parameter's type; after template<…> and struct or class.
// Its arguments are texts, numbers and enumerators readable from the global namespace.

#define MARK(name, ...) [[maybe_unused]]

#define KEY(...) MARK("Key", __VA_ARGS__)              // name in JSON
#define JSONTYPE(...) MARK("JsonType", __VA_ARGS__)    // class: id under "_type_"; true: may stand for its base
#define CONFIG(...) MARK("Config", __VA_ARGS__)        // class: name of a configuration module
#define RECORD(...) MARK("Record", __VA_ARGS__)        // class: name of a saved record
#define EVENT(...) MARK("Event", __VA_ARGS__)          // class: name and category of an analytics event
#define COMPONENT(...) MARK("Component", __VA_ARGS__)  // class: number where the order of classes counts
#define ASSET(...) MARK("Asset", __VA_ARGS__)          // class: authored as text, a data asset
#define FIELD(...) MARK("Field", __VA_ARGS__)          // set in templates; former names may follow
#define HANDLER MARK("Handler")                        // method that a template or a message calls by name
#define BUTTON(name) MARK("Button", #name)             // event raised by the template's handler of that name
#define PROVIDES MARK("Provides")                      // member of a composer that the container offers to others
#define COMMAND(...) MARK("Command", __VA_ARGS__)      // function called from the console: name, description
#define ORDER(...) MARK("Order", __VA_ARGS__)          // class: place among the updates of a frame, group of its late ones
#define REQUIRES(type) MARK("Requires", &::engine::TypeOf<type>)  // class: companion component
#define CONSTANTS(...) MARK("Constants", __VA_ARGS__)             // class: its static texts are known by name
