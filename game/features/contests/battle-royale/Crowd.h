#pragma once

// Who jumps over the pond: the player with a portrait of his own, and up to a hundred others as one mesh of one atlas, so
// that all of them together are drawn at once.
//
//     crowd->Show({{.avatar = avatars[0], .leap = {.from = {0, 0}, .to = {120, 80}, .height = 80, .duration = 0.5f}}, …});
//     crowd->Start();                          // each one leaps in his time
//     while (crowd->IsAnimating()) co_await Frame{};

#include "engine/render/Renderer.h"
#include "engine/scene/Curve.h"
#include "game/accounts/Portraits.h"
#include "game/accounts/Profile.h"
#include "game/ui/Sprite.h"

namespace features::battle_royale {

using engine::Object;

// How somebody looks at one moment.
struct Pose {
    Vec2 place{0, 0};  // of his feet, or of his shadow while he is in the air
    float size = 0;
    float height = 0;
    float angle = 0;
    Vec2 scale{1, 1};
    float water = 0;  // how far it has opened around him, 0 to 1
    float depth = 0;  // how far he has gone down in it
};

// His way from one platform to the next, or into the water.
struct Leap {
    Vec2 from{0, 0}, to{0, 0};
    bool sinks = false;
    float begins = 0;        // seconds after the first
    float takeOffDelay = 0;  // while he crouches
    float height = 0;
    engine::Curve rise = {};  // of that, on his way; none: an arc
    float duration = 0;
    float sizeBefore = 46, sizeAfter = 46;  // the fewer are left, the larger they are

    float Lands() const { return begins + takeOffDelay + duration; }
    float Ends() const { return Lands() + (sinks ? 2.f : 0.3f); }
    Pose At(float seconds) const;
};

// How many portraits stand for so many players: up to `accurate` each has his own, and all of them have `most`.
int GetPlayerImagesCount(int players, int allPlayers, int accurate, int most);

struct PlayerImagesCountData {
    int SurvivingPlayersCount = 0, SinkingPlayersCount = 0;
    int TotalPlayersCount() const { return SurvivingPlayersCount + SinkingPlayersCount; }
};

// The player, or whoever has an object of his own.
class COMPONENT() BattleRoyalePlayerImage : public engine::Component {
public:
    FIELD() Handle<accounts::UserImageWidget> portrait;
    FIELD() Handle<Object> graphicsPivot;
    FIELD() Handle<Object> shade;
    FIELD() Handle<Object> water;  // foam, around who has missed
    void Show(const Pose& pose) const;
};

class COMPONENT() BattleRoyalePlayerImages : public engine::Renderer {
public:
    struct Opponent {
        accounts::Avatar avatar;
        Leap leap;
    };
    FIELD() Handle<ui::UIAtlas> atlas;  // small faces and frames under their own names, and "Shade", "Foam", "FoamNear"
    FIELD() int maxAccuratePlayerImageCount = 100;
    FIELD() int maxTotalPlayerImageCount = 100;

    Event<bool> Landed;  // one after the other, the player too; true: in the water

    void Show(const std::vector<Opponent>& opponents, const Leap& player);  // before they leap
    void Start() { time = 0; }
    bool HasStarted() const { return time >= 0; }
    bool IsAnimating() const { return HasStarted() && time < ends; }
    float Time() const { return time; }  // since the start

    PlayerImagesCountData GetPlayerImagesCount(int before, int now, int all) const;
    void Collect(std::vector<engine::Submesh>& submeshes) override;

protected:
    void Update() override;

private:
    struct Figure {
        Leap leap;
        Rect face, frame;
    };
    Rect Area(const std::string& sprite, const std::string& otherwise = {}) const;
    void Add(const Figure& figure, const Pose& pose);
    void AddQuad(const Rect& area, const Pose& pose, Vec2 middle, Vec2 size, float alpha);

    std::vector<Figure> figures;
    Leap player;
    std::vector<std::pair<Pose, const Figure*>> poses;  // of this frame
    Rect shade, foam, foamNear;
    engine::Mesh mesh;
    float time = -1, ends = 0;  // time is below 0 until they start
};

}  // namespace features::battle_royale
