/*
 * Passes sealing on to the phone, so that the SealedRecord template does without the device
 * header.
 */
#include "game/accounts/SealedRecord.h"

#include "engine/device/Phone.h"

namespace accounts {

std::string SealByPhone(const std::string& text) { return engine::Phone::Get().Seal(text); }
std::optional<std::string> UnsealByPhone(const std::string& sealed) { return engine::Phone::Get().Unseal(sealed); }

}  // namespace accounts
