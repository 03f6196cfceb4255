#include "game/audio/SoundService.h"

#include "game/foundation/Logging.h"

namespace audio {

Handle<SoundEffectAsset> SoundsAssetsDatabase::GetAsset(const std::string& soundId) const {
    const auto found = std::ranges::find(entries, soundId, &Entry::soundId);
    return found == entries.end() ? nullptr : found->soundEffectAsset;
}

void PlaySoundOf(const SoundAssetsProvider& assets, const std::string& soundId) {
    static const foundation::Category category = "AudioComponents";
    if (soundId.empty()) return foundation::Log::Error(category, "Couldn't play sound because soundId is null!");
    const Handle<SoundEffectAsset> asset = assets(soundId);
    if (!asset) return foundation::Log::Error(category, "Missing sound asset for soundId {}!", soundId);
    Sounds::Play(asset);
}

}  // namespace audio
