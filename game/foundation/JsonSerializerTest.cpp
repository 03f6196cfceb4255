#include "game/foundation/JsonSerializer.h"

#include "game/foundation/JsonTestTypes.h"

using namespace foundation;
using namespace testtypes;

TEST(JsonSerializerTest, RecordsReadBack) {
    Record record;
    record.Long = 9007199254740993;
    record.Float = 0.1f;
    record.Double = 1e20;
    record.Maybe = "x";
    record.When = engine::DateTime(2024, 3, 3, 14, 5, 9);
    record.Colour = {1, 0.502f, 0, 1};
    auto coins = std::make_shared<CoinGift>();
    coins->Coins = 7;
    record.Gifts = {std::make_shared<Gift>(), coins, nullptr, std::make_shared<BoxedGift>()};
    record.Amounts = {{"a", 1}, {"b", 2}};
    record.Unsigned = 9000000000000000000u;
    record.One = coins;
    record.Who = std::make_shared<Gardener>();
    record.ByNumber = {{-3, 0.5f}, {4, std::nullopt}};
    const std::string text = JsonSerializer::Encode(record);
    EXPECT_EQ(
        text,
        R"({"i":3,"l":9007199254740993,"f":0.100000001490116,"d":1E+20,"t":"kept","o":"x","on":null,"e":1,"w":"03/03/2024 14:05:09",)"
        R"("k":"FF8000FF","g":[{"n":1},{"_type_":"coins","n":1,"c":7},null,{"n":1,"b":4}],"m":{"a":1,"b":2},)"
        R"("u":9000000000000000000,"y":1,"one":{"_type_":"coins","n":1,"c":7},"who":{"a":30},"ns":{"-3":0.5,"4":null}})");
    EXPECT_EQ(JsonSerializer::WriteText(JsonSerializer::ToJson(record)), text);
    auto read = JsonSerializer::Decode<Record>(text);
    ASSERT_TRUE(read);
    EXPECT_EQ(dynamic_cast<CoinGift&>(*read->Gifts[1]).Coins, 7);
    EXPECT_FALSE(dynamic_cast<BoxedGift*>(read->Gifts[3].get()));
    EXPECT_EQ(read->ByNumber, record.ByNumber);
    read->Gifts[3] = record.Gifts[3];
    EXPECT_EQ(JsonSerializer::Encode(*read), text);
    EXPECT_FALSE(JsonSerializer::Decode<Record>("{\"i\": 3"));
}

TEST(JsonSerializerTest, WholeListsAndObjectsOfDerivedClasses) {
    const std::string list = JsonSerializer::Encode(std::vector<Gift>(2));
    EXPECT_EQ(list, R"([{"n":1},{"n":1}])");
    EXPECT_EQ(JsonSerializer::Decode<std::vector<Gift>>(list)->size(), 2u);

    CoinGift coins;
    coins.Coins = 5;
    const Gift& gift = coins;
    EXPECT_EQ(JsonSerializer::Encode(gift), R"({"_type_":"coins","n":1,"c":5})");
    EXPECT_EQ(JsonSerializer::ToJson(gift).Write(), R"({"n":1,"c":5})");
    EXPECT_EQ(dynamic_cast<CoinGift&>(*JsonSerializer::DecodeShared<Gift>(JsonSerializer::Encode(gift))).Coins, 5);
    EXPECT_FALSE(JsonSerializer::DecodeShared<Gift>(R"({"_type_":"stranger"})"));
}

