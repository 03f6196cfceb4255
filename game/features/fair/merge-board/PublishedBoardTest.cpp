/*
 * Publishes altered copies of the fair's files on a test site, and looks at what the player then
 * finds at the board. Packed makes such a copy, Publish lists it and lets game time pass, and
 * Visit goes from the map to the board. A file has to be in the site before its name is published,
 * and a visit has to be closed before the next can show what was taken over.
 */
#include "game/features/fair/merge-board/PublishedBoard.h"

#include "engine/assets/Resources.h"
#include "engine/base/Durations.h"
#include "game/content/ListedBundlesTestTypes.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/fair/merge-board/MergeVisit.h"
#include "game/foundation/LogTestTypes.h"
#include "game/mergeboard/Headless.h"
#include "game/ui/Sprite.h"

namespace features::merge_board {

using content::ListedSite;
using engine::Resources;
using mergeboard::MergeFiles;
using mergeboard::MergeGameView;

namespace {

// One file of it that differs from the game's own.
struct Change {
    std::string file, from, to;  // from nothing: the whole file
};

// Packs the game's own files with the changes worked in. Without changes it is a plain copy, which
// the tests for damaged files start from.
std::string Packed(const std::vector<Change>& changes) {
    std::vector<std::pair<std::string, std::string>> entries;
    const auto add = [&](const std::string& path, const char* extension) {
        std::string text = Resources::ReadFile(path, extension).value();
        for (auto& change : changes) {
            if (path + extension != change.file) continue;
            // An empty text is found at 0, and then the whole file gives way. Later changes to the
            // same file search what earlier ones left. A text that isn't there fails the
            // expectation, and replace then throws, so no unchanged file slips through.
            const size_t at = text.find(change.from);
            EXPECT_NE(at, std::string::npos) << change.from;
            text.replace(at, change.from.empty() ? text.size() : change.from.size(), change.to);
        }
        entries.emplace_back(path + extension, text);
    };
    for (const std::string path : MergeFiles::Packed) add(path, ".json");
    add(MergeFiles::Atlas, ".json");
    add(MergeFiles::Atlas, ".texture");
    return ListedSite::Pack(entries);
}

class PublishedBoardTest : public testing::Test {
protected:
    PublishedBoardTest() {
        game.Configure(R"({"MergeBoardConfig": {"Enabled": true, "LevelRequiredToUnlock": 1, "MaxEnergy": 50}})");
        game.Get<MergeBoardEvent>();
        game.Frames(1);
        game.Schedule({{.Id = "fair",
                        .Type = "merge-board",
                        .EndAt = game.Now() + 14 * oneDay,
                        .Meta = Json::Parse(R"({"Context": "fair"})"),
                        .MetaVersion = 1}});
        game.Get<MergeBoardEvent>().fair.Begin();
    }
    // Runs while the site and the game are both still there, as members go only after this body.
    ~PublishedBoardTest() override { Publish(""); }
    void Publish(const std::string& file) {
        site.List(game.Get<content::ManualAssetBundlesHandler>(), {{MergeFiles::Bundle, file}});
        game.Seconds(1);
    }
    MergeGameView& Visit() {
        game.ShowMap();
        game.Seconds(1);
        game.Play("tap MergeBoardButton");
        return game.Await<MergeGameView>();
    }
    // The piece that the first order asks for. By it the tests tell whose orders are in force: the
    // game's own begin with Rose2.
    static std::string Wanted(MergeGameView& view) {
        return view.Game()->GetObjectives().Current().front()->Goals.front().Piece;
    }

