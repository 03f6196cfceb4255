/*
 * Sample types that give the JSON serializer a spread of shapes to write and read. Record puts
 * numbers, optionals, enums, dates, containers and shared pointers side by side under short keys,
 * while the small types around it bring inheritance with and without type names, and one key in
 * two bases.
 */
#pragma once

#include "engine/base/DateTime.h"
#include "engine/base/Math.h"
#include "game/foundation/JsonSerializer.h"

namespace testtypes {

enum class Fruit { None = 0, Apple = 1, Pear = 2, Unknown = 9 };
enum class Shade { Light, Dark };
// As flags the values combine: Monday and Tuesday together are 3, which has no name of its own.
enum class FLAGS Days { Monday = 1, Tuesday = 2 };

struct Gift {
    virtual ~Gift() = default;
    KEY("n") int Number = 1;
};
struct JSONTYPE("coins") CoinGift : Gift {
    KEY("c") int Coins = 0;
};
struct PlainGift : Gift {};
struct JSONTYPE() BoxedGift : Gift {  // may stand for a gift, and reads back as one
    KEY("b") int Boxes = 4;
};

struct Person {
    virtual ~Person() = default;
    KEY("a") int Age = 30;
};
struct Gardener : Person {
    KEY("s") int Spades = 1;
};

struct Record {
    KEY("i") int Int = 3;
    KEY("l") int64_t Long = 0;
    KEY("f") float Float = 0;
    KEY("d") double Double = 0;
    KEY("t") std::string Text = "kept";
    KEY("o") std::optional<std::string> Maybe;
    KEY("on", ::foundation::NullOmissionOption::NeverOmitNull) std::optional<std::string> Always;
    KEY("e") Fruit Favourite = Fruit::Apple;
    KEY("eo") std::optional<Shade> MaybeShade;
    KEY("w") engine::DateTime When;
    KEY("k") engine::Color Colour;
    KEY("g") std::vector<std::shared_ptr<Gift>> Gifts;
    KEY("m") std::map<std::string, int> Amounts;
    KEY("j") engine::Json Anything;
    KEY("u") uint64_t Unsigned = 0;
    KEY("y") Days Open = Days::Monday;
    KEY("one") std::shared_ptr<Gift> One;
    KEY("who") std::shared_ptr<Person> Who;
    KEY("ns") std::map<int, std::optional<float>> ByNumber;
    // Shared pointers compare by address, so two records with equal but separately created gifts
    // or persons are unequal; compare what they point to instead.
    bool operator==(const Record&) const = default;
};

struct Loose {
    KEY("v") foundation::JsonTreeValue Values;
};

struct OneScore {
    KEY("score") int A = 0;
};
struct OtherScore {
    KEY("score") int B = 0;
};
struct Twice : OneScore, OtherScore {};  // within one class the build refuses it

}  // namespace testtypes
