#pragma once

#include "engine/base/DateTime.h"
#include "game/foundation/Proposed.h"
#include "game/foundation/Schema.h"

namespace schematest {

struct CONSTANTS OldTools {
    inline static const std::string RAKE = "rake";
    inline static const std::string NONE = "";
};
struct CONSTANTS Tools : OldTools {
    inline static const std::string SPADE = "spade";
};

ENUMVALUES("flowers") inline std::vector<std::string> Flowers() { return {"rose", "tulip"}; }

enum class Season { Spring = 1, Autumn = 3 };

struct Prize {
    virtual ~Prize() = default;
};
struct JSONTYPE("schemaCoins") REQUIREALL CoinPrize : Prize {
    KEY("n") int Number = 1;
};

struct TITLE("A bed") Bed {
    KEY("w") MINIMUM(0.5) MAXIMUM(20) GRIDCOLUMNS(6) double Width = 2;
    KEY("t") FORMAT(duration) REQUIRED int Seconds = 60;
    KEY("p") PLATFORM(ios) PLATFORM(android) DEVELOPMENTSTATE(dev) bool Fenced = false;
    KEY("s") Season When = Season::Autumn;
    KEY("a") STRINGENUM("x", "y") std::string Letter = "y";
    KEY("b") CONSTANTENUM(::schematest::Tools) std::optional<std::string> Tool;
    KEY("c") SCHEMAENUM("flowers") std::string Flower;
    KEY("in") ARRAYFORMAT(table) HEADERTEMPLATE("Bed") std::vector<Bed> Inner;
    KEY("g") std::shared_ptr<Prize> Gift;
    KEY("hidden") IGNOREPROPERTY int Hidden = 0;
};

struct MARK("RequiredOfBase", "w") WideBed : Bed {};

struct NoTexts {
    KEY("a") STRINGENUM() std::string Letter;
};

// ---- What people say of it ----
// A bed was dug.
// Once for each.
struct EVENT("schemaBedMade") MARK("ValidationRequired", false) BedMade {
    int Length = 0;  // in steps; "0": unknown
    std::string Owner;
    std::optional<double> Depth;
    std::optional<engine::DateTime> Watered;
};
struct Row {
    KEY("a") int Length = 0;                              // from the gate
                                                          // to the well
    KEY("b") DESCRIPTION("Its own words") int Width = 0;  // not these
    KEY("c") std::string Place = "http://garden";
    KEY("d") PROPOSED(-1) int Most = 0;
    KEY("e") PROPOSED(true) bool IsOpen = false;
    KEY("f") std::vector<int> Percent{100, 50};
};

}  // namespace schematest
