#include "game/map/Animatables.h"

namespace map {

Routine<> MapAnimationPlayer::PlayAnimation(std::string animation, MapAnimatableParameters parameters) {
    const Handle<engine::ClipPlayer> player = Player();
    current = animation;
    if (parameters.SuppressTransitions) {
        player->Play(animation);
    } else {
        player->CrossFade(animation);
    }
    while (player && player->IsPlaying(animation)) co_await Frame{};
}

void MapAnimationPlayer::StopAnimation() { Player().Stop(); }

std::vector<std::string> MapAnimationPlayer::GetAvailableAnimations() const {
    std::vector<std::string> names;
    for (auto& state : Player().States()) names.push_back(state->name);
    if (names.empty()) names.emplace_back("No animations added");
    return names;
}

void MapAnimationPlayer::Enabled() {
    if (!current.empty()) Player().Play(current);
}

}  // namespace map
