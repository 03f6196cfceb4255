/*
 * Wraps OpenSSL and zlib so that callers pass and get plain strings of bytes. The digests share
 * one helper, and the encrypted form carries its nonce and tag along, so Decrypt needs nothing but
 * the key. Input that may come from elsewhere is answered with nullopt when it doesn't fit,
 * whereas a failing library throws. No state is shared between calls but the digest kinds, each
 * fetched once.
 */
#include "engine/base/Digest.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>
#include <zlib.h>

namespace engine {

namespace {

std::string Digest(const EVP_MD* kind, std::string_view bytes) {
    // Room for the longest digest; the real length is known only afterwards, and the string is cut
    // to it.
    std::string digest(EVP_MAX_MD_SIZE, '\0');
    unsigned length = 0;
    if (!EVP_Digest(bytes.data(), bytes.size(), reinterpret_cast<unsigned char*>(digest.data()), &length, kind,
                    nullptr))
        throw std::runtime_error("The digest is not available");
    digest.resize(length);
    return digest;
}

// Looking a kind up by name takes longer than digesting a short text.
const EVP_MD* Fetch(const char* name) { return EVP_MD_fetch(nullptr, name, nullptr); }

constexpr std::string_view base64Digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// Takes the digits of both alphabets, so + and - are both 62, / and _ both 63. Other characters, =
// included, give -1.
int Base64Value(char c) {
    if (c == '-') return 62;
    if (c == '_') return 63;
    const size_t at = base64Digits.find(c);
    return at == base64Digits.npos ? -1 : static_cast<int>(at);
}

}  // namespace

std::string Md5(std::string_view bytes) {
    // Fetched by the first call, also if several threads come at once, and kept until the process
    // ends.
    static const EVP_MD* kind = Fetch("MD5");
    return Digest(kind, bytes);
}
std::string Sha1(std::string_view bytes) {
    static const EVP_MD* kind = Fetch("SHA1");
    return Digest(kind, bytes);
}
std::string Sha256(std::string_view bytes) {
    static const EVP_MD* kind = Fetch("SHA256");
    return Digest(kind, bytes);
}

std::string HmacSha256(std::string_view key, std::string_view message) {
    // SHA-256 always gives 32 bytes, so no length has to be asked for.
    std::string digest(32, '\0');
    if (!HMAC(EVP_sha256(), key.data(), static_cast<int>(key.size()),
              reinterpret_cast<const unsigned char*>(message.data()), message.size(),
              reinterpret_cast<unsigned char*>(digest.data()), nullptr))
        throw std::runtime_error("The digest is not available");
    return digest;
}

bool SameDigest(std::string_view a, std::string_view b) {
    // The sizes come first, as the comparison reads a.size() bytes of both. It goes through all of
    // them, where == may stop at the first difference.
    return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

// First the nonce, last the tag by which a change is noticed.
constexpr size_t nonceLength = 12, tagLength = 16;
using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

std::string Encrypt(std::string_view key, std::string_view text) {
    // GCM doesn't pad, so the middle part is as long as the text: 8 bytes become 12 + 8 + 16 = 36.
    std::string result(nonceLength + text.size() + tagLength, '\0');
    auto* bytes = reinterpret_cast<unsigned char*>(result.data());
    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int length = 0;
    // The order matters: the random nonce is written to the front before the cipher starts with
    // it, and the tag exists only after the final step. A nonce must not come twice with the same
    // key, hence a fresh one per call.
    if (key.size() != 32 || RAND_bytes(bytes, nonceLength) != 1 ||
        !EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr,
                            reinterpret_cast<const unsigned char*>(key.data()), bytes) ||
        !EVP_EncryptUpdate(cipher.get(), bytes + nonceLength, &length,
                           reinterpret_cast<const unsigned char*>(text.data()), static_cast<int>(text.size())) ||
        !EVP_EncryptFinal_ex(cipher.get(), bytes + nonceLength + length, &length) ||
        !EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, tagLength, bytes + nonceLength + text.size()))
        throw std::runtime_error("The text can't be encrypted");
    return result;
}

std::optional<std::string> Decrypt(std::string_view key, std::string_view encrypted) {
    // Without this check the subtraction below would wrap round for short input.
    if (key.size() != 32 || encrypted.size() < nonceLength + tagLength) return std::nullopt;
    std::string text(encrypted.size() - nonceLength - tagLength, '\0');
    const auto* bytes = reinterpret_cast<const unsigned char*>(encrypted.data());
    const Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int length = 0;
    // The tag has to be set before the final step, which succeeds only if it matches. Until then
    // the decrypted bytes can't be relied on, so they are dropped on failure.
    if (!EVP_DecryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr,
                            reinterpret_cast<const unsigned char*>(key.data()), bytes) ||
        !EVP_DecryptUpdate(cipher.get(), reinterpret_cast<unsigned char*>(text.data()), &length, bytes + nonceLength,
                           static_cast<int>(text.size())) ||
        !EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, tagLength,
                             const_cast<unsigned char*>(bytes + nonceLength + text.size())) ||
        EVP_DecryptFinal_ex(cipher.get(), reinterpret_cast<unsigned char*>(text.data()) + length, &length) != 1)
        return std::nullopt;
    return text;
}

