#pragma once

// One stay of the player at the board, from the button on the map back to it. It has the whole screen, and lends the
// rules what belongs to the game around them.

#include "game/features/fair/album/PhotoAlbumOpenerButton.h"
#include "game/features/fair/merge-board/MergeBoardEvent.h"

namespace features::merge_board {

class MergeVisit final : public IFullScreenOwner,
                         public mergeboard::IMergeWorld,
                         public std::enable_shared_from_this<MergeVisit> {
public:
    explicit MergeVisit(MergeBoardEvent& event) : event(event), needs(event.needs) {}
    ~MergeVisit() override { End(); }

    // Until the player wants to leave, or the fair is over. True: his other phone has played on, and that board holds.
    Routine<bool> Play();
    void End();
    bool IsOpen() const { return game && view && !view->IsClosing(); }
    bool WantsLevel() const { return wantsLevel; }
    std::string PlayAhead(int steps);

    Routine<> ScreenAcquired() override;
    void ScreenLost() override { End(); }
    void ScreenReady() override {}

    int CurrentEnergy() const override { return event.energy.CurrentEnergy(); }
    int MaxEnergy() const override { return event.energy.MaxEnergy(); }
    void UseEnergy(int amount) override { event.energy.UseEnergy(amount); }
    void GiveCoins(int amount, const std::string& context) override;
    bool TryConsumeCoins(int amount, const std::string& context) override;
    void GiveReward(const mergeboard::ObjectiveDefinition& objective) override;
    std::vector<std::string>& RewardedPieces() override;
    bool TakeFreeBubble() override;
    bool HasFreeSkip(mergeboard::PieceRole role) const override;
    void CountSkip(mergeboard::PieceRole role) override;
    void Save(mergeboard::LevelData board, bool immediately) override;

private:
    bool IsOutdated() const { return game && event.boards->TakenOver != boardsTakenOver; }
    mergeboard::LevelData LoadBoard() const;
    void Listen();  // to what the player does
    Routine<> Pay(mergeboard::PiecePtr piece);
    Routine<> WatchFilm(mergeboard::PiecePtr piece);
    bool MayHaveFilm(const mergeboard::Piece& piece);
    Routine<> ExplainFilm(std::string place, Handle<engine::Object> button);  // the first of its kind
    Routine<> AskToSell(mergeboard::PiecePtr piece);
    int EnergyOnCounter() const;
    void ShowCounters();
    Routine<> ShowChain(std::string piece);
    Routine<> ShowEnergyShop();
    Routine<> ShowShop();
    Routine<> ShowFilm(int amount, Vec3 from);
    void FillAlbum();  // its bar, with all that has come
    Routine<> ShowAlbum();
    Routine<> BuyOffer(Handle<MergeShopView> shop, int place);
    Routine<> ShowBought(MergeShopOffer offer, std::vector<Vec3> places, int layer);
    Routine<PurchaseResult> Buy(std::shared_ptr<Purchase> purchase, std::string tag);
    Routine<bool> PayOutsideTheGame(std::shared_ptr<Purchase> purchase, std::string tag);
    Routine<bool> PayWithFilm(std::string place, GameItem bought, std::string tag);
    Routine<PurchaseResult> PayCoins(int price, std::vector<GameItem> bought, const std::string& tag,
                                     std::function<bool()> isStillOffered);
    Routine<> ShowTrade(int price, std::vector<ItemAmount> bought, Vec3 place);
    Routine<> ShowArrived();
    void PopUp(const ItemAmount& item, Vec3 place, int layer);
    void Ask(Routine<> answer);

    MergeBoardEvent& event;
    const MergeBoardEvent::Needs& needs;
    std::unique_ptr<mergeboard::MergeGame> game;
    Handle<mergeboard::MergeGameView> view;
    Handle<album::PhotoAlbumOpenerButton> opener;
    RewardGiver::Granted served;  // given, and not yet shown
    std::vector<std::string> noPieces;
    bool wantsLevel = false;
    bool isInAlbum = false;
    bool isElsewhere = false;  // gets himself coins, or sees a film
    int boardsTakenOver = 0;   // when this one was opened
    int shownEnergy = 0;
    bool isEnergyFlying = false;
    int offeredFor = -1;     // the number of the latest piece with a film
    bool keepsFilm = false;  // it was offered for the selected piece, and stays if the network has none for a moment
    std::vector<On> subscriptions;
    Fiber asked, bought, filling, filmHint, lessons;
    FiberRunner shows;  // of what he has got
};

COMMAND("fair", "Merges and serves for the player at the garden fair: fair 500") std::string PlayFair(
    MergeBoardEvent& fair, int steps);
COMMAND("fair.hints", "The garden fair explains its films anew") std::string ForgetFilmHints(MergeBoardEvent& fair);

}  // namespace features::merge_board
