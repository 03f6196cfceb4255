#pragma once

// The merge board in play, without a picture: start reading here. One gesture of the player is one call, which says what
// happened; everything has happened by then, and the picture plays it back.
//
//     MergeGame game(pieces, objectives, level, world, seed);
//     auto result = game.HandleInput({.From = {1, 2}, .To = {1, 3}, .IsDrag = true});
//     if (result.Type == MergeInputResultType::Merge) … result.Made …
//
// Energy, coins and what was won elsewhere belong to the game around the board, the IMergeWorld. Whatever changes these
// too is saved with them in the same frame, so that a game killed at any moment has lost and doubled nothing.

#include "game/mergeboard/BoardRandom.h"
#include "game/mergeboard/Objectives.h"

namespace mergeboard {

class IMergeWorld {
public:
    virtual ~IMergeWorld() = default;
    virtual DateTime Now() const { return DateTime::UtcNow(); }
    virtual int CurrentEnergy() const = 0;
    virtual int MaxEnergy() const = 0;  // comes back by itself; there may be more
    virtual void UseEnergy(int amount) = 0;
    virtual void GiveCoins(int amount, const std::string& context) = 0;
    virtual bool TryConsumeCoins(int amount, const std::string& context) = 0;  // false, and nothing, if there are fewer
    // Its currencies; energy and piece are the board's.
    virtual void GiveReward(const ObjectiveDefinition& objective) = 0;
    virtual std::vector<std::string>& RewardedPieces() = 0;  // waiting in the reward box; the last comes first
    virtual bool TakeFreeBubble() { return false; }          // true once
    virtual bool HasFreeSkip(PieceRole) const { return false; }
    virtual void CountSkip(PieceRole) {}
    virtual void Save(LevelData board, bool immediately) = 0;  // or with whatever is written next
};

struct MergeInputInfo {
    KEY("from") Coord From;
    KEY("to") Coord To;  // a tap ends on the cell on which it has begun
    KEY("isDrag") bool IsDrag = false;
    bool SingleCellClick() const { return From == To; }
};

enum class MergeInputResultType {
    None,    // the board takes no input now
    Return,  // the piece goes back
    OutOfBounds,
    SelectedCoveredPiece,
    Select,
    Consume,
    ConsumerCantConsume,
    Spawn,
    NoRoomForSpawn,
    NoEnergyForSpawn,
    SpawnerCantSpawn,
    Click,
    Invalid,  // can't be dropped there
    Merge,
    Swap,
};

struct MergeInputResult {
    MergeInputResultType Type = MergeInputResultType::None;
    MergeInputInfo Info;
    PiecePtr FromPiece, ToPiece;      // before it happened
    PiecePtr Made;                    // merged or spawned
    std::vector<PiecePtr> Uncovered;  // covers that a merge took away
    PiecePtr Bubble;
    bool WasSpawnerDestroyed = false;
};

struct MergeMatch {
    PiecePtr OnePiece, OtherPiece;  // the first can be dragged to the other
};

class MergeGame {
public:
    // A level that the player has left before goes on as it was; a broken one as far as it can be read.
    MergeGame(const PieceSet& pieces, const ObjectivesDefinitions& definitions, LevelData level, IMergeWorld& world,
              int seed);

    Event<const MergeInputResult&> HandledInput;
    Event<const PiecePtr&> SelectedPieceChanged;  // none: nothing is selected any more
    Event<const PiecePtr&> PieceRestored;         // it was sold, and is back
    Event<const PiecePtr&> WaitEnded;             // a spawner is full again, a consumer ready
    Event<const PiecePtr&> BubbleExpired;         // just before it goes, with the piece inside

    MergeInputResult HandleInput(const MergeInputInfo& info);
    void Tick(float seconds);  // waits, bubbles, and saving what only has moved
    void SaveImmediately() { Save(true); }

