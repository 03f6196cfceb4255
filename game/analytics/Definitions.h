#pragma once

// How an event travels: not by the names of its parameters, but in numbered columns, which the service turns back. Both
// work that out from the same classes, so nobody writes it down.

#include "engine/base/Json.h"
#include "engine/types/Type.h"
#include "game/foundation/Names.h"

namespace analytics {

struct EventDefinition {
    struct Column {
        std::string encodedName;  // "i_param3": integers i, real numbers f, yes or no b, moments ts, texts s
        std::string parameterName;
    };
    std::string eventName;
    std::string hash;  // another one as soon as a column means something else
    std::vector<Column> parameters;
    std::vector<Column> states;  // with which id each state was told last
    bool isState = false;
    bool isPersonal = false;  // marked PERSONALDATA as a whole: the log has only its name

    Json Encode(const Json& parameters) const;               // from names to columns
    Json Record(const Json& parameters, double time) const;  // the same, with its name and time
    Json Decode(const Json& record) const;                   // and back; other entries are left out
};

// Of all classes with the mark EVENT and a name. Throws for a parameter that no column can take.
EventDefinition Define(const Type& event);
const std::map<std::string, EventDefinition, std::less<>>& Definitions();

}  // namespace analytics
