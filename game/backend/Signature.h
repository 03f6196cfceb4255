#pragma once

// What the game and its service have agreed on for every request: it is one JSON object, posted to the address of its
// endpoint, and a header says that it comes from a device or user that both know.

#include "game/foundation/Names.h"

namespace backend {

inline constexpr std::string_view signatureHeader = "x-cloud-signature";
inline constexpr std::string_view installIdHeader = "x-corvane-install-id";

// Over the endpoint and the text exactly as it is posted. The key is made of three secrets: the signer's own, the
// game's, and the one that the service has sent last.
std::string Sign(std::string_view endpoint, std::string_view text, std::string_view signersSecret,
                 std::string_view gameSecret, std::string_view nonce);

}  // namespace backend
