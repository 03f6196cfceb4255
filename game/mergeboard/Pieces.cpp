#include "game/mergeboard/Pieces.h"

#include <filesystem>
#include <fstream>

namespace mergeboard {

int PieceDefinition::GetTotalPieceCount() const {
    int total = 0;
    for (auto& food : Eats) total += food.Amount;
    return total;
}
int PieceDefinition::CountPieceToConsume(const std::string& piece) const {
    auto found = std::ranges::find(Eats, piece, &PieceToConsume::Piece);
    return found == Eats.end() ? 0 : found->Amount;
}

PieceSet::PieceSet(std::map<std::string, PieceChain> given) : chains(std::move(given)) {
    auto add = [&](PieceDefinition& piece, const std::vector<PieceDefinition>* chain, int level) {
        if (!places.try_emplace(piece.Id, Place{&piece, chain, level}).second)
            throw std::runtime_error("Duplicate entry found for: " + piece.Id);
        // A number that makes no sense stops nobody's game.
        piece.Cost = std::max(piece.Cost, 0);
        piece.MaxSpawns = std::max(piece.MaxSpawns, 1);
        if (piece.Eats.size() > 2) piece.Eats.resize(2);
    };
    for (auto& [_, chain] : chains) {
        for (int level = 0; auto& piece : chain.Chain) add(piece, &chain.Chain, ++level);
        for (auto& piece : chain.Others) add(piece, nullptr, 0);
    }
    for (auto* needed : {PieceDefinition::EmptyPiece, PieceDefinition::BubblePiece, PieceDefinition::WebPiece,
                         PieceDefinition::CratePiece})
        Get(needed);
    for (auto& [id, place] : places) {
        auto& piece = *place.definition;
        float weights = 0;
        for (auto& spawn : piece.Spawns) {
            Get(spawn.Piece);
            if (spawn.Chance < 0) throw std::runtime_error(id + " spawns with a negative chance");
            weights += spawn.Chance;
        }
        for (auto& food : piece.Eats) Get(food.Piece);
        if (piece.IsSpawner() && weights <= 0) throw std::runtime_error(id + " spawns nothing");
        if (piece.Role == PieceRole::Consumer && piece.Eats.empty()) throw std::runtime_error(id + " eats nothing");
    }
}

std::map<std::string, PieceChain> PieceSet::ReadFolder(const std::string& path) {
    std::map<std::string, PieceChain> chains;
    for (auto& entry : std::filesystem::directory_iterator(path)) {
        std::ifstream file(entry.path(), std::ios::binary);
        const std::string text(std::istreambuf_iterator<char>(file), {});
        auto chain = JsonSerializer::Decode<PieceChain>(text);
        if (!chain) throw std::runtime_error(entry.path().string() + " can't be read");
        chains[entry.path().stem().string()] = std::move(*chain);
    }
    return chains;
}

const PieceDefinition* PieceSet::Find(const std::string& id) const {
    const auto found = places.find(id);
    return found == places.end() ? nullptr : found->second.definition;
}
const PieceDefinition& PieceSet::Get(const std::string& id) const {
    if (auto* found = Find(id)) return *found;
    throw std::runtime_error("There is no piece " + id);
}
const PieceDefinition* PieceSet::MergeResult(const std::string& id) const {
    const auto found = places.find(id);
    if (found == places.end() || !found->second.chain) return nullptr;
    auto& [_, chain, level] = found->second;
    return level < static_cast<int>(chain->size()) ? &(*chain)[level] : nullptr;
}
const std::vector<PieceDefinition>& PieceSet::MergeSet(const std::string& id) const {
    static const std::vector<PieceDefinition> nothing;
    const auto found = places.find(id);
    return found == places.end() || !found->second.chain ? nothing : *found->second.chain;
}
int PieceSet::PieceLevel(const std::string& id) const {
    const auto found = places.find(id);
    return found == places.end() ? 0 : found->second.level;
}

std::vector<const PieceDefinition*> PieceSet::DropsFrom(const std::string& id) const {
    std::vector<const PieceDefinition*> found;
    auto isMadeOf = [&](const SpawnChance& spawn) {
        return spawn.Piece == id ||
               (HasSet(id) && &MergeSet(spawn.Piece) == &MergeSet(id) && PieceLevel(spawn.Piece) < PieceLevel(id));
    };
    for (auto& [_, chain] : chains)
        for (auto* pieces : {&chain.Chain, &chain.Others})
            for (auto& piece : *pieces)
                if (std::ranges::any_of(piece.Spawns, isMadeOf)) found.push_back(&piece);
    return found;
}

}  // namespace mergeboard
