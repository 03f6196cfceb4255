/*
 * Computes a request's signature as the hex text of an HMAC-SHA256.
 */
#include "game/backend/Signature.h"

#include "engine/base/Digest.h"

namespace backend {

std::string Sign(std::string_view endpoint, std::string_view text, std::string_view signersSecret,
                 std::string_view gameSecret, std::string_view nonce) {
    // Rounds down: abcde splits into ab and cde. Both sides must join the pieces in the same
    // order, or their signatures differ.
    const size_t half = signersSecret.size() / 2, halfOfGame = gameSecret.size() / 2;
    const std::string key = fmt::format("{}{}{}{}{}", signersSecret.substr(0, half), gameSecret.substr(0, halfOfGame),
                                        nonce, signersSecret.substr(half), gameSecret.substr(halfOfGame));
    return engine::ToHex(engine::HmacSha256(key, std::string(endpoint).append(text)));
}

}  // namespace backend
