#include "game/content/spare/BundleGroup.h"

#include "engine/assets/Resources.h"
#include "engine/device/WebTrouble.h"
#include "game/content/ListedBundlesTestTypes.h"
#include "game/feature/testing/TestGame.h"

using namespace content;
using engine::TextAsset;

TEST(BundleGroupTest, FetchesWhatIsListedAndTriesAgainWhatHasFailed) {
    features::TestGame game;
    ListedSite site;
    auto& listed = game.Get<ManualAssetBundlesHandler>();
    auto& downloader = game.Get<AssetBundleDownloader>();
    BundleGroup pictures{listed, downloader, "Pictures"};
    int most = 0;
    On started{game.Get<DownloadStatsTracker>().OnDownloadStarted,
               [&] { most = std::max(most, game.Get<DownloadStatsTracker>().NumActiveDownloads()); }};
    const auto seen = [&] {
        std::string text;
        for (const char* name : {"Snow", "Rain", "Sun"}) {
            const auto words = pictures.Load<TextAsset>(name, "words");
            text += fmt::format("{}{} ", pictures.IsCached(name) ? "+" : "-", words ? words->text : "");
        }
        return text;
    };
    for (const char* name : {"snow", "rain", "sun%20%C3%A9t%C3%A9"})
        site.files[name] = ListedSite::Pack({{"Art/Words.txt", name}});
    pictures.Want({"Snow", "Rain", "Sun"});
    game.Frames(10);
    EXPECT_EQ(seen(), "- - - ") << "nothing is listed yet";

    engine::WebFail(500, "/snow");
    site.List(listed, {{"PicturesSnow", "snow"}, {"PicturesRain", "rain"}});
    game.Seconds(1);
    EXPECT_EQ(seen(), "- +rain - ");
    EXPECT_EQ(most, 1) << "one after the other";
    engine::WebOk();
    pictures.Want({"Snow"});
    game.Seconds(1);
    EXPECT_EQ(seen(), "+snow +rain - ");

    site.List(listed, {{"PicturesSnow", "snow"}, {"PicturesSun", "sun été"}});
    game.Seconds(1);
    EXPECT_EQ(seen(), "+snow -rain +sun%20%C3%A9t%C3%A9 ") << "what is open stays";

    for (const char* name : {"late", "new"}) site.files[name] = ListedSite::Pack({{"Art/Words.txt", name}});
    engine::WebSlow(2, "/late");
    site.List(listed, {{"PicturesSnow", "snow"}, {"PicturesSun", "late"}});
    game.Seconds(1);
    site.List(listed, {{"PicturesSnow", "snow"}, {"PicturesRain", "new"}, {"PicturesSun", "late"}});
    game.Seconds(3);
    EXPECT_EQ(seen(), "+snow +rain +sun%20%C3%A9t%C3%A9 ") << "listed while another one came";
    engine::WebOk();

    const auto snow = pictures.Load<TextAsset>("Snow", "Words");
    pictures.Unload("Snow", true);
    EXPECT_FALSE(snow);
    EXPECT_EQ(pictures.Load<TextAsset>("Snow", "Where/It/Was/Drawn/Words")->text, "snow");
}
