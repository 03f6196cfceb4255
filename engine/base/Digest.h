#pragma once

// Digests and packed texts. Digests are raw bytes; ToHex makes them readable.

namespace engine {

std::string Md5(std::string_view bytes);
std::string Sha1(std::string_view bytes);
std::string Sha256(std::string_view bytes);
std::string HmacSha256(std::string_view key, std::string_view message);
bool SameDigest(std::string_view a, std::string_view b);  // takes equally long wherever they differ

// With a key of 32 bytes; who changes the result gets nothing out of it. The same text looks different each time.
std::string Encrypt(std::string_view key, std::string_view text);
std::optional<std::string> Decrypt(std::string_view key, std::string_view encrypted);

std::string ToHex(std::string_view bytes);  // lower case

std::string ToBase64(std::string_view bytes);
std::string ToBase64Url(std::string_view bytes);               // with - and _, without = at the end
std::optional<std::string> FromBase64(std::string_view text);  // either form

std::string Gzip(std::string_view bytes);  // the same bytes give the same file: it holds no time
std::optional<std::string> Gunzip(std::string_view file, size_t mostBytes = 256 << 20);

std::string NewUuid();  // random, such as 5b2f0a7c-93d1-4e0a-b3c5-0a1f52d7c6e4

}  // namespace engine
