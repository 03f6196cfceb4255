/*
 * Keeps music and ambience in step with screens and views. MusicTrackStack steps its tracks once a
 * frame: the top one rises to full volume, the others fade and pause, and those that are over are
 * dropped and raise OnTrackExit. ScreenMusic pushes tracks as screens change or views open, and
 * remembers them so that it can end them later. AmbientTrack works beside the stack, as a fiber
 * that plays from one change of screen to the next.
 */
#include "game/audio/Music.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/scene/Application.h"
#include "game/foundation/FiberHelper.h"
#include "game/views/UIController.h"

namespace audio {

// A fade across the whole volume takes this long; an exit from half volume takes only 0.25.
static constexpr float COVER_DURATION = 1, EXIT_DURATION = 0.5f;

MusicTrack::MusicTrack(const MusicTrackData& data, const AudioSettings& settings)
    : music(data.music), player(data.music, Channel::Music, settings) {
    data.loop ? player.PlayShuffledPlayList() : player.Play();
}

void MusicTrack::ExitImmediate() {
    player.Stop();
    // A track that was paused would otherwise never count as over and would stay on the stack.
    isPaused = false;
}

void MusicTrack::Step(bool isOnTop) {
    const float passed = engine::Clock::FrameTime();
    // Comes first, so an exiting track fades wherever it lies; a paused one, at volume 0, ends in
    // its next step.
    if (isExiting) {
        part -= passed / EXIT_DURATION;
        if (part <= 0) return ExitImmediate();
    } else if (isOnTop) {
        if (std::exchange(isPaused, false)) player.UnPause();
        part = std::min(part + passed / COVER_DURATION, 1.0f);
    } else if (!isPaused && player.IsPlaying()) {
        part = std::max(part - passed / COVER_DURATION, 0.0f);
        // Paused only once silent; isPaused then keeps IsOver from taking the stillness for the
        // end.
        if (part == 0) {
            player.Pause();
            isPaused = true;
        }
    }
    player.Step(part);
}

MusicTrackStack::MusicTrackStack(AudioSettings& settings)
    : settings(settings), frame(engine::Application::Animation, [this] { Step(); }) {}

std::shared_ptr<MusicTrack> MusicTrackStack::Push(const MusicTrackData& data) {
    if (!settings.IsAllowedToPlayMusic()) return nullptr;
    return tracks.emplace_back(std::make_shared<MusicTrack>(data, settings));
}

void MusicTrackStack::Pop() {
    // The stack is emptied before the events are raised, so a handler may push a new track. Step
    // later drops these tracks without raising the event a second time.
    const auto popped = std::exchange(tracks, {});
    std::ranges::copy(popped, std::back_inserter(leaving));  // the one below may still be heard, too
    for (auto& track : popped) track->OnTrackExit.Raise();
}

const MusicCollectionAsset* MusicTrackStack::Playing() const {
    return tracks.empty() ? nullptr : &*tracks.back()->music;
}

void MusicTrackStack::Step() {
    // An exiting top track keeps its place until it is over, so the one below begins to rise only
    // after that.
    for (auto& track : tracks) track->Step(track == tracks.back());
    for (auto& track : leaving) track->Step(false);
    std::erase_if(leaving, [](auto& track) { return !track->IsPlaying(); });
    // Collected and erased first, then told: handlers may push tracks without disturbing the loop,
    // and `over` keeps the ended ones alive meanwhile.
    std::vector<std::shared_ptr<MusicTrack>> over;
    std::ranges::copy_if(tracks, std::back_inserter(over), &MusicTrack::IsOver);
    std::erase_if(tracks, [](auto& track) { return track->IsOver(); });
    for (auto& track : over) track->OnTrackExit.Raise();
}

ScreenMusic::ScreenMusic(FullScreenManager& screens, views::UIController& views, AudioSettings& settings,
                         MusicTrackStack& tracks, Handle<AudioDatabase> database)
    : tracks(tracks), database(database) {
    changes = screens.PreChange.Register([this](ChangeInfo change) {
        if (IsReplaced(change)) {
            TrackOf(MusicOf(change.PreviousOwner))->track->Exit();
        } else if (change.NextOwner) {
            PlayScreenMusic(MusicOf(change.NextOwner));
        }
        return Routine<>();
    });
    changed = screens.PostChange.Register([this](ChangeInfo change) { return ScreenChanged(std::move(change)); });
    // Push gives nothing while music is off, but screenMusic is still remembered and can be
    // started here.
    musicOn = On(settings.MusicOn, [this] { PlayScreenMusic(screenMusic); });
    viewOpens = On(views.ViewCreated, [this, &screens](views::UIView& view) {
        if (!screenMusic) PlayScreenMusic(MusicOf(screens.Top()));  // the first screen comes without a change
        ViewOpens(view);
    });
    viewCloses = On(views.ViewWillDisappear, [this](views::UIView& view) { ViewCloses(view); });
}

const MusicTrackData* ScreenMusic::MusicOf(const FullScreenManager::Owner& owner) const {
    if (!owner || !database) return nullptr;
    const auto& all = database->fullScreenMusic;
    const auto found = std::ranges::find(all, engine::Type::Of(*owner).Name(), &AudioDatabase::FullScreenMusic::type);
    return found == all.end() || !found->music ? nullptr : &*found;
}

std::vector<ScreenMusic::ScreenTrack>::iterator ScreenMusic::TrackOf(const MusicTrackData* music) {
    // Compared by collection, so screens that share one share its track; null gives end().
    return music ? std::ranges::find(screenTracks, &*music->music, &ScreenTrack::music) : screenTracks.end();
}

// The music before makes room only for other music, which waits until the new screen is shown.
bool ScreenMusic::IsReplaced(const ChangeInfo& change) {
    const auto *before = MusicOf(change.PreviousOwner), *next = MusicOf(change.NextOwner);
    return before && next && before->music != next->music && TrackOf(before) != screenTracks.end();
}

Routine<> ScreenMusic::ScreenChanged(ChangeInfo change) {
    if (IsReplaced(change)) {
        // The entry is still here, as Exit in PreChange only marked the track. What is left of its
        // fade is cut off.
        const auto before = TrackOf(MusicOf(change.PreviousOwner));
        before->track->ExitImmediate();
        screenTracks.erase(before);
        co_await Frame{};
        co_await Frame{};
    }
    // Music already started by PreChange is found by its entry and not pushed again.
    if (change.NextOwner) PlayScreenMusic(MusicOf(change.NextOwner));
}

void ScreenMusic::PlayScreenMusic(const MusicTrackData* music) {
    screenMusic = music;
    if (!music) return;
    // From A by a silent screen to B the entries are A, B; back by a silent screen to A, B exits
    // and A is heard again without a new push.
    if (const auto own = TrackOf(music); own != screenTracks.end()) {
        // What lies above belongs to screens that were left by way of silent ones.
        for (auto above = own + 1; above != screenTracks.end(); ++above) above->track->Exit();
        screenTracks.erase(own + 1, screenTracks.end());
    } else if (auto track = tracks.Push(*music)) {
        screenTracks.push_back({&*music->music, std::move(track)});
    }
}

void ScreenMusic::ViewOpens(views::UIView& view) {
    const auto* own = view.GetObject().Get<ViewMusicTrack>();
    if (!own || !own->music || viewTracks.contains(&view)) return;
    if (auto track = tracks.Push(*own)) viewTracks.emplace(&view, std::move(track));
}

void ScreenMusic::ViewCloses(views::UIView& view) {
    const auto closing = viewTracks.extract(&view);
    if (!closing) return;
    const auto* own = view.GetObject().Get<ViewMusicTrack>();
    const auto screen = TrackOf(screenMusic);
    // Stops the screen's track, so it does not rise again once the view's has faded.
    if (own && own->muteScreenTrackOnExit && screen != screenTracks.end()) screen->track->ExitImmediate();
    closing.mapped()->Exit();
}

const std::string& AudioDatabase::GetInventoryAudio(const std::string& item, InventoryItemSoundType type) const {
    static const std::string none;
    const std::string* usual = &none;
    for (auto& audio : inventoryAudio) {
        if (audio.type != type) continue;
        if (audio.inventoryItem == item) return audio.soundDefinition;
        // Goes on searching, as an entry for the item itself wins wherever it stands; of several
        // general ones the last counts.
        if (audio.inventoryItem.empty()) usual = &audio.soundDefinition;
    }
    return *usual;
}

AmbientTrack::AmbientTrack(FullScreenManager& screens, AudioSettings& settings, Handle<AudioDatabase> database)
    : settings(settings), database(database) {
    changes = screens.PreChange.Register([this](ChangeInfo) {
        isLeaving = true;
        return Routine<>();
    });
    changed = screens.PostChange.Register([this](ChangeInfo change) {
        const auto* ambience = AmbienceOf(change.NextOwner);
        if (ambience && this->settings.IsAllowedToPlaySoundEffects()) fiber.Start(Play(*ambience));
        return Routine<>();
    });
    soundsOff = On(settings.SoundEffectsOff, [this] { fiber.Terminate(); });  // until the next change of the screen
}

const AudioDatabase::FullScreenAmbientSoundData* AmbientTrack::AmbienceOf(const FullScreenManager::Owner& owner) const {
    if (!owner || !database) return nullptr;
    const auto& all = database->fullScreenAmbient;
    const auto found =
        std::ranges::find(all, engine::Type::Of(*owner).Name(), &AudioDatabase::FullScreenAmbientSoundData::type);
    return found == all.end() || !found->ambient ? nullptr : &*found;
}

// Taken by value, since the coroutine outlives the call that passes it.
Routine<> AmbientTrack::Play(AudioDatabase::FullScreenAmbientSoundData ambience) {
    isLeaving = false;
    co_await FiberHelper::WaitForFrames(2);
    player.emplace(ambience.ambient, Channel::SoundEffects, settings);
    std::optional<SoundPlayer> sound;
    // Declared after `sound`, so it runs while that still exists, as locals go in reverse order.
    OnExit end([&] {
        player.reset();
        if (sound) sound->Stop();  // no bird sings on
    });
    if (!ambience.soundFx.empty()) sound.emplace(ambience.soundFx);
    float part = 0;  // of its volume
    // Goes on after the screen has begun to leave until the volume is 0. If it leaves during the
    // two frames above, the loop never starts.
    for (float untilSound = 0; part > 0 || !isLeaving; untilSound -= engine::Clock::FrameTime()) {
        const float passed = engine::Clock::FrameTime();
        part = std::clamp(part + (isLeaving ? -passed / EXIT_DURATION : passed / COVER_DURATION), 0.0f, 1.0f);
        player->PlayShuffledPlayList();
        player->Step(part);
        if (sound && untilSound <= 0 && !isLeaving) {
            sound->Play();
            // Counted from the start of the sound, not from its end.
            untilSound = engine::GlobalRandom::Float(ambience.minTimeBetweenSoundFx, ambience.maxTimeBetweenSoundFx);
        }
        co_await Frame{};
    }
}

}  // namespace audio
