#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/audio/SoundTestTypes.h"
#include "game/foundation/LogTestTypes.h"

namespace audio {
namespace {

using testtypes::AlbumSound;
using testtypes::ShopSound;

TEST(SoundServiceTest, ComponentsOfTemplatesAreHeardWhileTheirObjectsLive) {
    engine::Clock::MakeVirtual();
    engine::Sound second{1, 1000, 1};
    SoundEffectAsset page, other;
    page.audioData = other.audioData = {{&second}};
    page.maxPool = other.maxPool = 100;
    SoundsAssetsDatabase database;
    database.entries = {{"Page", &page}, {"Page", &other}, {"Silent", nullptr}};
    std::vector<std::string> askedInShop;
    const SoundService<AlbumSound> album{[&](auto& id) { return database.GetAsset(id); }};
    const SoundService<ShopSound> shop{[&](auto& id) {
        askedInShop.push_back(id);
        return &other;
    }};
    const int before = Sounds::NumOfAudioSourcesPlaying();
    const auto played = [&] { return Sounds::NumOfAudioSourcesPlaying() - before; };

    Object& room = Object::Create("Room");
    room.SetActive(false);
    auto& sound = room.Add<AlbumSound>();
    sound.whenShown = "Page";
    EXPECT_EQ(played(), 0);
    room.SetActive(true);
    room.SetActive(false);
    room.SetActive(true);
    engine::Application::Step(0.01f);
    engine::Application::Step(0.01f);
    EXPECT_EQ(played(), 1);
    room.Send("PlaySound", ui::UIEvent{.payload = "Page"});
    room.Send("Trigger", std::string("Page"));  // as a clip does
    album.Trigger("Page");
    EXPECT_EQ(played(), 4);
    EXPECT_TRUE(askedInShop.empty());
    room.Add<ShopSound>().Trigger("Coins");
    EXPECT_EQ(askedInShop, std::vector<std::string>{"Coins"});
    EXPECT_EQ(played(), 5);

    other.cooldown = 0.05f;  // a handful at once is one, whoever asks for them
    engine::Clock::Advance(1.1f);
    for (int i = 0; i < 5; ++i) shop.Trigger("Coins");
    Sounds::Play(&other);
    EXPECT_EQ(played(), 1);

    const foundation::LogLines log;
    for (auto id : {"", "Unknown", "Silent"}) sound.Trigger(id);
    EXPECT_EQ(log.Text(),
              "AudioComponents: Couldn't play sound because soundId is null!\n"
              "AudioComponents: Missing sound asset for soundId Unknown!\n"
              "AudioComponents: Missing sound asset for soundId Silent!\n");
    EXPECT_EQ(played(), 1);
    room.DestroyNow();
    engine::Application::Quitting.Raise();  // nothing sounds on in the next test
}

}  // namespace
}  // namespace audio
