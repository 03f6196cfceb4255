#include "engine/audio/Audio.h"
#include "engine/base/Clock.h"

namespace engine {
namespace {

TEST(AudioSource, KeepsTimeWithoutASoundCard) {
    Clock::MakeVirtual();
    Sound second(1, 1000, std::vector<int16_t>(1000));
    AudioSource source;
    source.sound = &second;
    source.Play();
    EXPECT_TRUE(source.IsPlaying());
    Clock::Advance(0.25f);
    EXPECT_NEAR(source.Time(), 0.25f, 1e-4f);
    source.SetPitch(2);
    Clock::Advance(0.25f);
    EXPECT_NEAR(source.Time(), 0.75f, 1e-4f);
    source.Pause();
    EXPECT_FALSE(source.IsPlaying());
    Clock::Advance(1);
    source.UnPause();
    EXPECT_NEAR(source.Time(), 0.75f, 1e-4f);
    Clock::Advance(1);
    EXPECT_FALSE(source.IsPlaying());
    EXPECT_EQ(source.Time(), second.Length());

    source.SetLoop(true);
    source.SetPitch(1);
    source.Play();
    Clock::Advance(2.5f);
    EXPECT_TRUE(source.IsPlaying());
    EXPECT_NEAR(source.Time(), 0.5f, 1e-3f);
}

TEST(Sound, RefusesWhatIsNone) {
    EXPECT_FALSE(Sound::Decode(""));
    EXPECT_FALSE(Sound::Decode("OggS and then nothing that makes sense"));
}

}  // namespace
}  // namespace engine
