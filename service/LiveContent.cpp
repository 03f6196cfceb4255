#include "game/backend/LiveContent.h"

#include "service/Players.h"
#include "service/Schedule.h"
#include "service/Service.h"

namespace service {

using namespace backend;

void AddLiveContent(Service& service) {
    service.On(ConfigurationGetModified, [](Asked& asked, const ConfigurationGetParameters&) {
        asked.code = ReturnCode::NoErrorAlreadyLatestVersion;
        return ConfigurationGetModifiedResult();
    });
    service.On(AbTestsGet, [](Asked&, const AbTestsGetParameters&) { return AbTestsGetResult(); });
    service.On(AbTestsInfo, [](Asked&, const AbTestsGetInfoParameters&) { return AbTestsInfoResult(); });
    service.On(FeaturesGet, [&, schedule = Schedule::Packaged()](Asked& asked, const FeaturesGetParametersV2& wanted) {
        // A player's days count from his first one, on whichever phone that was.
        const int64_t first = asked.user.empty() ? service.records.Get<Device>(asked.device).FirstSeen
                                                 : service.records.Get<User>(asked.user).FirstSeen;
        return schedule.List(first, asked.now, wanted);
    });
}

}  // namespace service
