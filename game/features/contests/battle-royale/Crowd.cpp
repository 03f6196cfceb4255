/*
 * Turns the time since the start into poses, and the opponents' poses into quads of one mesh. A
 * Leap keeps no state between calls: At works out the whole pose from the time it is given. Show
 * stores the leaps and texture areas and sets the clock back, so Start has to come after it;
 * Update then moves the clock on and raises Landed, and Collect rebuilds the mesh from the same
 * clock. The player's leap is only timed here and gets no quads.
 */
#include "game/features/contests/battle-royale/Crowd.h"

#include "engine/base/Clock.h"
#include "game/foundation/FiberAnimation.h"

namespace features::battle_royale {

constexpr float pi = std::numbers::pi_v<float>;

// ---- One of them ----

// He crouches, flies in an arc, and either lands softly or tips over, bobs for a moment and is gone.
Pose Leap::At(float seconds) const {
    const float since = seconds - begins;
    if (since <= 0) return {.place = from, .size = sizeBefore};
    if (since < takeOffDelay) {
        // Half a sine wave: 1.2 wide and 0.8 high midway, and back to 1 when he takes off. Without
        // a delay this branch is never entered, so nothing is divided by 0.
        const float crouch = 0.2f * std::sin(since / takeOffDelay * pi);
        return {.place = from, .size = sizeBefore, .scale = {1 + crouch, 1 - crouch}};
    }
    const float part = std::min((since - takeOffDelay) / duration, 1.f);
    const float side = to.x < from.x ? 1.f : -1.f;
    // 4 * part * (1 - part) is 1 halfway and 0 at both ends, so `height` is the top of the arc: of
    // 80, he has 60 after a quarter of the way.
    Pose pose{.place = from + (to - from) * part,
              .size = sizeBefore + (sizeAfter - sizeBefore) * part,
              .height = 4 * height * part * (1 - part)};
    if (rise.KeyCount()) pose.height = height * FiberAnimation::EvaluateNormalized(rise, part);
    // He leans the way he flies, and is upright again at both ends.
    pose.angle = side * 14 * std::sin(part * pi);
    const float after = since - takeOffDelay - duration;
    if (after <= 0) return pose;
    if (!sinks) {
        // Starts wide and flat, and has faded to about one percent after the 0.3 seconds that Ends
        // leaves for it.
        const float bounce = 0.22f * std::exp(-10 * after) * std::cos(22 * after);
        pose.scale = {1 + bounce, 1 - bounce};
        return pose;
    }
    pose.water = std::min(after / 0.15f, 1.f);
    pose.angle = side * (12 + 5 * std::sin(4 * after));
    pose.height = 3 * std::sin(5 * after);
    // He bobs for 1.2 seconds and is gone after 1.8, within the 2 that Ends allows; slower sinking
    // needs a later end there.
    pose.depth = std::clamp((after - 1.2f) / 0.6f, 0.f, 1.f);
    return pose;
}

int GetPlayerImagesCount(int players, int allPlayers, int accurate, int most) {
    if (players <= accurate || allPlayers <= accurate) return players;
    // With accurate 10, most 30 and 110 in all, 60 players give 10 + 50 / 100 * 20 = 20 images.
    // The return above also keeps the divisor above 0.
    const float part = static_cast<float>(players - accurate) / static_cast<float>(allPlayers - accurate);
    return accurate + static_cast<int>(std::nearbyint(part * static_cast<float>(most - accurate)));
}

void BattleRoyalePlayerImage::Show(const Pose& pose) const {
    GetTransform().SetLocalPosition({pose.place, GetTransform().LocalPosition().z});
    auto& body = graphicsPivot->transform;
    body.SetLocalPosition({0, pose.height - 12 * pose.water - 40 * pose.depth, body.LocalPosition().z});
    body.SetLocalAngles({0, 0, pose.angle});
    body.SetLocalScale(Vec3(pose.scale * (1 - pose.depth), 1));
    shade->SetActive(pose.water == 0);
    water->SetActive(pose.water > 0);
    water->transform.SetLocalScale(std::max(0.01f, pose.water * (1 - pose.depth)));
}

// ---- All others ----

PlayerImagesCountData BattleRoyalePlayerImages::GetPlayerImagesCount(int before, int now, int all) const {
    const auto images = [&](int players) {
        return battle_royale::GetPlayerImagesCount(players, all, maxAccuratePlayerImageCount, maxTotalPlayerImageCount);
    };
    if (now >= before) return {images(now), 0};
    // With the same limits 60 and 59 players both round to 20 images, so one is added to sink: 20
    // and 1.
    return {images(now), std::max(images(before) - images(now), 1)};  // somebody has missed, and is seen to
}

// The sprite's place as fractions of its page: 64 pixels of 1024 become 0.0625. If neither name is
// known, the result is an empty Rect.
Rect BattleRoyalePlayerImages::Area(const std::string& name, const std::string& otherwise) const {
    const auto* sprite = atlas->GetSprite(name);
    if (!sprite) sprite = atlas->GetSprite(otherwise);
    if (!sprite) return {};
    const auto& page = *atlas->Last().textures.front();
    const Vec2 pixels(page.width, page.height);
    const Rect& place = sprite->outer;
    return {place.x / pixels.x, place.y / pixels.y, place.width / pixels.x, place.height / pixels.y};
}

void BattleRoyalePlayerImages::Show(const std::vector<Opponent>& opponents, const Leap& own) {
    shade = Area("Shade"), foam = Area("Foam"), foamNear = Area("FoamNear");
    player = own;
    time = -1, ends = own.Ends();
    // The poses of the last frame still point into these figures; Collect clears them before it
    // reads any.
    figures.clear();
    for (auto& [avatar, leap] : opponents) {
        const Rect frame = Area("Frame" + avatar.GetAvatarFeatures().Frame, "FrameDefault");
        figures.push_back({leap, Area(avatar.Id, "Face01"), frame});
        ends = std::max(ends, leap.Ends());
    }
}

void BattleRoyalePlayerImages::Update() {
    if (!IsAnimating()) return;
    const float before = time;
    time += engine::Clock::FrameTime();
    const auto tell = [&](const Leap& leap) {
        // Open at the old time and closed at the new one, so that a landing between two frames, or
        // right on one, is told once.
        if (leap.Lands() > before && leap.Lands() <= time) Landed.Raise(leap.sinks);
    };
    tell(player);
    for (auto& figure : figures) tell(figure.leap);
}

// Who waits can't stand still: now one hops, now another.
static float Hop(size_t who) {
    // A turn takes about 3.2 seconds, and the hop fills the first 8 percent of it; 0.618 for each
    // index spreads the hops out.
    const double turn = engine::Clock::Time() * 0.31 + static_cast<double>(who) * 0.618;
    const auto part = static_cast<float>(turn - std::floor(turn));
    return part < 0.08f ? 9 * std::sin(part / 0.08f * pi) : 0;
}

void BattleRoyalePlayerImages::AddQuad(const Rect& area, const Pose& pose, Vec2 middle, Vec2 size, float alpha) {
    const size_t first = mesh.vertices.size();
    const auto shown = static_cast<uint8_t>(std::lround(255 * alpha));
    mesh.AddQuad({-size.x / 2, middle.y - size.y / 2, size.x, size.y}, area, {shown, shown, shown, shown});
    const float turn = pose.angle * pi / 180, sine = std::sin(turn), cosine = std::cos(turn);
    // Only the four corners just added are changed: scaled, then turned about the feet, then moved
    // to their place. Another order would skew him or swing him around the wrong point.
    for (size_t i = first; i < mesh.vertices.size(); ++i) {
        Vec3& corner = mesh.vertices[i].position;
        const Vec2 at = Vec2(corner) * pose.scale;
        corner = {pose.place + Vec2(at.x * cosine - at.y * sine, at.x * sine + at.y * cosine + pose.height), 0};
    }
}

// His feet are at his place; in the water he stands lower, and foam hides the rest.
void BattleRoyalePlayerImages::Add(const Figure& figure, const Pose& pose) {
    const float size = pose.size, there = 1 - pose.depth;
    // Shadow and foam take neither height nor angle from him, so they stay on the ground. The
    // shadow shrinks as he rises, to 0.8 at a height of 80.
    const Pose ground{.place = pose.place, .scale = Vec2(pose.water > 0 ? pose.water : 1 - pose.height / 400)};
    if (pose.water > 0)
        AddQuad(foam, ground, {0, 0}, {size * 2, size * 1.07f}, there);
    else
        AddQuad(shade, ground, {0, 0}, {size, size * 0.32f}, 1);
    const Vec2 middle(0, size * (0.5f - 0.25f * pose.water - 0.6f * pose.depth));
    AddQuad(figure.face, pose, middle, Vec2(size * 0.8f), there);
    AddQuad(figure.frame, pose, middle, Vec2(size), there);
    if (pose.water > 0) AddQuad(foamNear, ground, {0, -size * 0.16f}, {size * 1.42f, size * 0.88f}, there);
}

// Who is further away is drawn first.
void BattleRoyalePlayerImages::Collect(std::vector<engine::Submesh>& submeshes) {
    if (figures.empty()) return;
    poses.clear();
    for (auto& figure : figures) {
        poses.emplace_back(figure.leap.At(time), &figure);
        // Whoever waits, crouches or has landed has a height of exactly 0 and may hop; one in
        // flight or in the water may not.
        if (Pose& pose = poses.back().first; pose.height == 0 && pose.water == 0) pose.height = Hop(poses.size());
    }
    // Stable, so that those at the same y don't swap places from frame to frame.
    std::ranges::stable_sort(poses, std::greater{}, [](auto& one) { return one.first.place.y; });
    mesh.Clear();
    for (auto& [pose, figure] : poses)
        if (pose.depth < 1) Add(*figure, pose);
    // The renderer gets a pointer, so the mesh has to be a member that outlives this call.
    submeshes.push_back({&mesh, atlas->SpriteMaterial()});
}

}  // namespace features::battle_royale
