#include "game/features/teams/help/OutOfLives.h"

#include "engine/base/Clock.h"
#include "game/foundation/Localization.h"

namespace features::teams {

bool LivesOfFriends::CouldBeShown() {
    const Help& help = services.help;
    if (!help.needs.access.IsUnlocked() || !help.needs.mine.IsMember() || !help.needs.lives.IsOutOfLives())
        return false;
    return services.mail.CountLives() > 0 ||
           (help.SecondsLeft(HelpKind::Lives) == 0 && !services.chat.IsHidden(ChatMessageType::LifeRequest));
}

std::string LivesOfFriends::Offer() { return L::Get(services.mail.CountLives() > 0 ? "Take" : "Ask friends"); }

Routine<bool> LivesOfFriends::Run() {
    if (services.mail.CountLives() > 0) co_return co_await Take();
    if (!co_await services.help.Ask(HelpKind::Lives)) co_return false;
    services.chat.Ask();
    co_await services.help.needs.calls.Tell(
        L::Get("Request sent", "lives"),
        L::Get("Each friend can send one life.") + "\n" + L::Get("They arrive in the inbox."));
    co_return false;
}

// The service confirms one after the other. What it doesn't in time still comes, and nobody has to wait for it.
Routine<bool> LivesOfFriends::Take() {
    constexpr double patience = 5;
    constexpr Vec3 heart{0, 70, 0};  // of the view
    std::vector<RewardGiver::Granted> lives;
    On arrived{services.mail.LifeArrived, [&lives](const RewardGiver::Granted& life) { lives.push_back(life); }};
    services.mail.TakeLives();
    const double start = engine::Clock::RealTime();
    while (services.mail.needs.received.CountTaken("life") > 0 && engine::Clock::RealTime() - start < patience)
        co_await Frame{};
    if (lives.empty()) co_return false;
    co_await services.shown.Animate({{economy::InventoryItem::Life, static_cast<int>(lives.size())}},
                                    [heart](auto&) { return heart; });
    co_return true;
}

}  // namespace features::teams
