#pragma once

// How a league meets the player: by a button on the map and one at a level's start, and by what comes up by itself,
// which is its beginning, its end, and whatever has changed in his list.
//
//     LeagueScreens screens{needs.screens, league, {.button = "CollectionLeague/CollectionLeagueMapButton", …}};
//
// The end's reward is his before anything shows it; who is away at the end finds it when he comes back.

#include "game/feature/MapButton.h"
#include "game/features/contests/league/LeagueViews.h"
#include "game/levelplay/LevelFlows.h"
#include "game/liveops/Placements.h"

namespace economy {
class VisualInventory;
}
namespace features::profile {
struct Profile;
}

namespace features::contests {

struct LeagueScreenServices : composition::SystemComposer {
    struct Needs {
        views::IViewPresentation& views;
        ButtonAreaRegistration& buttons;
        Placements& placements;
        levelplay::LevelFlows& levelFlows;
        InventoryService& inventory;
        VisualInventory& shown;
        RewardGiver& rewards;
        profile::Profile& profile;
    } needs;
};

class LeagueScreens {
public:
    struct Looks {
        std::string name;    // for a list without tiers
        std::string popUp;   // its id
        std::string button;  // on the map
        std::string badge;   // at a level's start
        std::string board = "Contests/LeagueMapView";
        std::string qualification = "Contests/LeagueQualificationView";
        std::string qualificationInfo = "Contests/LeagueQualificationInfoView";
        std::string end = "Contests/LeagueEndView";
        std::function<ObjectiveLook(const std::string& type)> objective;  // what it asks for
        std::function<bool()> isForNextLevel = [] { return true; };       // else that one brings nothing there
        std::function<int()> pending;                                 // points that don't count yet, if there are such
        std::function<void(Object& board)> listed;                    // what the board has besides its list
        std::function<Routine<>(views::IViewPresentation&)> explain;  // none: how it goes, and later its tiers
    };
    LeagueScreens(const LeagueScreenServices& services, League& league, Looks looks);

    Routine<> Open(views::IViewPresentation& views, bool& hasBegunLevel);
    Routine<> ShowInfo(views::IViewPresentation& views);
    void FillStanding(Object& made, int points);  // a LeagueStanding
    bool showsListSoon = false;                   // at the next quiet moment on the map

private:
    Routine<> TellOfEnd(PlacementViewMediator& views);
    Routine<> AtMap(PlacementViewMediator& views, bool& hasBegunLevel);
    bool Begin();
    bool WantsToExplain() const;
    Routine<> OpenByButton();
    Routine<bool> AskToQualify(views::IViewPresentation& views, bool& hasBegunLevel);
    Routine<> GiveOnceFull(Handle<LeagueQualificationView> view, Routine<> filling, std::function<bool()> isCovered);
    Routine<> ShowBoard(views::IViewPresentation& views, bool& hasBegunLevel);
    Routine<> FillBoard(Handle<LeagueMapView> view);
    struct News;  // since he last looked
    News NewsOn(const TournamentLeaderboard& board) const;
    Routine<> ShowNews(News news);
    void TellOfRewards(const std::string& id, const char* track, int reward, int of) const;  // that he wanted to see
    Routine<> ShowQualificationInfo(views::IViewPresentation& views);
    Routine<> Finish();
    Routine<> AskForEnd(float patience);
    void AskForList();
    Routine<> AwaitList();
    bool HasEndToShow();
    void AddNotSeen(const std::string& item, int& amount) const;
    Routine<> ShowEndOrWhyNot(views::IViewPresentation& views);
    Routine<> ShowEnd(views::IViewPresentation& views);
    Routine<> ShowFinalList(views::IViewPresentation& views, League::Outcome& seen);
    enum class In { Parcels, Chests };
    Routine<> ShowRewards(std::vector<LeagueGift> gifts, In wrapping);
    MapButton::Options ButtonIn(const char* area, const std::string& look, std::function<bool()> isThere);
    void ShowProgress(LeagueMapButton& made) const;
    void UpdateButton() const;  // on the map, or at a level's start

    const LeagueScreenServices::Needs& needs;
    League& league;
    const Looks looks;
    std::optional<League::Outcome> outcome;  // that he has not seen yet
    bool listCameByItself = false;           // since there is news in it
    bool isGiving = false;                   // his list is open, and presents come out
    bool isServiceSlow = false;              // to tell how it went out: he is kept waiting only once
    bool isEndAwaited = false;               // by him: else the counters don't wait for its show
    Fiber finishing, opening;
    On infoPressed;
    NoBreakPopUp ended;  // before other leagues invite him
    CanBreakPopUp popUp;
    On quiet{needs.placements.Started, [this] { AskForList(); }};  // also if others come up before him
    MapButton button, badge;
    const bool comesUp;  // else the service's lists leave it out
    On notSeen;          // what his last contest has brought is counted once he has seen its end
    On changed{league.event.Changed, [this] { UpdateButton(); }};  // perhaps by his other phone
};

std::string Explain(TournamentRequestError error);  // why there is no list

}  // namespace features::contests
