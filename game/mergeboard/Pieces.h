#pragma once

// What lies on the merge board. Each chain is a text file in assets/resources/MergeBoard/Pieces.list, and the order of
// its pieces is the order in which they merge: two of one kind make one of the next.
//
//     {"name": "Roses", "chain": [{"id": "Rose1", "name": "Rose seeds"}, {"id": "Rose2", "name": "Sprout"}],
//      "others": [{"id": "Shed", "name": "Garden shed", "role": "Spawner", "spawns": [{"id": "Rose1"}]}]}
//
// "others" do not merge. A piece's picture is the sprite named like it, or as "icon" says.

#include "game/foundation/JsonSerializer.h"

namespace mergeboard {

enum class PieceRole {
    Empty,      // lies on every free cell
    Item,       // is merged
    Spawner,    // tapped, it makes pieces for energy
    Consumer,   // the same, once it has been fed
    RewardBox,  // gives out what was won elsewhere
    Web,        // over a piece: only a merge with that piece, or coins, free it
    Crate,      // hides a piece until something merges beside it
    Bubble,     // holds a piece that is for sale for a while
};

struct Layer {
    static constexpr int Bottom = 0, Main = 1, Attachments = 2, Top = 3, Triggers = 4, Count = 5;
};

struct SpawnChance {
    KEY("id") std::string Piece;
    KEY("chance") float Chance = 1;  // a weight beside the others
};
struct PieceToConsume {
    KEY("id") std::string Piece;
    KEY("amount") int Amount = 1;
};

struct PieceDefinition {
    static constexpr const char *EmptyPiece = "Default", *BubblePiece = "Bubble", *WebPiece = "Web",
                                *CratePiece = "Crate";

    KEY("id") std::string Id;
    KEY("name") std::string Name;
    KEY("names") std::string PluralName;   // none: the name
    KEY("icon") std::string IconSprite;    // none: the id
    KEY("about") std::string Description;  // none: made from what it does
    KEY("role") PieceRole Role = PieceRole::Item;
    KEY("keep") bool CanNotBeSold = false;
    KEY("fixed") bool IsFixed = false;      // can't be dragged, and nothing is dropped there but what it eats
    KEY("scenery") bool IsScenery = false;  // a press on it does nothing
    KEY("web") int WebCost = 20;            // coins that take away a web over it; less than 0: only a merge does

    // Whoever spawns.
    KEY("cost") int Cost = 1;          // energy for each piece
    KEY("charges") int MaxSpawns = 1;  // then it rests, or goes if it is finite
    KEY("finite") bool IsFinite = false;
    KEY("rest") int DowntimeInSeconds = 5;  // of a consumer: until it has digested
    KEY("skip") float SkipCost = 100;       // coins for each second of rest left
    KEY("spawns") std::vector<SpawnChance> Spawns;
    KEY("tells") int SpawnsToTell = -1;            // so many of them are named below the board, the likeliest; -1: all
    KEY("eats") std::vector<PieceToConsume> Eats;  // the first two kinds

    // A merge may leave a second one in a bubble.
    KEY("bubbleChance") int BubbleChance = 0;  // percent
    KEY("bubblePrice") int BubblePrice = 0;
    KEY("bubbleTime") int BubbleSeconds = 60;

    const std::string& Icon() const { return IconSprite.empty() ? Id : IconSprite; }
    const std::string& NameOfSeveral() const { return PluralName.empty() ? Name : PluralName; }
    int BoardLayer() const {
        return Role == PieceRole::Crate                              ? Layer::Attachments
               : Role == PieceRole::Web || Role == PieceRole::Bubble ? Layer::Top
                                                                     : Layer::Main;
    }
    bool IsCover() const { return BoardLayer() != Layer::Main; }
    bool IsSpawner() const { return Role == PieceRole::Spawner || Role == PieceRole::Consumer; }
    int GetTotalPieceCount() const;  // that a consumer eats before it spawns
    int CountPieceToConsume(const std::string& piece) const;
};

struct PieceChain {
    KEY("name") std::string Name;
    KEY("chain") std::vector<PieceDefinition> Chain;
    KEY("others") std::vector<PieceDefinition> Others;
};

class PieceSet {
public:
    explicit PieceSet(std::map<std::string, PieceChain> chains);  // throws if they contradict each other
    static std::map<std::string, PieceChain> ReadFolder(const std::string& path);
    PieceSet(PieceSet&&) = default;

    const PieceDefinition* Find(const std::string& id) const;
    const PieceDefinition& Get(const std::string& id) const;          // throws if there is none
    const PieceDefinition* MergeResult(const std::string& id) const;  // none of the last of a chain, nor of a loner
    const std::vector<PieceDefinition>& MergeSet(const std::string& id) const;  // its chain, or nothing
    bool HasSet(const std::string& id) const { return !MergeSet(id).empty(); }
    bool IsFinalPiece(const std::string& id) const { return HasSet(id) && MergeSet(id).back().Id == id; }
    int PieceLevel(const std::string& id) const;  // 1 for the first of a chain, 0 for a loner
    std::vector<const PieceDefinition*> DropsFrom(const std::string& id) const;  // what makes it, or a lower one
    const std::map<std::string, PieceChain>& Chains() const { return chains; }

private:
    struct Place {
        const PieceDefinition* definition;
        const std::vector<PieceDefinition>* chain;  // none: a loner
        int level;
    };
    std::map<std::string, PieceChain> chains;
    std::unordered_map<std::string, Place> places;
};

}  // namespace mergeboard