std::string ToHex(std::string_view bytes) {
    static constexpr char digits[] = "0123456789abcdef";
    std::string text;
    text.reserve(bytes.size() * 2);
    for (const char c : bytes) {
        // Where char is signed, bytes from 0x80 on are negative and would give an index before the
        // digits; hence the cast.
        text += digits[static_cast<unsigned char>(c) >> 4];
        text += digits[static_cast<unsigned char>(c) & 15];
    }
    return text;
}

std::string ToBase64(std::string_view bytes) {
    // Four characters for each three bytes begun: 2 bytes give 4 / 3 * 4 = 4. OpenSSL also writes
    // a closing zero, which falls on the string's own terminator.
    std::string text((bytes.size() + 2) / 3 * 4, '\0');
    EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()), reinterpret_cast<const unsigned char*>(bytes.data()),
                    static_cast<int>(bytes.size()));
    return text;
}

std::string ToBase64Url(std::string_view bytes) {
    std::string text = ToBase64(bytes);
    // Without padding find gives npos, and the length stays.
    text.resize(std::min(text.find('='), text.size()));
    std::ranges::replace(text, '+', '-');
    std::ranges::replace(text, '/', '_');
    return text;
}

std::optional<std::string> FromBase64(std::string_view text) {
    for (int i = 0; i < 2 && text.ends_with('='); ++i) text.remove_suffix(1);
    // A single digit left over holds 6 bits, too few for a byte.
    if (text.size() % 4 == 1) return std::nullopt;
    std::string bytes;
    bytes.reserve(text.size() * 3 / 4);
    unsigned bits = 0;
    int count = 0;
    for (const char c : text) {
        const int value = Base64Value(c);
        if (value < 0) return std::nullopt;
        bits = bits << 6 | static_cast<unsigned>(value);
        count += 6;
        // The count is of bits not yet written, and the cast keeps the lowest 8. For -_8 the
        // second digit makes 12 bits, writes 0xfb and leaves 4; the third makes 10, writes 0xff
        // and leaves 2. Older bits shift out at the top.
        if (count >= 8) bytes += static_cast<char>(bits >> (count -= 8));
    }
    return bytes;
}

std::string Gzip(std::string_view bytes) {
    z_stream stream{};
    // 16 more than the window's bits: with gzip's header, whose time zlib leaves at 0
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, 15 + 16, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::bad_alloc();
    // The bound holds for the worst case, so a single call with Z_FINISH is enough.
    std::string file(deflateBound(&stream, bytes.size()), '\0');
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
    stream.avail_in = static_cast<uInt>(bytes.size());
    stream.next_out = reinterpret_cast<Bytef*>(file.data());
    stream.avail_out = static_cast<uInt>(file.size());
    deflate(&stream, Z_FINISH);
    file.resize(stream.total_out);
    deflateEnd(&stream);
    return file;
}

std::optional<std::string> Gunzip(std::string_view file, size_t mostBytes) {
    z_stream stream{};
    if (inflateInit2(&stream, 15 + 16) != Z_OK) throw std::bad_alloc();
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(file.data()));
    stream.avail_in = static_cast<uInt>(file.size());
    std::string bytes;
    int result = Z_OK;
    // Z_OK means that there is more to come. A file cut short ends the loop with an error once
    // inflate can't go on, and too long a text ends it at the limit; neither reaches Z_STREAM_END.
    while (result == Z_OK && bytes.size() < mostBytes) {
        const size_t done = bytes.size();
        // Doubles the room up to the limit. 200 packed bytes with a limit of 5000 get 864, 1728,
        // 3456 and at last 5000.
        bytes.resize(std::min(mostBytes, std::max(done * 2, file.size() * 4 + 64)));
        // Set anew in each round, since resizing may have moved the bytes.
        stream.next_out = reinterpret_cast<Bytef*>(bytes.data() + done);
        stream.avail_out = static_cast<uInt>(bytes.size() - done);
        result = inflate(&stream, Z_NO_FLUSH);
        bytes.resize(stream.total_out);
    }
    inflateEnd(&stream);
    if (result != Z_STREAM_END) return std::nullopt;
    return bytes;
}

std::string NewUuid() {
    std::array<unsigned char, 16> id;
    if (RAND_bytes(id.data(), id.size()) != 1) throw std::runtime_error("No source of random numbers");
    id[6] = 0x40 | (id[6] & 0x0F);  // version 4
    // The top two bits become 10, so this digit is 8, 9, a or b.
    id[8] = 0x80 | (id[8] & 0x3F);
    std::string text = ToHex({reinterpret_cast<char*>(id.data()), id.size()});
    // From back to front, so that a dash doesn't shift the places still to come; the groups are 8,
    // 4, 4, 4 and 12 digits long.
    for (const size_t at : {20, 16, 12, 8}) text.insert(at, "-");
    return text;
}

}  // namespace engine
