#pragma once

// Which animations of a skeleton play, and what they tell. Numbered tracks play at the same time, low ones first; each
// has a current entry and a queue behind it.
//
//     auto wave = tracks.Set(0, "Wave", false);
//     tracks.Add(0, "Idle", true);                              // when the wave is over
//     On done{wave->Completed, [&] { … }};
//     On told{wave->Fired, [&](const SkeletonEvent& event) { if (event.name == "Hello") … }};
//
// An update by some seconds does, in this order:
//   1. entries that do not loop, were completed by an earlier update and have nothing behind them raise Ended, while
//      they still are current, and leave their track; the pose stays
//   2. queued entries whose time has come take over: Ended, then Started; then all times advance
//   3. animations are applied; a replaced one fades out over the mix duration, without events
//   4. each track raises the events passed since the last update, then Completed: once, for loops at each cycle
// A handler may set, add and clear animations and times; an entry that has left its track tells nothing more.

#include "engine/base/Event.h"
#include "engine/skeleton/Skeleton.h"

namespace engine {

// Stays readable for whoever holds it after it has left its track, and is never used again.
class TrackEntry {
public:
    const SkeletonAnimation* animation;  // of the data, which must live on
    bool loops;
    float endTime;        // the animation's duration at first; an endless one holds the last pose for good
    float timeScale = 1;  // 0 freezes it
    float mixDuration = 0;

    // Runs on while looping. Setting it raises nothing for what is skipped.
    float Time() const { return time; }
    void SetTime(float to) { time = toldUpTo = to; }
    float Duration() const { return animation->duration; }
    const std::shared_ptr<TrackEntry>& Queued() const { return next; }
    bool IsCompleted() const { return isCompleted; }

    Event<> Started, Completed, Ended;
    Event<const SkeletonEvent&> Fired;

private:
    friend class Tracks;
    float time = 0, toldUpTo = -1;
    float takeOver = 0;  // on the clock of the entry before it
    bool isCompleted = false, hasEnded = false;
    std::shared_ptr<TrackEntry> next, fading;  // fading: the one that this one replaced
    float mixed = 0;
};

class Tracks {
public:
    explicit Tracks(const SkeletonData& data) : data(data) {}

    using Entry = std::shared_ptr<TrackEntry>;
    // None for an animation that the skeleton lacks: it is logged, and nothing changes.
    Entry Set(int track, std::string_view animation, bool loops);
    // A delay above 0 counts on the clock of the entry before it. Without one it begins when that entry ends, or, if it
    // loops, at the end of its cycle.
    Entry Add(int track, std::string_view animation, bool loops, float delay = 0);
    void Clear(int track);  // the pose stays
    void ClearAll();
    Entry Current(int track) const;  // or none
    int Count() const { return static_cast<int>(tracks.size()); }

    void Update(float seconds, Skeleton& skeleton);
    float timeScale = 1;

    // The same as those of the entries, for all of them.
    Event<const Entry&> Started, Completed, Ended;
    Event<const Entry&, const SkeletonEvent&> Fired;

private:
    Entry Make(std::string_view animation, bool loops) const;
    void End(const Entry& entry);
    void Begin(int track, const Entry& entry);
    void Apply(const Entry& entry, Skeleton& skeleton, float weight);
    void Tell(int track, const Entry& entry);

    const SkeletonData& data;
    std::vector<Entry> tracks;
    int updates = 0;  // within each other
};

}  // namespace engine
