#pragma once

// Another ability of a character: so many pieces of a colour, and something falls onto the board.

#include "game/match3/LevelSimulation.h"

namespace levelplay {

struct ChargeAndDropAbility {
    FIELD() int amountToCharge = 20;
    FIELD() std::string typeToCollect = "Cookie";
    FIELD() match3::ColorType colorToCollect = match3::ColorType::Red;  // Random: any
    FIELD() std::string typeToSpawn = "Bomb";
    FIELD() int amountToSpawn = 1;

    bool CanCollectEntity(const match3::Entity& piece) const {
        const auto* colorable = piece.GetComponent<match3::Colorable>();
        return piece.HasComponent<match3::Identifiable>() && piece.Id() == typeToCollect &&
               (colorToCollect == match3::ColorType::Random || (colorable && colorable->Color() == colorToCollect));
    }
};

}  // namespace levelplay
