/*
 * Checks how a source keeps time on a virtual clock, where no device is opened, and how sounds are
 * decoded. The first test leads one source through pitch, pause, hiding and looping, so each
 * expected time builds on the steps before it.
 */
#include "engine/assets/Resources.h"
#include "engine/audio/MusicStream.h"
#include "engine/base/Clock.h"
#include "engine/scene/Application.h"

namespace engine {
namespace {

TEST(AudioSource, KeepsTimeWithoutASoundCard) {
    Clock::MakeVirtual();
    // Without any Ogg bytes, since nothing decodes them when there is no context.
    Sound second(1, 1000, 1);
    AudioSource source;
    source.sound = &second;
    source.Play();
    EXPECT_TRUE(source.IsPlaying());
    Clock::Advance(0.25f);
    EXPECT_NEAR(source.Time(), 0.25f, 1e-4f);
    source.SetPitch(2);
    // At pitch 2 this adds 0.5 to the 0.25 from before.
    Clock::Advance(0.25f);
    EXPECT_NEAR(source.Time(), 0.75f, 1e-4f);
    source.Pause();
    EXPECT_FALSE(source.IsPlaying());
    Clock::Advance(1);
    source.UnPause();
    EXPECT_NEAR(source.Time(), 0.75f, 1e-4f);
    Application::SetHidden(true);
    Clock::Advance(300);
    Application::SetHidden(false);
    EXPECT_NEAR(source.Time(), 0.75f, 1e-4f) << "else each look at a message would end the tune";
    // Time would be 0.75 + 2 = 2.75, and is held at the length of 1.
    Clock::Advance(1);
    EXPECT_FALSE(source.IsPlaying());
    EXPECT_EQ(source.Time(), second.Length());

    source.SetLoop(true);
    source.SetPitch(1);
    // Begins at 0 again, so 2.5 seconds are two rounds and a half.
    source.Play();
    Clock::Advance(2.5f);
    EXPECT_TRUE(source.IsPlaying());
    EXPECT_NEAR(source.Time(), 0.5f, 1e-3f);
}

TEST(Sound, RefusesWhatIsNone) {
    EXPECT_FALSE(Sound::Decode(""));
    EXPECT_FALSE(Sound::Decode("OggS and then nothing that makes sense"));
}

TEST(Sound, MusicIsDecodedFromWhereverItGoesOn) {
    const auto music = Resources::Load<Sound>("Audio/Music/Garden1");
    ASSERT_TRUE(music);
    EXPECT_TRUE(music->IsMusic());
    EXPECT_GT(music->Length(), 60);
    OggReader whole(music->ogg), part(music->ogg);
    std::vector<int16_t> all(static_cast<size_t>(music->Length() * music->sampleRate)), later(1000);
    EXPECT_NEAR(static_cast<double>(whole.Read(all)), static_cast<double>(all.size()), 1);
    part.Seek(30);
    EXPECT_EQ(part.Read(later), later.size());
    EXPECT_TRUE(std::equal(later.begin(), later.end(), all.begin() + 30 * music->sampleRate));
    // Seek clamps this to the end, where nothing is left to read.
    part.Seek(1000);
    EXPECT_EQ(part.Read(later), 0u);
}

}  // namespace
}  // namespace engine
