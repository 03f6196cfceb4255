#include "game/story/Staging.h"

#include "engine/assets/Resources.h"
#include "engine/figure/Figure.h"
#include "game/foundation/Logging.h"
#include "game/map/Stage.h"
#include "game/story/Actions.h"
#include "game/story/Choices.h"
#include "game/story/Dialogs.h"

namespace story {

Vec3 PlaceBeside(const Vec3& thing, float aside) {
    constexpr float before = 60;
    return thing + glm::normalize(Vec3(1, 0, 1)) * aside + glm::normalize(Vec3(1, 0, -1)) * before;
}

Rect FrameOf(const Rect& thing) {
    constexpr float wide = 1.6f, high = 2.3f, least = 640;  // parts of the thing
    const float height = std::max({least, wide * thing.width, high * thing.height}), width = height * 9 / 16;
    return {thing.Center().x - width / 2, thing.Center().y - belowMiddle * height, width, height};
}

// Those who talk are large, before the map.
static Rect AbovePortraits(const Rect& frame) {
    return {frame.x, frame.y + portraits * frame.height, frame.width, (1 - portraits) * frame.height};
}

static float NeckOf(const std::string& person) {
    auto* figure = engine::Resources::Load<engine::Figure>("Figures/" + person).Get();
    float height = 0;
    for (int bone = figure ? figure->FindBone("Head") : -1; bone >= 0; bone = figure->bones[bone].parent)
        height += figure->bones[bone].place.y;
    return height > 0 ? height : map::Stage::usualNeck;
}

Staged FindPlaces(const MapTask& task, const map::Stage& stage, const Json& propsOnMap, DialogCharacterDatabase& people,
                  Standing standing) {
    Staged staged;
    for (auto* any : task.GetActions()) {
        if (auto* question = dynamic_cast<MapActionStoryChoices*>(any))
            staged.asked[{question->choiceStoryLineId, question->choiceChapter}] = standing;
        auto* action = dynamic_cast<MapActionWithPlace*>(any);
        if (!action || !people.Find(action->moveableId)) continue;  // an animal may be anywhere
        const auto& props = propsOnMap["props"].Items();
        const auto thing = std::ranges::find(props, action->thing, [](auto& prop) { return prop["id"].Text(); });
        standing.erase(action->moveableId);
        if (thing == props.end()) {
            standing[action->moveableId] = {action->target.x, 0, action->target.y};
            continue;
        }
        auto number = [&](const char* field, int index) {
            return static_cast<float>((*thing)[field].Items()[index].Number());
        };
        const Vec3 foot(number("position", 0), number("position", 1), number("position", 2));
        map::Stage::Scene scene{
            .wish = PlaceBeside(foot, action->aside),
            .front = PlaceBeside(foot, 0),
            .thing = {number("seenAt", 0), number("seenAt", 1), number("seenAt", 2), number("seenAt", 3)},
            .neck = NeckOf(action->moveableId)};
        scene.frame = AbovePortraits(FrameOf(scene.thing));
        for (auto& [who, where] : standing) scene.others.push_back(where);
        const auto place = stage.FindPlace(scene);
        if (place) {
            standing[action->moveableId] = *place;
            staged.places.push_back({action->line, {place->x, place->z}});
        } else {
            Log::Error("Story", "{}.task:{}: nobody sees {} beside '{}'", task.FileName, action->line,
                       action->moveableId, action->thing);
        }
    }
    return staged;
}

}  // namespace story
