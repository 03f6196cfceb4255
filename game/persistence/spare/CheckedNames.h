#pragma once

// Names that some databases of the service take for paths and operators. A build that is still in the making can refuse to
// save a record that has one:
//
//     UserSettings settings(storage, {.dataValidation = CheckNames});

#include "engine/base/Json.h"
#include "game/foundation/Names.h"

namespace persistence {

class InvalidKeyException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

inline void CollectRefused(const Json& table, std::vector<std::string>& names) {
    for (auto& [name, value] : table.Entries()) {
        if (name.find_first_of(".$") != name.npos) names.push_back(name);
        if (value.IsObject()) CollectRefused(value, names);
    }
}

inline void CheckNames(const Json& record) {
    std::vector<std::string> names;
    CollectRefused(record, names);
    if (!names.empty())
        throw InvalidKeyException(fmt::format("Invalid key found in patch data: {}.", fmt::join(names, ", ")));
}

}  // namespace persistence
