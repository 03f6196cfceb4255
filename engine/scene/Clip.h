#pragma once

// Authored movement: curves for the transforms, active flags and fields of objects, and moments at which something is
// called.
//
//     {"class": "Clip", "length": 1.2, "wrap": "Loop",
//      "tracks": [{"path": "body/arm", "field": "angles.z", "curve": [[0, 0], [0.6, 30], [1.2, 0]]},
//                 {"path": "glow", "component": "UISprite", "field": "color.a", "curve": "easeInOut"}],
//      "events": [{"time": 0.6, "method": "PlaySound", "text": "Wave"}]}
//
//     player.Play("Walk");
//     player.CrossFade("Idle");                         // over 0.3 s
//     while (player.IsPlaying("Wave")) co_await Frame{};
//
// Paths begin at the player's object. Fields are position, angles and scale with .x .y .z, active, and with a component
// enabled or any FIELD, with .x .y .z .w or .r .g .b .a where it has parts. Events are messages to the player's object.

#include "engine/base/Asset.h"
#include "engine/scene/Curve.h"
#include "engine/scene/Object.h"

namespace engine {

enum class Wrap { Once, Loop, PingPong, ClampForever };  // the last one stays at its end, and goes on playing

struct ClipTrack {
    FIELD() std::string path;
    FIELD() std::string component;
    FIELD() std::string field;
    FIELD() Curve curve;
};

struct ClipEvent {
    FIELD() float time = 0;
    FIELD() std::string method;
    FIELD() std::optional<int> id;  // one of the two, or neither
    FIELD() std::optional<std::string> text;
};

class ASSET() Clip : public DataAsset {
public:
    FIELD() float length = 0;  // 0: of the longest curve
    FIELD() Wrap wrap = Wrap::Once;
    FIELD() std::vector<ClipTrack> tracks;
    FIELD() std::vector<ClipEvent> events;  // by time

    void AddEvent(ClipEvent event);
    void AfterLoad() override;
};

struct NamedClip {
    FIELD() std::string name;  // empty: the clip's own
    FIELD() Handle<Clip> clip;
};

class COMPONENT() ClipPlayer : public Component {
public:
    class State {
    public:
        std::string name;
        Handle<Clip> clip;
        float time = 0, speed = 1, weight = 0;
        bool enabled = false;
        Wrap wrap = Wrap::Once;
        float Length() const { return clip ? clip->length : 0; }

    private:
        friend class ClipPlayer;
        struct Target;
        float wantedWeight = 0, fadeRate = 0;  // a second; 0: no fade
        bool isFresh = true;                   // events at its very start are still to come
        std::vector<Target> targets;
        bool isBound = false;
        float LocalTime() const;
        void Fade(float to, float seconds);
    };

    FIELD() std::vector<NamedClip> clips;  // the first is the default one
    FIELD() bool playAutomatically = true;

    State& AddClip(Handle<Clip> clip, std::string name = {});
    void RemoveClip(std::string_view name);
    State* Find(std::string_view name);
    const std::vector<std::unique_ptr<State>>& States();

    bool Play(std::string_view name = {});  // stops the others; false if there is no such clip
    HANDLER void PlayClip() { Play(); }     // for buttons: the default clip
    bool CrossFade(std::string_view name, float seconds = 0.3f);
    bool CrossFadeQueued(std::string_view name, float seconds = 0.3f);  // as what plays now comes to its end
    bool Blend(std::string_view name, float weight, float seconds = 0.3f);
    void Stop();  // the pose stays
    void Stop(std::string_view name);
    bool IsPlaying() const;
    bool IsPlaying(std::string_view name);
    void Sample();  // applies times and weights as they are now

    static void AdvanceAll(float seconds);

    ClipPlayer();
    ~ClipPlayer() override;

protected:
    void Enabled() override;
    void Started() override;
    void Disabled() override;  // stops; it does not resume by itself

private:
    struct Queued {
        std::string name;
        float seconds;
    };
    void Prepare();
    void Bind(State& state);
    void Advance(float seconds);

    std::vector<std::unique_ptr<State>> states;
    std::vector<Queued> queue;
    bool isPrepared = false;
};

}  // namespace engine
