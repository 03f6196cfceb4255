#pragma once

// The service inside the game: nothing to start, no network, and on a virtual clock every run the same. What it knows
// lies in $GARDEN_WORLD, or else with the player's data; so two phones can meet in one world, and a phone that is lost
// leaves its world behind.
//
// If the build's settings name a service elsewhere (GAME_SERVICE_URL), the game asks that one.

#include "game/analytics/EventReporter.h"
#include "game/backend/CloudRequestRunner.h"
#include "game/composition/SystemComposer.h"
#include "game/content/AssetIdentifier.h"
#include "game/content/BundleDatabases.h"
#include "service/Schedule.h"
#include "service/Service.h"

namespace service {

// A new one if what lies there is damaged; that is kept beside it. Throws if it only can't be opened now.
std::unique_ptr<Service> OpenWorld(const std::string& folder);
Schedule ScheduleOfWorld();  // that is in force in the game's own

struct GameServiceSystem : composition::SystemComposer {
    std::unique_ptr<Service> service = OpenOwn();
    std::shared_ptr<void> site = Serve(service.get());
    PROVIDES backend::GwsCoreSetupData setup = SetUp(service.get());
    PROVIDES content::AutomaticAssetBundlesParameters bundles = BundlesOf(setup);
    PROVIDES analytics::Collector collector{CollectorsOf(setup), "corvane", setup.sharedGameSecret};

    static std::unique_ptr<Service> OpenOwn();  // none if the game asks another, or its world can't be opened
    static std::shared_ptr<void> Serve(Service* service);
    static backend::GwsCoreSetupData SetUp(const Service* service);
    static content::AutomaticAssetBundlesParameters BundlesOf(const backend::GwsCoreSetupData& setup);
    static std::vector<std::string> CollectorsOf(const backend::GwsCoreSetupData& setup);
};

COMMAND("events", "What the game has told of itself, the latest last: events [COUNT [NAME]]") std::string Events(
    int count = 0, const std::string& name = {});
COMMAND("events.missing",
        "Events that got lost on their way: the game tells once a minute how many there were") std::string
MissingEvents();
COMMAND("service.configure",
        "Changes settings of a module for all games and tells what is in force; null takes one back, {} all: "
        "service.configure MODULE [JSON]") std::string
Configure(const std::string& module, const std::string& json = {});
COMMAND("webshop.buy", "Buys something for this player outside of the game: webshop.buy PRODUCT [EUROS]") void
BuyOnTheWeb(backend::Backend& backend, const std::string& product, std::optional<double> euros = {});
COMMAND("support",
        "The team's desk: support lists who waits for an answer, support 1f3c \"Here it is!\" \"Coin=50 star=1\" "
        "answers whose id begins so; translation=… comes last") std::string
Support(const std::string& player = {}, const std::string& words = {}, const std::string& gifts = {});
COMMAND("travel", "Closes the game, lets time pass, and opens it again: travel 1d, 3h, 20m or 45s") void Travel(
    const std::string& time);

}  // namespace service
