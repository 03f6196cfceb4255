#include "game/match3/Shuffle.h"

#include "engine/base/Collections.h"
#include "game/match3/ColorChangers.h"
#include "game/match3/Explosives.h"
#include "game/match3/Spawning.h"

namespace match3 {

void ShuffleSystem::Initialize() {
    gravity = &GetWorld().Find<GravitySystem>();
    spawner = &GetWorld().Find<SpawnerSystem>();
    spawnTypes = &GetWorld().Find<TopCellSpawnerSystem>();
    explosives = &GetWorld().Find<ExplosiveSystem>();
    colorChangers = &GetWorld().Find<HittableColorChangerRepeatableSystem>();
    powers = &GetWorld().Find<PowerMatchSystem>();
    colors = &GetWorld().Find<ColorableMatchSystem>();
}

bool ShuffleSystem::AnyPossibleMatches() const {
    auto groupAbove = [](int size) {
        return [size](Entity* piece) { return piece->GetComponent<Matchable>()->GroupSize() > size; };
    };
    return std::ranges::any_of(entities, groupAbove(1)) || std::ranges::any_of(powers->Entities(), groupAbove(0));
}

void ShuffleSystem::Update(float) {
    if (std::exchange(shuffleOnNextUpdate, false)) return ShuffleNow();
    noPossibleMatches = false;
    if (gravity->AnyFalling() || spawner->AnySpawning() || explosives->IsRunning() || AnyPossibleMatches()) return;
    ShuffleNow();
}

// Two cells side by side whose pieces both take part: one that stays in its place would share it with a newcomer.
std::pair<Cell*, Cell*> ShuffleSystem::FindTouchingCells() const {
    for (Entity* piece : entities) {
        Cell* cell = piece->GetComponent<CellElement>()->Cell();
        if (!cell) continue;
        for (Entity* neighbor : cell->Neighbors()) {
            auto& other = *neighbor->GetComponent<Cell>();
            for (CellElement* element : other.Elements())
                if (Contains(entities, element->entity)) return {cell, &other};
        }
    }
    return {};
}

std::optional<ShuffleSystem::Pair> ShuffleSystem::FindSameColor() const {
    std::array<std::optional<size_t>, static_cast<size_t>(ColorType::Random)> foundAt;
    for (size_t i = 0; i < entities.size(); ++i) {
        const auto color = static_cast<size_t>(entities[i]->GetComponent<Colorable>()->Color());
        if (color >= foundAt.size()) continue;  // still to be coloured
        if (foundAt[color]) return Pair{*foundAt[color], i};
        foundAt[color] = i;
    }
    return std::nullopt;
}

// Where its colour could have spawned too, or anywhere if something turns pieces into its colour.
bool ShuffleSystem::CanShuffleInPosition(Entity& piece, Point position) const {
    const ColorType color = piece.GetComponent<Colorable>()->Color();
    return std::ranges::any_of(spawnTypes->GetAllowedSpawnTypesInColumn(position),
                               [&](const SpawnType* type) { return type->Color == color; }) ||
           colorChangers->IsColorChangerAvailable(color);
}

void ShuffleSystem::ShuffleNow() {
    if (entities.empty()) return;
    random.ShuffleList(entities);
    const auto [anchor, partner] = FindTouchingCells();
    const auto pair = FindSameColor();
    if (!anchor || !pair) {
        noPossibleMatches = true;
        return;
    }
    ShuffleStarted.Raise(entities);

    const std::vector<Entity*> pieces = entities;
    std::vector<Point> before;
    std::vector<Cell*> available;
    for (Entity* piece : pieces) {
        auto& element = *piece->GetComponent<CellElement>();
        Cell* cell = element.Cell();
        before.push_back(cell ? cell->Position() : piece->GetComponent<BoardPosition>()->Position());
        if (cell && cell != anchor && cell != partner) available.push_back(cell);
        element.SetCell(nullptr);
    }
    pieces[pair->first]->GetComponent<CellElement>()->SetCell(anchor);
    pieces[pair->second]->GetComponent<CellElement>()->SetCell(partner);

    random.ShuffleList(available);
    for (size_t i = 0; i < pieces.size() && !available.empty(); ++i) {
        auto& element = *pieces[i]->GetComponent<CellElement>();
        if (element.Cell()) continue;
        size_t chosen = available.size();
        while (chosen > 0 && !CanShuffleInPosition(*pieces[i], available[chosen - 1]->Position())) --chosen;
        if (chosen > 0) {
            --chosen;
        } else {
            auto beside = [&](Cell* cell) { return Point::AreAdjacent(cell->Position(), before[i]); };
            const auto near = std::ranges::find_if(available, beside);
            chosen = near == available.end() ? available.size() - 1 : near - available.begin();
        }
        element.SetCell(available[chosen]);
        available.erase(available.begin() + chosen);
    }
    powers->ForcedUpdate();
    colors->ForcedUpdate();
    ShuffleComplete.Raise(entities);
}

}  // namespace match3
