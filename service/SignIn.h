#pragma once

// Whose an account elsewhere is. Whoever signs in there gets a token, which says who he is and for which game; the provider
// signs it with a key whose public half everybody may read. With those keys in the world's folder, in sign-in.json, each phone
// on which he signs in with that account is his:
//
//     {"google": {"issuer": "https://provider", "audience": "this game's id there", "keys": [{"kid": …, "n": …, "e": …}]}}
//
// "keys" is as the provider publishes it (a JSON Web Key Set of RSA keys), and has to follow when he changes them.

#include "engine/base/Json.h"

namespace service {

class SignInKeys {
public:
    explicit SignInKeys(const std::string& folder);
    bool HasAnyFor(const std::string& accountType) const { return providers.Has(accountType); }
    std::string FindMistake() const;  // empty if there is none
    bool Prove(const std::string& accountType, const std::string& account, std::string_view token, int64_t now) const;

private:
    engine::Json providers;
};

}  // namespace service
