/*
 * Makes up the opponents from a seed: their avatars, and how far each stands from his place. Both
 * lists start a generator of their own from it, so the same seed gives the same result in whatever
 * order they are asked for.
 */
#include "game/features/contests/battle-royale/Opponents.h"

#include "engine/base/StableHash.h"
#include "game/accounts/Profile.h"
#include "game/foundation/Random.h"

namespace features::battle_royale {

constexpr float CHANCE_OF_SPECIAL_FRAME = 0.2f;

int SeedOf(const BattleRoyale& race) {
    const std::string id = race.Id();
    const std::string sprint = (id.empty() ? "NONE" : id) + std::to_string(race.Data().CurrentAttempt);
    return static_cast<int>(engine::StableHash(std::string_view(sprint)));
}

std::vector<accounts::Avatar> GetAvatars(int seed, int amount) {
    static const auto faces = accounts::AllAvatarSprites(), frames = accounts::AllAvatarFrames();
    foundation::SeededRandom random(seed);
    const auto pick = [&](auto& names) {
        return names.empty() ? "" : names[static_cast<size_t>(random.Range(0, static_cast<int>(names.size())))];
    };
    std::vector<accounts::Avatar> avatars;
    // The draws run face, chance, frame for one avatar after the other. One more draw in between
    // would change those that follow.
    for (int i = 0; i < amount; ++i) {
        accounts::Avatar one{.Id = pick(faces), .Type = "game"};
        if (random.GetNextFloat() < CHANCE_OF_SPECIAL_FRAME) one.Features["frame"] = pick(frames);
        avatars.push_back(std::move(one));
    }
    return avatars;
}

std::vector<Vec2> GetOffsets(int seed, int amount) {
    foundation::SeededRandom random(seed);
    std::vector<Vec2> offsets;
    for (int i = 0; i < amount; ++i) {
        // Drawn in a statement of its own: C++ doesn't fix the order in which arguments are
        // evaluated, so two draws in one call could swap x and y.
        const float x = 2 * random.GetNextFloat() - 1;
        offsets.emplace_back(x, random.GetNextFloat());
    }
    return offsets;
}

}  // namespace features::battle_royale
