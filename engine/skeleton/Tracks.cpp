#include "engine/skeleton/Tracks.h"

#include "engine/base/Cycles.h"
#include "engine/base/Log.h"

namespace engine {

Tracks::Entry Tracks::Make(std::string_view name, bool loops) const {
    auto* animation = data.FindAnimation(name);
    if (!animation) {
        LogError("The skeleton '{}' has no animation '{}'", data.name, name);
        return nullptr;
    }
    auto entry = std::make_shared<TrackEntry>();
    entry->animation = animation;
    entry->loops = loops;
    entry->endTime = animation->duration;
    entry->mixDuration = data.defaultMix;
    return entry;
}

Tracks::Entry Tracks::Current(int track) const { return track >= 0 && track < Count() ? tracks[track] : nullptr; }

void Tracks::End(const Entry& entry) {
    if (!entry || std::exchange(entry->hasEnded, true)) return;
    entry->Ended.Raise();
    Ended.Raise(entry);
}

void Tracks::Begin(int track, const Entry& entry) {
    if (track >= Count()) tracks.resize(track + 1);
    // A handler of Ended may have begun something here in its turn; that ends too. No more than a few times, so that
    // one that always does so comes to an end.
    Entry before = tracks[track];
    for (int i = 0; i < 8 && tracks[track] && !tracks[track]->hasEnded; ++i) End(Entry(tracks[track]));
    if (before) {
        before->next = nullptr;
        before->fading = nullptr;
    }
    if (entry->mixDuration > 0) entry->fading = before;
    tracks[track] = entry;
    entry->Started.Raise();
    Started.Raise(entry);
}

Tracks::Entry Tracks::Set(int track, std::string_view animation, bool loops) {
    if (track < 0) return nullptr;
    auto entry = Make(animation, loops);
    if (entry) Begin(track, entry);
    return entry;
}

Tracks::Entry Tracks::Add(int track, std::string_view animation, bool loops, float delay) {
    Entry last = Current(track);
    if (!last) return Set(track, animation, loops);
    auto entry = Make(animation, loops);
    if (!entry) return nullptr;
    while (last->next) last = last->next;
    if (delay > 0) {
        entry->takeOver = delay;
    } else if (!last->loops) {
        entry->takeOver = last->endTime;
    } else if (last->endTime <= 0) {  // a pose has no cycle to end
        entry->takeOver = last->time;
    } else {
        entry->takeOver = last->endTime * std::max(1.f, std::ceil(last->time / last->endTime));
    }
    last->next = entry;
    return entry;
}

void Tracks::Clear(int track) {
    if (const Entry entry = Current(track)) {
        entry->next = nullptr;
        End(entry);
        if (tracks[track] == entry) tracks[track] = nullptr;
    }
}

void Tracks::ClearAll() {
    for (int track = 0; track < Count(); ++track) Clear(track);
}

void Tracks::Apply(const Entry& entry, Skeleton& skeleton, float weight) {
    const float duration = entry->animation->duration;
    float time = entry->time;
    if (entry->loops && entry->endTime > 0 && time >= entry->endTime) time = std::fmod(time, entry->endTime);
    entry->animation->Apply(skeleton, std::min({time, entry->endTime, duration}), weight);
}

void Tracks::Tell(int track, const Entry& entry) {
    const float from = entry->toldUpTo, to = entry->time, end = entry->endTime;
    if (to == from || (entry->isCompleted && !entry->loops)) return;
    entry->toldUpTo = to;
    std::vector<const Timeline::Key*> events;
    int completions = 0;
    if (!entry->loops || end <= 0) {
        events = entry->animation->Events(from, std::min(to, end));
        completions = to >= end ? 1 : 0;
    } else {
        const double cycle = std::floor(std::max(from, 0.f) / end), last = std::floor(to / end);
        const float start = from < 0 ? from : static_cast<float>(from - cycle * end),
                    stop = static_cast<float>(to - last * end);
        completions = static_cast<int>(std::clamp(last - cycle, 0., 1000.));
        if (completions == 0) {
            events = entry->animation->Events(start, stop);
        } else {
            for (int i = 0; i <= completions; ++i) {
                const auto some = entry->animation->Events(i == 0 ? start : -1, i == completions ? stop : end);
                events.insert(events.end(), some.begin(), some.end());
            }
        }
    }
    for (auto* key : events) {
        entry->Fired.Raise(key->event);
        Fired.Raise(entry, key->event);
        if (Current(track) != entry) return;
    }
    if (!entry->loops && completions) entry->isCompleted = true;
    for (int i = 0; i < completions && Current(track) == entry; ++i) {
        entry->Completed.Raise();
        Completed.Raise(entry);
    }
}

void Tracks::Update(float seconds, Skeleton& skeleton) {
    seconds *= timeScale;
    const bool isWithin = updates++ > 0;  // asked for by a handler: the same update still
    for (int track = 0; track < Count() && !isWithin; ++track) {
        const Entry entry = tracks[track];
        if (!entry || entry->loops || !entry->isCompleted || entry->next) continue;
        End(entry);
        if (tracks[track] == entry) tracks[track] = nullptr;
    }
    for (int track = 0; track < Count(); ++track) {
        while (const Entry entry = tracks[track]) {
            const Entry next = entry->next;
            if (!next || entry->time < next->takeOver) break;
            next->time = entry->timeScale > 0 ? (entry->time - next->takeOver) / entry->timeScale * next->timeScale : 0;
            Begin(track, next);
            if (tracks[track] != next) break;
        }
        if (const Entry& entry = tracks[track]) {
            if (entry->loops && !entry->next) {
                const float passed = PassedCycles(entry->toldUpTo, entry->endTime);
                entry->time -= passed;
                entry->toldUpTo -= passed;
            }
            entry->time += seconds * entry->timeScale;
            entry->mixed += seconds;
            if (entry->fading) entry->fading->time += seconds * entry->fading->timeScale;
            if (entry->fading && entry->mixed >= entry->mixDuration) entry->fading = nullptr;
        }
    }
    for (auto& entry : tracks) {
        if (!entry) continue;
        if (entry->fading) Apply(entry->fading, skeleton, 1);
        Apply(entry, skeleton, entry->fading ? entry->mixed / entry->mixDuration : 1);
    }
    for (int track = 0; track < Count(); ++track)
        if (const Entry entry = tracks[track]) Tell(track, entry);
    --updates;
}

}  // namespace engine
