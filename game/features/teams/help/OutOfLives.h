#pragma once

// Whoever has no life left takes those that his friends have sent him, or asks for some: a button beside the film that brings
// one.

#include "game/economy/LivesViews.h"
#include "game/features/teams/chat/Chat.h"
#include "game/features/teams/help/Help.h"
#include "game/features/teams/inbox/Mail.h"

namespace features::teams {

class LivesOfFriends final : public economy::IFreeLivesFlow {
public:
    struct Services {
        Help& help;
        Mail& mail;
        Chat& chat;
        economy::VisualInventory& shown;
    };
    explicit LivesOfFriends(Services services) : services(services) {}

    std::string Id() override { return "FreeLivesFriendsFlow"; }
    bool CouldBeShown() override;
    std::string Offer() override;
    Routine<bool> Run() override;

private:
    Routine<bool> Take();
    const Services services;
};

struct OutOfLivesSystem : composition::SystemComposer {
    struct Needs {
        Help& help;
        Mail& mail;
        Chat& chat;
        economy::VisualInventory& shown;
        economy::FreeLivesFlowRegistry& freeLives;
    } needs;
    LivesOfFriends friends{{needs.help, needs.mail, needs.chat, needs.shown}};
    composition::Step offers{[this] { needs.freeLives.RegisterFreeLivesFlow(friends); }};
    On changed{needs.mail.Changed, [this] { needs.freeLives.OffersChanged.Raise(); }};
};

}  // namespace features::teams
