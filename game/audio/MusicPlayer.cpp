#include "game/audio/MusicPlayer.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"

namespace audio {

bool MusicPlayer::IsAllowedToPlay() const {
    return channel == Channel::Music ? settings.IsAllowedToPlayMusic() : settings.IsAllowedToPlaySoundEffects();
}

float MusicPlayer::RandomCuePoint() const {
    const auto& points = music->cuePoints;
    return points.empty() ? 0 : points[engine::GlobalRandom::Int(0, static_cast<int>(points.size()))];
}

// By weight, and never the same again while there is another.
std::optional<size_t> MusicPlayer::PickNext() {
    const auto& tunes = music->audioData;
    if (weights.size() != tunes.size()) {
        weights.clear();
        for (auto& tune : tunes) weights.push_back(tune.randomWeight);
    }
    std::vector<size_t> playable;
    for (size_t i = 0; i < tunes.size(); ++i) {
        if (tunes[i].IsThere()) {
            playable.push_back(i);
        } else {
            weights[i] = tunes[i].randomWeight;  // when it comes back it counts as new
        }
    }
    if (playable.empty()) return std::nullopt;

    float total = 0;
    for (const size_t i : playable) total += weights[i];
    float drawn = engine::GlobalRandom::Float(0, total);
    auto picked = playable.begin();
    while (picked + 1 != playable.end() && drawn > weights[*picked]) drawn -= weights[*picked++];
    if (previous == *picked) picked = picked + 1 == playable.end() ? playable.begin() : picked + 1;

    weights[*picked] = 0;
    for (const size_t i : playable)
        weights[i] =
            std::min(weights[i] + tunes[i].randomWeight / static_cast<float>(playable.size()), tunes[i].randomWeight);
    return *picked;
}

bool MusicPlayer::Start(std::optional<size_t> index, float from, float fadeIn) {
    if (!index) return false;
    auto& tune = music->audioData[*index];
    auto source = std::make_unique<Clip>();
    // One that was damaged on the disk has gone by now, and makes way for another.
    if (!source->Take(tune)) return !tune.IsThere() && Start(PickNext(), from, fadeIn);
    source->SetTime(from);
    source->SetVolume(fadeIn > 0 ? 0 : tune.volume);
    source->Play();
    voices.push_back({std::move(source), tune.volume, fadeIn > 0 ? 0.0f : 1.0f, fadeIn > 0 ? 1 / fadeIn : 0});
    previous = music->latest = index;
    return true;
}

void MusicPlayer::Play() {
    if (!IsAllowedToPlay()) return;
    Stop();
    const auto before = weights;
    Start(PickNext(), RandomCuePoint(), 0);
    weights = before;  // only a playlist minds what has been played
}

void MusicPlayer::PlayShuffledPlayList() {
    if (isPlayList) return;
    Stop();
    previous = music->latest;
    isPlayList = Start(PickNext(), RandomCuePoint(), 0);
}

void MusicPlayer::Stop() {
    voices.clear();
    previous.reset();
    isPlayList = isPaused = false;
}

void MusicPlayer::Pause() {
    isPaused = true;
    for (auto& voice : voices) voice.source->Pause();
}

void MusicPlayer::UnPause() {
    if (!std::exchange(isPaused, false)) return;
    for (auto& voice : voices) voice.source->UnPause();
}

void MusicPlayer::Step(float part) {
    if (isPaused) return;
    if (!IsAllowedToPlay()) part = 0;  // it goes on in silence
    if (isPlayList && !voices.empty()) {
        auto& present = *voices.back().source;
        const float length = present.sound->Length();
        const float fade = std::min(music->crossFadeDuration, length / 2);  // a short tune fades from its middle on
        // A long frame may have slept through the whole cross-fade.
        if (!present.IsPlaying() || present.Time() >= length - fade) {
            const auto before = previous;
            const auto next = PickNext();
            constexpr float shortFade = 0.25f;  // where tunes have no cross-fade
            const float seconds = next == before ? 0 : fade > 0 ? fade : shortFade;
            if (seconds > 0) voices.back().fading = -1 / seconds;
            Start(next, 0, seconds);
        }
    }
    for (auto& voice : voices) {
        voice.part = std::clamp(voice.part + voice.fading * engine::Clock::FrameTime(), 0.0f, 1.0f);
        voice.source->SetVolume(voice.volume * voice.part * part);
    }
    std::erase_if(voices, [](auto& voice) { return !voice.source->IsPlaying(); });
    if (voices.empty()) isPlayList = false;
}

}  // namespace audio
