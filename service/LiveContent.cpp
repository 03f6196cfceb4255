#include "game/backend/LiveContent.h"

#include "service/Service.h"

namespace service {

using namespace backend;

void AddLiveContent(Service& service) {
    service.On(ConfigurationGetModified, [](Asked& asked, const ConfigurationGetParameters&) {
        asked.code = ReturnCode::NoErrorAlreadyLatestVersion;
        return ConfigurationGetModifiedResult();
    });
    service.On(AssetBundlesGet, [](Asked& asked, const AssetBundlesGetParameters&) {
        asked.code = ReturnCode::NoErrorAlreadyLatestVersion;
        return AssetBundlesGetResult();
    });
    service.On(AbTestsGet, [](Asked&, const AbTestsGetParameters&) { return AbTestsGetResult(); });
    service.On(AbTestsInfo, [](Asked&, const AbTestsGetInfoParameters&) { return AbTestsInfoResult(); });
    service.On(FeaturesGet, [](Asked&, const FeaturesGetParametersV2&) { return FeaturesGetResultV2(); });
}

}  // namespace service
