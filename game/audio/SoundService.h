#pragma once

// Sounds that templates ask for by themselves. A feature has ids of its own for its sounds, a component class that its
// templates carry, and one service that joins the two:
//
//     class COMPONENT() AlbumSound : public SoundComponent {};
//     SoundService<AlbumSound> sounds{[this](auto& id) { return database->GetAsset(id); }};     // in its composer
//     object page +AlbumSound whenShown=PageTurned                                              // in a template
//     {"time": 0.4, "method": "Trigger", "text": "PageTurned"}                                  // at a moment of its clip
//     sounds.Trigger("PageTurned");                                                             // from code
//
// The service must be there before the feature's views are: components of older objects stay silent.

#include "game/audio/Sounds.h"
#include "game/composition/ComponentLifecycle.h"
#include "game/ui/Button.h"

namespace audio {

// Which sounds the ids stand for.
class ASSET() SoundsAssetsDatabase : public engine::DataAsset {
public:
    struct Entry {
        FIELD() std::string soundId;
        FIELD() Handle<SoundEffectAsset> soundEffectAsset;
    };
    FIELD() std::vector<Entry> entries;
    Handle<SoundEffectAsset> GetAsset(const std::string& soundId) const;  // of the first such entry
};

class SoundComponent : public engine::Component {
public:
    FIELD() std::string whenShown;  // sounds each time the object appears; empty: silent
    Event<const std::string&> TriggerSound;

    HANDLER void Trigger(std::string soundId) { TriggerSound.Raise(soundId); }
    HANDLER void PlaySound(ui::UIEvent event) { Trigger(event.payload); }  // for buttons, with the id as payload

protected:
    void Enabled() override { hasAppeared = !whenShown.empty(); }
    // Not before: a view may be hidden and shown again while it is made ready.
    void Update() override {
        if (std::exchange(hasAppeared, false)) Trigger(whenShown);
    }

private:
    bool hasAppeared = false;
};

using SoundAssetsProvider = std::function<Handle<SoundEffectAsset>(const std::string& soundId)>;
void PlaySoundOf(const SoundAssetsProvider& assets, const std::string& soundId);  // what is missing is logged

template <class T> class SoundService {
public:
    explicit SoundService(SoundAssetsProvider assets) : assets(std::move(assets)) {}
    SoundService(const SoundService&) = delete;
    void Trigger(const std::string& soundId) const { PlaySoundOf(assets, soundId); }

private:
    const SoundAssetsProvider assets;
    std::unordered_map<const T*, On> registry;
    composition::OnComponent<T> components{
        composition::Timing::Created,
        [this](T& component) {
            registry.insert_or_assign(&component,
                                      On(component.TriggerSound, [this](const std::string& id) { Trigger(id); }));
        },
        [this](T& component) { registry.erase(&component); }};
};

}  // namespace audio
