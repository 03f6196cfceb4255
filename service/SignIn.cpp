/*
 * Checks signed sign-in tokens against the keys of providers from a JSON file, which is read once,
 * on construction. FindMistake says in words what is wrong with that file, and Prove decides about
 * one token: it cuts the text at its dots, compares the claims with the provider's settings and
 * tries the keys whose "kid" fits. Both build OpenSSL keys through ReadKey. Neither changes
 * anything, so a new key in the file counts from the next construction on.
 */
#include "service/SignIn.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/param_build.h>

#include "engine/base/Digest.h"
#include "engine/base/Files.h"

namespace service {

using engine::FromBase64;
using engine::Json;

template <auto free> struct Freeing {
    template <class T> void operator()(T* one) const { free(one); }
};
template <class T, auto free> using Owned = std::unique_ptr<T, Freeing<free>>;
using Key = Owned<EVP_PKEY, EVP_PKEY_free>;

static const unsigned char* Bytes(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }

// Text that isn't Base64 becomes no bytes, and so the number 0. The result is null if OpenSSL
// makes no key of the two numbers, and both callers test for that.
static Key ReadKey(const Json& key) {
    const auto number = [&](const char* name) {
        const std::string bytes = FromBase64(key[name].Text()).value_or("");
        return Owned<BIGNUM, BN_free>(BN_bin2bn(Bytes(bytes), static_cast<int>(bytes.size()), nullptr));
    };
    const auto modulus = number("n"), exponent = number("e");
    const Owned<OSSL_PARAM_BLD, OSSL_PARAM_BLD_free> builder(OSSL_PARAM_BLD_new());
    OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_N, modulus.get());
    OSSL_PARAM_BLD_push_BN(builder.get(), OSSL_PKEY_PARAM_RSA_E, exponent.get());
    // Until this call the builder just points at the two numbers, so they have to live at least
    // until here.
    const Owned<OSSL_PARAM, OSSL_PARAM_free> parameters(OSSL_PARAM_BLD_to_param(builder.get()));
    const Owned<EVP_PKEY_CTX, EVP_PKEY_CTX_free> context(EVP_PKEY_CTX_new_from_name(nullptr, "RSA", nullptr));
    EVP_PKEY* made = nullptr;
    if (EVP_PKEY_fromdata_init(context.get()) == 1)
        EVP_PKEY_fromdata(context.get(), &made, EVP_PKEY_PUBLIC_KEY, parameters.get());
    return Key(made);
}

static bool HasSigned(const Json& key, std::string_view words, std::string_view signature) {
    const Key known = ReadKey(key);
    const Owned<EVP_MD_CTX, EVP_MD_CTX_free> digest(EVP_MD_CTX_new());
    // OpenSSL gives 0 or less for a wrong signature or an error, so the result is compared with 1:
    // a negative number would count as true.
    return known && EVP_DigestVerifyInit(digest.get(), nullptr, EVP_sha256(), nullptr, known.get()) == 1 &&
           EVP_DigestVerify(digest.get(), Bytes(signature), signature.size(), Bytes(words), words.size()) == 1;
}

static Json ReadPart(std::string_view part) {
    try {
        return Json::Parse(FromBase64(part).value_or(""));
    } catch (const std::exception&) {
        return {};  // anybody may send anything
    }
}

SignInKeys::SignInKeys(const std::string& folder) {
    const std::string file = folder + "/sign-in.json";
    if (engine::Files::Exists(file)) providers = Json::Parse(engine::Files::Read(file).value_or(""), file);
}

std::string SignInKeys::FindMistake() const {
    for (auto& [name, provider] : providers.Entries()) {
        if (name != "google" && name != "apple")
            return fmt::format("no game signs in with \"{}\", but with \"google\" and \"apple\"", name);
        for (const char* needed : {"issuer", "audience"})
            if (provider[needed].Text().empty()) return fmt::format("\"{}\" has no \"{}\"", name, needed);
        const auto& keys = provider["keys"].Items();
        if (keys.empty() || !std::ranges::all_of(keys, [](auto& key) { return ReadKey(key) != nullptr; }))
            return fmt::format("\"{}\" has no \"keys\", or one that can't be read", name);
    }
    return providers.IsNull() || providers.IsObject() ? "" : "It is no object";
}

// A token is "head.claims.signature", each in Base64.
bool SignInKeys::Prove(const std::string& accountType, const std::string& account, std::string_view token,
                       int64_t now) const {
    const Json& provider = providers[accountType];
    // In "aa.bb.cc" first is 2 and last is 5, so the claims are the two characters from 3 on.
    const size_t first = token.find('.'), last = token.rfind('.');
    if (first == token.npos || first == last) return false;
    const Json head = ReadPart(token.substr(0, first)), claims = ReadPart(token.substr(first + 1, last - first - 1));
    // Without the test for empty text, a setting that is missing would match a claim that is
    // missing.
    const auto says = [&](const char* claim, const std::string& wanted) {
        return !wanted.empty() && claims[claim].Text() == wanted;
    };
    // HasSigned works with SHA-256 whatever the token names, so another "alg" ends here. A token
    // whose "exp" is 1000 is refused at 1000 already.
    if (head["alg"].Text() != "RS256" || !says("iss", provider["issuer"].Text()) ||
        !says("aud", provider["audience"].Text()) || !says("sub", account) || claims["exp"].Number() <= now)
        return false;
    const std::string signature = FromBase64(token.substr(last + 1)).value_or("");
    return std::ranges::any_of(provider["keys"].Items(), [&](const Json& key) {
        return key["kid"] == head["kid"] && HasSigned(key, token.substr(0, last), signature);
    });
}

}  // namespace service
