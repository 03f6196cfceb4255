#include "game/foundation/SchemaTestTypes.h"

using namespace foundation;

TEST(SchemaTest, DescribesARecordAndAllThatItHolds) {
    const Json schema = SchemaOf(TypeOf<schematest::Bed>);
    EXPECT_EQ(schema["$ref"].Text(), "#/$defs/schematest::Bed");
    const Json& bed = schema["$defs"]["schematest::Bed"];
    EXPECT_EQ(bed["title"].Text(), "A bed");
    EXPECT_EQ(bed["required"].Write(), R"(["t"])");
    const std::pair<const char*, const char*> expected[] = {
        {"w", R"({"type":"number","minimum":0.5,"maximum":20,"gridColumns":6,"default":2.0})"},
        {"t", R"({"type":"integer","format":"duration","default":60})"},
        {"p", R"({"type":"boolean","developmentStates":["dev"],"platforms":["ios","android"],"default":false})"},
        {"s", R"({"type":"integer","enum":[1,3],"enumNames":["Spring","Autumn"],"default":3})"},
        {"a", R"({"type":"string","enum":["x","y"],"default":"y"})"},
        {"b", R"({"type":"string","enum":["rake","spade"]})"},
        {"c",
         R"({"type":"string","enumIdentifier":"flowers","autocomplete":false,"enum":["rose","tulip"],"default":""})"},
        {"in",
         R"({"type":"array","items":{"$ref":"#/$defs/schematest::Bed"},"arrayFormat":"table","headerTemplate":"Bed"})"},
        {"g", R"({"anyOf":[{"$ref":"#/$defs/schematest::Prize"},{"$ref":"#/$defs/schematest::CoinPrize",)"
              R"("properties":{"_type_":{"const":"schemaCoins"}},"required":["_type_"]}]})"},
    };
    for (auto& [key, text] : expected) EXPECT_EQ(bed["properties"][key].Write(), text) << key;
    EXPECT_EQ(bed["properties"].Entries().size(), std::size(expected)) << "none for what is ignored";
    EXPECT_EQ(schema["$defs"]["schematest::CoinPrize"]["required"].Write(), R"(["n"])");
    const Json wide = SchemaOf(TypeOf<schematest::WideBed>);
    EXPECT_EQ(wide["$defs"]["schematest::WideBed"]["required"].Write(), R"(["w","t"])") << "its siblings need no width";
}

TEST(SchemaTest, RefusesWhatCanNotBeDescribed) {
    EXPECT_THROW(SchemaOf(TypeOf<schematest::NoTexts>), std::invalid_argument);
    EXPECT_EQ(PrintSchema("Stranger"), "There is no record or event 'Stranger'");
}

TEST(SchemaTest, SettingsAreFoundByTheNameThatTheServiceGivesThem) {
    EXPECT_EQ(Json::Parse(PrintSchema("A"))["$ref"].Text(), "#/$defs/foundationtest::ConfigA");
    EXPECT_EQ(PrintSchema("ConfigA"), PrintSchema("A"));
}

TEST(SchemaTest, RemarksDescribeWhatHasNoOtherWords) {
    const Json event = Json::Parse(PrintSchema("schemaBedMade"))["$defs"]["schematest::BedMade"];
    EXPECT_EQ(event["description"].Text(), "A bed was dug. Once for each.");
    EXPECT_EQ(event["properties"].Write(),
              R"({"Length":{"type":"integer","description":"in steps; \"0\": unknown"},"Owner":{"type":"string"},)"
              R"("Depth":{"type":"number"},"Watered":{"type":"number"}})")
        << "moments are told as seconds";
    EXPECT_EQ(event["required"].Write(), R"(["Length","Owner"])") << "what is told each time";
    EXPECT_EQ(event["validationRequired"], Json(false));
    const Json row = SchemaOf(TypeOf<schematest::Row>)["$defs"]["schematest::Row"]["properties"];
    EXPECT_EQ(row["a"]["description"].Text(), "from the gate to the well");
    EXPECT_EQ(row["b"]["description"].Text(), "Its own words");
    EXPECT_FALSE(row["c"].Has("description"));
}

TEST(SchemaTest, ProposesWhatARecordWithoutItDoesNotHave) {
    const Json row = SchemaOf(TypeOf<schematest::Row>)["$defs"]["schematest::Row"]["properties"];
    EXPECT_EQ(row["d"].Write() + row["e"].Write(),
              R"({"type":"integer","default":-1}{"type":"boolean","default":true})");
    EXPECT_EQ(row["f"]["default"].Write(), "[100,50]");
}
