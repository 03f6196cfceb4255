#include "game/liveops/LinkedPopUps.h"

#include "game/foundation/FeatureGuard.h"

namespace liveops {

Routine<> LinkedPopUps::Run(PlacementViewMediator& views, bool& breakFlow) {
    if (!std::exchange(hadItsTurn, true) && wanted) co_await wanted->show(views, breakFlow);
}

LinkedPopUp::LinkedPopUp(LinkedPopUps& all, std::string domain, Show show)
    : all(all), domain(std::move(domain)), show(Guarded(std::move(show))) {
    all.links.Add(*this);
}

void LinkedPopUp::Handle(const platform::DeepLink&) {
    if (!all.wanted) all.wanted = this;
}

}  // namespace liveops