    // ---- A piece ----
    bool CanBePickedUp(Coord at) const;  // something lies there
    bool CanMove(const Piece& piece) const {
        const PieceDefinition& definition = *piece.Definition;
        return !piece.Is(PieceRole::Empty) && !definition.IsFixed && !definition.IsScenery &&
               !board.IsCovered(piece.At);
    }
    bool IsAvailableForMerge(const Piece& piece) const;
    bool IsWaiting(const Piece& piece) const { return GetRemainingWaitTime(piece) > 0; }
    float GetRemainingWaitTime(const Piece& piece) const;  // seconds; also of a bubble
    float GetTotalWaitTime(const Piece& piece) const;
    bool CanSpawn(const Piece& piece) const;
    bool CanEat(const Piece& consumer, const Piece& food) const;
    PiecePtr BubbleOver(const Piece& piece) const;
    int GiftsInBox() const;  // that this game knows

    // ---- The selected piece ----
    const PiecePtr& SelectedPiece() const { return selected; }
    void Select(const PiecePtr& piece);
    bool CanBeSold(const Piece& piece) const;
    bool DestroySelectedPiece();  // for a coin
    bool CanRestore() const { return destroyed && board.IsEmpty(destroyed->At); }
    const PiecePtr& SoldPiece() const { return destroyed; }  // the last one, while it can be had back
    PiecePtr RestoreDestroyedPiece();                        // and the coin goes back
    // Coins end a wait, pop a bubble or take away a web. None: there is nothing to pay for.
    std::optional<int> PriceOf(const Piece& piece) const;
    bool GiveBought(const PiecePtr& piece);  // once it is paid; false if there is nothing to give any more
    void Pause(const PiecePtr& piece);       // while the player fetches coins, a bubble does not burst
    void Unpause(const PiecePtr& piece);

    // ---- Goals, hints, lessons ----
    bool CompleteObjective(const ObjectiveDefinition& objective);
    std::optional<MergeMatch> FindHint(const std::string& id = {}) const;  // none: what nobody waits for
    bool IsAnyMergeAvailable() const;
    bool IsStuck() const;  // the board is full, and nothing can be merged, served or eaten
    // That can be tapped now, with energy and room for what comes. Without an id: any.
    PiecePtr FindSpawner(const std::string& id = {}) const;
    // A lesson lets only one kind of input through, beside taps that do nothing; and only these pieces can be taken.
    void RestrictTo(std::optional<MergeInputResultType> type) { onlyInput = type; }
    void RestrictDragging(std::optional<std::vector<Coord>> cells) { onlyCells = std::move(cells); }
    void ForceNextSpawn(std::string piece) { forcedPiece = std::move(piece); }
    std::vector<std::string> BubbleRequirements;  // lessons that must have been played before there are bubbles

    Board& GetBoard() { return board; }
    const Board& GetBoard() const { return board; }
    Objectives& GetObjectives() { return objectives; }
    const Objectives& GetObjectives() const { return objectives; }
    const PieceSet& Pieces() const { return pieces; }
    MergeLevelBasicData& BasicData() { return *basic; }
    IMergeWorld& World() { return world; }

private:
    using Result = MergeInputResult;
    void Handle(Result& result);
    bool TryConsume(Result& result);
    bool TrySpawn(Result& result);
    bool TryMerge(Result& result);
    void MaybeMakeBubble(Result& result);
    std::string PickSpawn(const PieceDefinition& spawner);
    void EnterWait(Piece& piece, int seconds);
    void LeaveWait(const PiecePtr& piece);
    void ExpireBubble(const PiecePtr& bubble);

    void FillFreeCells(const MergeBoardSpawningConfiguration* configuration);
    void UncoverWhatCanNotMerge();
    void RestoreMissingPieces();
    void LeaveUnknownRewards();
    void NoteKnownPiece(const Piece& piece);
    void Save(bool immediately);

    const PieceSet& pieces;
    IMergeWorld& world;
    LevelData level;
    std::shared_ptr<MergeLevelBasicData> basic;
    Board board;
    BoardRandom random, bubbleRandom;
    Objectives objectives;

    PiecePtr selected, destroyed;
    std::string forcedPiece;
    std::optional<MergeInputResultType> onlyInput;
    std::optional<std::vector<Coord>> onlyCells;
    std::map<int, DateTime> paused;  // by the piece's number, since when
    bool needsWriting = false;
    float sinceWriting = 0;
    On added, removed;
};

}  // namespace mergeboard
