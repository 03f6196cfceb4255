#pragma once

// Links that lead to a pop-up: the player opens a message on his phone, https://merge-board, and stands at the fair.
//
//     LinkedPopUp link{needs.linked, "merge-board", [this](auto& views, bool& breakFlow) { return Enter(breakFlow); }};
//
// Its turn is that of "DeepLink" among the pop-ups of the map, when the player first gets there. That is once in a run of
// the game, and for the first link: whoever plays already is not led away.

#include "game/liveops/Placements.h"
#include "game/platform/DeepLinks.h"

namespace liveops {

class LinkedPopUp;

class LinkedPopUps {
public:
    LinkedPopUps(Placements& placements, platform::DeepLinksController& links)
        : links(links), turn(placements, "DeepLink", Turn::Link, [this](auto& views, bool& breakFlow) {
              return Run(views, breakFlow);
          }) {}

private:
    friend LinkedPopUp;
    Routine<> Run(PlacementViewMediator& views, bool& breakFlow);

    platform::DeepLinksController& links;
    LinkedPopUp* wanted = nullptr;
    bool hadItsTurn = false;
    CanBreakPopUp turn;
};

class LinkedPopUp final : public platform::IDeepLinkHandler {
public:
    using Show = std::function<Routine<>(PlacementViewMediator& views, bool& breakFlow)>;
    LinkedPopUp(LinkedPopUps& all, std::string domain, Show show);

    std::string GetDomain() override { return domain; }
    void Handle(const platform::DeepLink& link) override;

private:
    friend LinkedPopUps;
    LinkedPopUps& all;
    const std::string domain;
    const Show show;
};

}  // namespace liveops
