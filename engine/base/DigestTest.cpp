/*
 * Checks the digests against known values and the packed forms by unpacking them again. Damaged,
 * cut or oversized input has to give nullopt. Where the result is random, only its form is tested
 * and that two calls differ.
 */
#include "engine/base/Digest.h"

using namespace engine;

TEST(DigestTest, KnownDigests) {
    EXPECT_EQ(ToHex(Md5("abc")), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(ToHex(Sha1("abc")), "a9993e364706816aba3e25717850c26c9cd0d89d");
    EXPECT_EQ(ToHex(Sha256("")), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
    EXPECT_EQ(ToHex(HmacSha256("Jefe", "what do ya want for nothing?")),
              "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843");
}

TEST(DigestTest, PackedBytesComeBack) {
    std::string all;
    // Bytes of many values, with zeroes and ones above 127 among them.
    for (int i = 0; i < 3000; ++i) all += static_cast<char>(i * i >> 3);
    // Covers the empty text and each remainder of a division by three, on which the padding of
    // Base64 depends.
    for (const size_t length : {0, 1, 2, 3, 255, 3000}) {
        const std::string bytes = all.substr(0, length);
        EXPECT_EQ(FromBase64(ToBase64(bytes)), bytes);
        EXPECT_EQ(FromBase64(ToBase64Url(bytes)), bytes);
        EXPECT_EQ(Gunzip(Gzip(bytes)), bytes);
    }
    // These two bytes need both digits in which the alphabets differ, and padding.
    EXPECT_EQ(ToBase64("\xfb\xff"), "+/8=");
    EXPECT_EQ(ToBase64Url("\xfb\xff"), "-_8");
}

TEST(DigestTest, OnlyTheKeyOpensWhatIsEncrypted) {
    const std::string key(32, 'k'), text = "a secret";
    std::string encrypted = Encrypt(key, text);
    EXPECT_NE(Encrypt(key, text), encrypted);
    EXPECT_EQ(Decrypt(key, encrypted), text);
    EXPECT_EQ(Decrypt(key, Encrypt(key, "")), "");
    EXPECT_FALSE(Decrypt(std::string(32, 'K'), encrypted));
    // The nonce takes the first 12 bytes, so this flips one bit in the encrypted text itself.
    encrypted[14] ^= 1;
    EXPECT_FALSE(Decrypt(key, encrypted));
    EXPECT_FALSE(Decrypt(key, "short"));
}

TEST(DigestTest, BrokenOrHugeTextIsRefused) {
    EXPECT_FALSE(FromBase64("ab*d"));
    // Five digits leave one over, which is no whole byte.
    EXPECT_FALSE(FromBase64("abcde"));
    const std::string file = Gzip(std::string(100000, 'x'));
    EXPECT_FALSE(Gunzip(file.substr(0, file.size() / 2)));
    EXPECT_FALSE(Gunzip("no gzip at all"));
    // The file is sound, but its 100000 bytes exceed the limit.
    EXPECT_FALSE(Gunzip(file, 5000));
}

TEST(DigestTest, UuidsAreOfVersionFour) {
    const std::string id = NewUuid();
    ASSERT_EQ(id.size(), 36u);
    EXPECT_EQ(id[14], '4');
    // Place 19 starts the fourth group, whose first digit holds the variant.
    EXPECT_TRUE(std::string_view("89ab").contains(id[19])) << id;
    EXPECT_NE(id, NewUuid());
}
