#include "game/audio/Music.h"

#include "game/foundation/FiberAnimation.h"

namespace audio {

MusicPlayer::MusicPlayer(FullScreenManager& screens, AudioSettings& settings)
    : settings(settings), database(engine::Resources::Load<AudioDatabase>("Audio/AudioDatabase")) {
    changed = screens.PreChange.Register([this](ChangeInfo change) {
        if (change.NextOwner) PlayScreenMusic(std::string(engine::Type::Of(*change.NextOwner).Name()));
        return Routine<>();
    });
    const auto apply = [this] {
        if (current) ApplyVolume(*current);
        if (leaving) ApplyVolume(*leaving);
    };
    on = On(settings.MusicOn, apply);
    off = On(settings.MusicOff, apply);
}

void MusicPlayer::ApplyVolume(Track& track) const {
    track.SetVolume(settings.IsAllowedToPlayMusic() ? track.full * track.part : 0);
}

void MusicPlayer::PlayScreenMusic(const std::string& ownerClass) {
    if (!database) return;
    const auto found = std::ranges::find(database->fullScreenMusic, ownerClass, &AudioDatabase::FullScreenMusic::type);
    if (found == database->fullScreenMusic.end() || &*found->music == Playing()) return;
    fiber.Start(Change(&*found));
}

Routine<> MusicPlayer::Change(const AudioDatabase::FullScreenMusic* next) {
    leaving = std::exchange(current, std::make_shared<Track>());
    current->sound = next->music;
    current->full = next->volume;
    current->SetLoop(true);
    current->Play();
    const float before = leaving ? leaving->part : 0;
    co_await FiberAnimation::Animate(database->fadeDuration, [&](float part) {
        current->part = part;
        ApplyVolume(*current);
        if (!leaving) return;
        leaving->part = before * (1 - part);
        ApplyVolume(*leaving);
    });
    leaving = nullptr;
}

}  // namespace audio
