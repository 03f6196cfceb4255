#pragma once

// Small work on texts that come from players, links and stores.

#include "game/foundation/Names.h"

namespace foundation {

// 32 upper-case digits; signatures and the names of downloaded files are built on them. Each UTF-16 unit beyond ASCII
// counts as "?".
std::string CreateMd5(std::string_view text);

std::string_view Trim(std::string_view text);  // without white space around it

// As logs, reports and stored texts have it.
inline const char* TrueOrFalse(bool value) { return value ? "True" : "False"; }

// Without the characters beyond the basic plane, emoji among them.
std::string StripEmojis(std::string_view text);

std::string Shortened(std::string_view text, int mostCharacters);  // with "..." behind them, if there are more

// "1,,3"; cut to less than maxLength, with "..." at its end, if that is given.
std::string ToConcatenatedString(const std::vector<std::string>& parameters, int maxLength = 0);

std::string UnescapeUnicodeSequences(std::string_view text);  // "caf\u00e9" written out

std::string UrlDecode(std::string_view text);
// As it may stand in an address: all but letters, digits, "-_.~" and what is named here is written as "%20".
std::string UrlEncode(std::string_view text, std::string_view alsoPlain = "");
// What stands after the first "?" of an address, decoded. A key that comes twice throws.
std::map<std::string, std::string> ParseQueryParams(std::string_view address);

// The entries of a store receipt: Base64 of {"key" = "value"; …}. None, and a line in the log, if it is something else.
std::optional<std::map<std::string, std::string>> Base64StringToDictionary(std::string_view data);

// Names a GUID, written with lower-case digits and dashes, by a number that is the same on every device.
uint64_t Fingerprint64(std::string_view guid);

}  // namespace foundation