TEST(JsonSerializerTest, ValuesFromOutsideAreTakenAsFarAsTheyFit) {
    struct Case {
        std::string json, expected;  // what the record's member reads as, or the error
    };
    for (auto& [json, expected] : std::vector<Case>{
             {R"({"i":2.5})", R"("i":2,)"},
             {R"({"i":3.5})", R"("i":4,)"},
             {R"({"i":"17"})", R"("i":17,)"},
             {R"({"i":"abc"})", R"("i":0,)"},
             {R"({"i":true})", "Record.i: expected a whole number, found true or false"},
             {R"({"i":5000000000})", "Record.i: 5000000000 does not fit"},
             {R"({"l":null,"t":"x"})", R"("l":0,)"},
             {R"({"l":"17"})", "Record.l: expected a whole number, found a text"},
             {R"({"l":1e19})", "Record.l: 1E+19 does not fit"},
             {R"({"u":-1})", "Record.u: -1 does not fit"},
             {R"({"unknown":1,"T":2})", R"("t":"kept")"},
             {R"({"t":4.5})", R"("t":"4.5")"},
             {R"({"t":true})", R"("t":"True")"},
             {R"({"e":"Pear"})", R"("e":2,)"},
             {R"({"e":"Plum"})", R"("e":9,)"},
             {R"({"e":7})", R"("e":0,)"},
             {R"({"e":2.5})", R"("e":9,)"},
             {R"({"e":5000000000})", R"("e":9,)"},
             {R"({"eo":"Dark"})", R"("eo":1,)"},
             {R"({"eo":"Dusky"})", R"("e":1,"w":)"},  // none, and not the first
             {R"({"y":7})", R"("y":7)"},
             {R"({"k":"#FF0000"})", R"("k":"FF0000FF")"},
             {R"({"k":"12"})", R"("k":"00000000")"},
             {R"({"w":"2026-05-07T13:04:09Z"})", R"("w":"05/07/2026 13:04:09")"},
             {R"({"w":"2026-05-07T13:04+02:00"})", R"("w":"05/07/2026 11:04:00")"},
             {R"({"w":"soon"})", "Record.w: expected a date, found a text"},
             {R"({"g":[{"$type":"coins","_type_":"nothing","c":2}]})", R"("g":[{"_type_":"coins","n":1,"c":2}])"},
             {R"({"g":[{"_type_":"stranger"}]})", R"("g":[null])"},
             {"{\"g\":[{},\n{\"n\":[]}]}", "Record.g[1].n: expected a whole number, found a list in line 2"},
             {R"({"m":{"a":1,"b":{}}})", "Record.m[b]: expected a whole number, found an object"},
             {R"([1])", "Record: expected an object, found a list"}}) {
        std::string result;
        try {
            result = JsonSerializer::Encode(*JsonSerializer::Decode<Record>(json));
        } catch (const JsonException& error) {
            result = error.what();
        }
        EXPECT_TRUE(result.contains(expected)) << json << " gave " << result;
    }
}

// Random damage to a record's text: it is refused, or what is left of it is a record.
TEST(JsonSerializerTest, DamagedTextsHarmNobody) {
    Record record;
    record.Text = "ro\u00e9se \\ \"\n";
    record.Maybe = "\U0001F337";
    auto coins = std::make_shared<CoinGift>();
    record.Gifts = {std::make_shared<Gift>(), coins, nullptr};
    record.Amounts = {{"a", 1}, {"b", 2}};
    record.Anything = Json(Json::Object{{"x", Json::Array{1, 2.5, "y", true, nullptr}}});
    record.One = coins;
    record.ByNumber = {{-3, 0.5f}, {4, std::nullopt}};
    const std::string text = JsonSerializer::Encode(record);
    EXPECT_EQ(JsonSerializer::Encode(*JsonSerializer::Decode<Record>(text)), text);

    std::mt19937 random(1);
    const std::vector<std::string> pieces{
        "{",      "}",    "[",     "]",          ",",   ":", "\"",          "\\",
        "null",   "true", "-",     "1e9",        "0.5", " ", "\"_type_\":", "\"$type\":\"coins\",",
        "\"i\":", "\xFF", "\\u00", "99999999999"};
    int readable = 0;
    for (int i = 0; i < 20'000; ++i) {
        std::string changed = text;
        for (size_t edits = 1 + random() % 3; edits > 0; --edits) {
            const size_t at = random() % changed.size();
            const std::string& piece = pieces[random() % pieces.size()];
            changed.replace(at, random() % 3 ? piece.size() : random() % 40, random() % 4 ? piece : "");
        }
        try {
            const auto read = JsonSerializer::Decode<Record>(changed);
            if (!read) continue;
            ++readable;
            const std::string written = JsonSerializer::Encode(*read);
            ASSERT_EQ(JsonSerializer::Encode(*JsonSerializer::Decode<Record>(written)), written) << changed;
        } catch (const JsonException&) {
        }
    }
    EXPECT_GT(readable, 500);
}

TEST(JsonSerializerTest, MembersThatNobodyDescribes) {
    const std::string text = R"({"v":[{"n":1},{"n":2}]})";
    auto loose = JsonSerializer::Decode<Loose>(text);
    EXPECT_EQ(JsonSerializer::Encode(*loose), text);
    EXPECT_EQ(loose->Values.GetValuesAsIEnumerable<Gift>()->at(1).Number, 2);
    EXPECT_EQ(JsonSerializer::Decode<Loose>(R"({"v":{"n":3}})")->Values.GetValuesAsIEnumerable<Gift>()->size(), 1u);
    loose = JsonSerializer::Decode<Loose>(R"({"v":5})");
    EXPECT_FALSE(loose->Values.GetValuesAsIEnumerable<Gift>());
    EXPECT_THROW(JsonSerializer::Encode(*loose), JsonException);
    EXPECT_THROW(JsonSerializer::Encode(Loose()), JsonException);
}

TEST(JsonSerializerTest, MistakesInClassesAreReported) {
    EXPECT_THROW(JsonSerializer::Encode(Twice()), DuplicateSerializableNameException);
    Record record;
    record.Gifts = {std::make_shared<PlainGift>()};
    EXPECT_THROW(JsonSerializer::Encode(record), JsonException);
    Record huge;
    huge.Unsigned = 1ull << 63;
    EXPECT_THROW(JsonSerializer::Encode(huge), JsonException) << "would read back as another number";
}

TEST(JsonSerializerTest, ThreadsEncodeAndDecodeSideBySide) {
    Record record;
    record.Gifts = {std::make_shared<CoinGift>()};
    const std::string text = JsonSerializer::Encode(record);
    std::vector<std::thread> threads;
    std::atomic<int> wrong = 0;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int k = 0; k < 300; ++k)
                wrong += JsonSerializer::Encode(*JsonSerializer::Decode<Record>(text)) != text;
        });
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(wrong, 0);
}

TEST(JsonSerializerTest, NumbersHaveAtMostFifteenDigits) {
    for (auto [number, text] : std::vector<std::pair<double, std::string>>{{1e15, "1E+15"},
                                                                           {0.00001, "1E-05"},
                                                                           {-1.25e-7, "-1.25E-07"},
                                                                           {0.0001, "0.0001"},
                                                                           {-2.50, "-2.5"},
                                                                           {123456789012345, "123456789012345"},
                                                                           {999999999999999.9, "1E+15"},
                                                                           {1.0 / 3, "0.333333333333333"},
                                                                           {-2.0 / 3, "-0.666666666666667"},
                                                                           {1e300, "1E+300"},
                                                                           {100, "100"}})
        EXPECT_EQ(GeneralNumberText(number), text);
}
