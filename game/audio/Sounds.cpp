#include "game/audio/Sounds.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/scene/Application.h"
#include "game/content/StreamingAsset.h"
#include "game/foundation/Logging.h"

namespace audio {

namespace {

std::set<const Clip*> clips;  // all, also of music

// The sources that each asset has at work. They are freed when the next sound looks for one.
std::map<const SoundEffectAsset*, std::vector<std::shared_ptr<Clip>>> playing;

void Tidy() {
    for (auto& [asset, sources] : playing) std::erase_if(sources, [](auto& source) { return !source->IsPlaying(); });
}

void StopAll() {
    for (auto& [asset, sources] : std::exchange(playing, {}))
        for (auto& source : sources) source->Stop();  // its player may still hold it
}

std::shared_ptr<Clip> TakeSource(const SoundEffectAsset& asset) {
    static const On over{engine::Application::Quitting, StopAll};
    Tidy();
    auto& sources = playing[&asset];
    if (static_cast<int>(sources.size()) >= asset.maxPool) {
        if (asset.ignoreAtMaxPoolSize || sources.empty()) return nullptr;
        const auto oldest = std::ranges::max_element(sources, {}, [](auto& source) { return source->Progress(); });
        (*oldest)->Stop();  // its player may still hold it
        sources.erase(oldest);
    }
    return sources.emplace_back(std::make_shared<Clip>());
}

}  // namespace

bool AudioData::IsThere() const {
    auto* bundles = content::DownloadController::Instance();
    return sound || (!bundle.empty() && bundles && bundles->IsAssetCached(bundle));
}

Clip::Clip() { clips.insert(this); }

// The bundle closes after this, and frees only sounds that nobody holds.
Clip::~Clip() {
    clips.erase(this);
    Stop();
    sound = nullptr;
}

bool Clip::Take(const AudioData& data) {
    sound = data.sound;
    if (!sound && data.IsThere()) {
        auto& bundles = *content::DownloadController::Instance();
        use = bundles.Get(data.bundle).Load({});  // at once, since it is there
        sound = dynamic_cast<engine::Sound*>(bundles.GetAsset(data.bundle).Get());
    }
    return sound != nullptr;
}

SoundPlayer::SoundPlayer(const std::string& name) : asset(Sounds::Find(name)) {}

static Routine<> Fetch(std::vector<std::string> bundles) {
    for (auto& bundle : bundles)
        if (auto* all = content::DownloadController::Instance()) co_await all->Get(bundle).Download({});
}

// What is missing is heard the next time.
static void FetchMissing(const SoundEffectAsset& asset) {
    static std::map<std::string, int> attempts;
    std::vector<std::string> missing;
    for (auto& variation : asset.audioData)
        if (!variation.bundle.empty() && !variation.IsThere()) missing.push_back(variation.bundle);
    if (!missing.empty() && attempts[asset.name]++ < asset.maxDownloadAttempts)
        FiberCtrl::Pool.Run(Fetch(std::move(missing)), true);
}

// Those that may be heard: the others lie in bundles that have not come yet.
static std::vector<size_t> Variations(const Handle<SoundEffectAsset>& asset) {
    std::vector<size_t> there;
    if (!Sounds::AreOn || !asset) return there;
    FetchMissing(*asset);
    for (size_t i = 0; i < asset->audioData.size(); ++i)
        if (asset->audioData[i].IsThere()) there.push_back(i);
    return there;
}

void SoundPlayer::Play() {
    const auto there = Variations(asset);
    if (there.empty()) return;
    const auto weight = [this](size_t index) { return asset->audioData[index].randomWeight; };
    float total = 0;
    for (const size_t index : there) total += weight(index);
    float chosen = engine::GlobalRandom::Float(0, total);
    size_t place = 0;
    while (place + 1 < there.size() && chosen > weight(there[place])) chosen -= weight(there[place++]);
    Play(there[place]);
}

void SoundPlayer::PlaySequential() {
    const auto there = Variations(asset);
    if (there.empty()) return;
    sequentialStep = (sequentialStep + 1) % static_cast<int>(there.size());
    Play(there[static_cast<size_t>(sequentialStep)]);
}

void SoundPlayer::Play(size_t index) {
    auto& variation = asset->audioData[index];
    if (asset->cooldown > 0) {
        const double now = engine::Clock::Time();
        if (now >= lastPlayedTimestamp && now - lastPlayedTimestamp < asset->cooldown) return;
        lastPlayedTimestamp = now;
    }
    source = TakeSource(*asset);
    if (!source || !source->Take(variation)) return;
    const float crowd = asset->lowerVolumePerPlayingSound * static_cast<float>(Sounds::NumOfAudioSourcesPlaying());
    source->SetVolume(variation.volume - crowd);
    source->SetPitch(CalculatePitch());
    source->Play();
}

float SoundPlayer::CalculatePitch() const {
    float pitch = 1 + asset->sequentialPitch * static_cast<float>(std::max(sequentialStep, 0));
    if (asset->pitchVariance > 0)
        pitch *= engine::GlobalRandom::Float(1 - asset->pitchVariance, 1 + asset->pitchVariance);
    pitch *= asset->pitchForAllVariations;
    return asset->pitchMode == SoundEffectAsset::PitchMode::Tonal ? std::exp2((pitch - 1) / 12) : pitch;
}

void SoundPlayer::Stop() {
    if (source) source->Stop();
}

bool SoundPlayer::IsPlaying() const { return source && source->IsPlaying(); }

void Sounds::Play(const std::string& name) { Play(Find(name)); }

// One player for each, so that its cooldown holds whoever asks for it.
void Sounds::Play(const Handle<SoundEffectAsset>& effect) {
    static std::map<const void*, SoundPlayer> players;
    players.try_emplace(effect.Identity(), effect).first->second.Play();
}

static Handle<SoundEffectAsset> AsEffect(const std::string& name, const Handle<engine::Sound>& sound) {
    static std::map<std::string, SoundEffectAsset> all;
    auto& asset = all[name];
    asset.audioData = {{sound}};
    // Ten at once would be heard as a single one that shouts.
    asset.cooldown = 0.05f;
    asset.maxPool = 4;
    asset.lowerVolumePerPlayingSound = 0.03f;
    return &asset;
}

void Sounds::Play(const std::string& name, const Handle<engine::Sound>& sound) { Play(AsEffect(name, sound)); }

Handle<SoundEffectAsset> Sounds::Find(const std::string& name) {
    static std::map<std::string, Handle<SoundEffectAsset>> known;
    const auto [entry, isNew] = known.try_emplace(name);
    if (!isNew) return entry->second;
    entry->second = engine::Resources::Load<SoundEffectAsset>("Audio/" + name);
    if (!entry->second) {
        const auto sound = engine::Resources::Load<engine::Sound>("Audio/" + name);
        if (!sound) return Log::Warning("Audio", "There is no sound '{}'", name), nullptr;
        entry->second = AsEffect(name, sound);
    }
    return entry->second;
}

int Sounds::NumOfAudioSourcesPlaying() {
    return static_cast<int>(std::ranges::count_if(clips, [](auto* clip) { return clip->IsPlaying(); }));
}

}  // namespace audio
