#pragma once

// What a film is made of: the art of the map (map/Pictures.h), in a small world of its own that moves by itself. It is the
// scene of a bundle "Film_NAME", such as Film_OldDays:
//
//     area OldDays atlas=Props +Film length=30 view=[[0,360,800,700],[9,360,640,1250]] darkness=[[14,0],[18,0.9]]
//         piece Bench 1226,0,-476 +FilmMoment from=3                                  # it comes after 3 s, with a bounce
//         object Odrin +FilmActor figure=Figures/Odrin way=[[0,1180,-820],[4,1100,-760]] plays=[{"clip":"Talk","from":4}]
//
// Each list begins with the seconds at which the rest holds; in between, one leads into the next.

#include "engine/audio/Audio.h"
#include "engine/scene/Curve.h"
#include "engine/scene/Template.h"
#include "game/map/PostProcess.h"

namespace video {

using engine::Component;
using engine::Object;

class Subtitles;

class COMPONENT() Film : public Component {
public:
    static constexpr int Layer = 18;

    FIELD() float length = 10;
    // The middle, to the right and down on the map's pictures, and the height that is seen.
    FIELD() std::vector<Vec4> view;
    FIELD() engine::Curve darkness = engine::Curve::Constant(0);  // 0: day, 1: night
    FIELD() Handle<engine::Sound> music;
    FIELD() Handle<Subtitles> subtitles;

    void Open(float cameraDepth);
    void Show(float time);

private:
    Handle<engine::Camera> camera;
    std::optional<map::MapCameraPostProcess> light;
};

// Its object is there for a while.
class COMPONENT() FilmMoment : public Component {
public:
    FIELD() float from = 0;
    FIELD() float until = 1e6f;
    void Show(float time);

private:
    std::optional<Vec3> size;
};

// Somebody who walks his way, and else plays what he is told.
class COMPONENT() FilmActor : public Component {
public:
    struct Clip {
        FIELD() std::string clip = "Idle";
        FIELD() float from = 0;
        FIELD() float looks = 0;  // degrees: 0 towards us, positive to his left
    };
    FIELD() Handle<engine::Template> figure;
    FIELD() std::vector<Vec3> way;  // x and z on the ground
    FIELD() std::vector<FilmActor::Clip> plays;
    void Show(float time);

private:
    Handle<Object> body;
    std::string playing;
};

}  // namespace video