    // Declared before the game, and so destroyed after it.
    ListedSite site;
    TestGame game;
};

}  // namespace

TEST_F(PublishedBoardTest, AWrongOrderIsMendedAtTheNextVisit) {
    auto& first = Visit();
    ASSERT_EQ(Wanted(first), "Rose2");
    // Makes the board differ from a newly laid one, so that the comparison at the end shows it was
    // kept.
    first.Game()->GetBoard().SwapMainPieces({2, 4}, {1, 4});
    const std::string board = ToText(*first.Game());

    site.files["mended"] = Packed({{"MergeBoard/Objectives.json", R"("wants": [{"id": "Rose2"}], "energy": 5)",
                                    R"("wants": [{"id": "Rose1", "amount": 3}], "energy": 500)"}});  // more than here
    Publish("mended");
    // The new file is there by now, but this visit still has the content it was opened with.
    EXPECT_EQ(Wanted(first), "Rose2") << "nothing changes below his finger";
    first.CloseClicked();
    game.Seconds(2);
    auto& next = Visit();
    EXPECT_EQ(Wanted(next), "Rose1");
    EXPECT_EQ(ToText(*next.Game()), board) << "what he has there stays";
}

// Asks the same handle before and after, since the game's own atlas stays in use and only leads to
// the other. The factor is put in for Rose1 alone, and nothing but the published file can turn its
// 1 into 2.
TEST_F(PublishedBoardTest, ItsPicturesAreSeen) {
    const auto own = Resources::Load<ui::UIAtlas>(MergeFiles::Atlas);
    const auto before = own->SpriteMaterial();
    site.files["pretty"] = Packed({{"Atlases/Merge.json", R"("name": "Rose1", "outer": [)",
                                    R"("name": "Rose1", "pixelSizeFactor": 2, "outer": [)"}});
    Visit().CloseClicked();
    game.Seconds(2);
    Publish("pretty");
    // Fetched, but not yet shown: the pictures change with the next visit.
    EXPECT_EQ(own->GetSprite("Rose1")->pixelSizeFactor, 1);
    Visit();
    EXPECT_EQ(own->GetSprite("Rose1")->pixelSizeFactor, 2);
    EXPECT_NE(own->SpriteMaterial(), before);
}

// Each file fails at a later step than the ones before it or at the same one, and its reason has
// to turn up in the log.
TEST_F(PublishedBoardTest, WhatThisGameCantUseChangesNothing) {
    const std::string whole = Packed({}), pieces = "MergeBoard/Pieces.json", atlas = "Atlases/Merge.json",
                      last = R"({"id": "Wool8", "name": "Rocking chair", "web": 200})";
    std::string damaged = whole;
    // Flips one bit and keeps the length, so the file still opens and fails only when its pictures
    // are read.
    damaged[whole.size() / 2] ^= 1;  // most of it are pictures
    struct Case {
        std::string why, file;
    };
    // In the order in which they are refused: the file as a whole, its pictures, its content, its
    // pieces. Wool9 borrows the icon of Wool8, so that it isn't refused for want of a picture.
    // Where Wool8 is taken out, the orders are replaced by a single one for Rose3, so that none
    // asks for the lost piece and only the ids differ.
    const Case cases[] = {
        {"'MergeBoardEngineAssets' can't be used", "rubbish"},
        {"'MergeBoardEngineAssets' can't be used", whole.substr(0, whole.size() / 2)},
        {"it has no pictures", damaged},
        {"it has no picture CellDark", Packed({{atlas, R"("name": "CellDark")", R"("name": "Cell")"}})},
        {"'Spawnr' is none of", Packed({{pieces, R"("role": "Spawner")", R"("role": "Spawnr")"}})},
        {"it has other pieces than this game",
         Packed({{pieces, last, last + R"(, {"id": "Wool9", "name": "Sock", "icon": "Wool8"})"}})},
        {"it has other pieces than this game",
         Packed({{pieces, ",\n    " + last, ""},
                 {"MergeBoard/Objectives.json", "",
                  R"({"objectives": [{"person": "Ines", "wants": [{"id": "Rose3"}], "loop": true}]})"}})}};
    // Counts up before use, so the files are named 1 to 7 and each is published under a name of
    // its own.
    for (int number = 0; auto& [why, file] : cases) {
        const std::string name = std::to_string(++number);
        site.files[name] = file;
        // Begins before the file is published, as the reason may be logged while it is fetched,
        // and lasts for this round only.
        const foundation::LogLines log;
        Publish(name);
        auto& view = Visit();
        // The last file would have asked for Rose3 here.
        EXPECT_EQ(Wanted(view), "Rose2") << why;
        EXPECT_FALSE(Resources::Load<ui::UIAtlas>(MergeFiles::Atlas)->replacement) << why;
        EXPECT_TRUE(log.Text().contains(why)) << log.Text();
        view.CloseClicked();
        game.Seconds(2);
    }
}

}  // namespace features::merge_board
