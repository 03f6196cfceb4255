#pragma once

// What no honest game asks is refused before anybody looks at it. How much each endpoint may be told stands in one list, which
// docs/service.md shows:
//
//     const Json question = ReadQuestion("/team/v1/create", text);          // or a Refusal
//     CheckSize(progress, MeasureOf("/game/v2/user-settings/patch"));       // the same for what it has led to

#include "engine/base/Json.h"

namespace service {

class Service;

struct Measure {
    int kilobytes = 64;
    int depth = 20;      // of values in each other; a key such as "a.b.c" is three deep
    int entries = 1000;  // of one object or list
    bool operator==(const Measure&) const = default;
};
// In all. Whoever has reached everything has some 10,000; what is kept is read each time that he asks for it.
inline constexpr int mostValues = 30'000;
// By the path of an endpoint; the empty one is for all that are not named.
const std::map<std::string_view, Measure>& Measures();
Measure MeasureOf(std::string_view path);

void CheckSize(const engine::Json& value, const Measure& most);
// Whether a JSON text may have no more values than that. Else nobody reads it: a megabyte of brackets takes as long as a thousand
// usual questions, and nobody has looked yet who has signed it.
bool MayBeRead(std::string_view text);
engine::Json ReadQuestion(std::string_view path, const std::string& text);
void CheckRoom(const Service& service);  // refuses what is large, or new, while the disk is nearly full

// Others' words for a terminal, which obeys some characters, whoever has written them. Lines stay, and nothing gets longer.
std::string PlainText(std::string_view text);
std::string PlainLine(std::string_view text);  // the same in one line

}  // namespace service
