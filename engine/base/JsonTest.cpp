/*
 * Checks the JSON reader and writer against each other, and the exact wording of errors. The first
 * test sends one dense document through Parse, Write and WriteIndented. The second feeds broken
 * texts to Parse and compares file, line, column and message.
 */
#include "engine/base/Json.h"

using namespace engine;

TEST(JsonTest, TextReadsBackAsTheSameText) {
    const std::string text =
        R"({"b":[1,-2,2.5,1e+300,9007199254740993],"a":{"t":true,"n":null,"e":{}},"s":"q\"\\\n\u0001é","l":[]})";
    const Json json = Json::Parse(text);
    EXPECT_EQ(json.Write(), text);
    EXPECT_EQ(Json::Parse(json.WriteIndented()), json);
    // This is 2^53 + 1, which no double can hold, so it comes back only if whole numbers are kept
    // as int64_t.
    EXPECT_EQ(json["b"].Items()[4].Int(), 9007199254740993);
    EXPECT_EQ(json["missing"]["deeper"].Int(7), 7);
    EXPECT_EQ(Json::Parse(R"("\ud83c\udf53 \u00e9 \ud83c")").Text(), "🍓 é \uFFFD");
}

TEST(JsonTest, ErrorsNameThePlaceAndWhatWasExpected) {
    struct Case {
        std::string text, message;
    };
    for (auto& [text, message] :
         std::vector<Case>{{"{\"a\": 1,\n \"b\" 2}", "f:2:6: expected ':', found '2}'"},
                           {"[1, 2", "f:1:6: expected ',' or ']', the text ends"},
                           {"{\"a\": tru}", "f:1:7: expected a value, found 'tru}'"},
                           {"\"abc", "f:1:5: expected '\"' at the end of a text, the text ends"},
                           {"[1] x", "f:1:5: expected the end of the text, found 'x'"},
                           {"", "f:1:1: expected a value, the text ends"},
                           {"1.2.3", "f:1:1: expected a number, found '1.2.3'"},
                           {"\"\\x\"", "f:1:3: expected a known escape such as \\n, found 'x\"'"}}) {
        try {
            Json::Parse(text, "f");
            ADD_FAILURE() << "accepted: " << text;
        } catch (const JsonError& error) {
            EXPECT_EQ(error.what(), message);
        }
    }
    // Nesting this deep must end in a JsonError, not in an exhausted stack.
    EXPECT_THROW(Json::Parse(std::string(100000, '[')), JsonError);
}
