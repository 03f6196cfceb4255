#include "game/feature/testing/WorldGame.h"

#include <filesystem>

#include "engine/base/DateTime.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/Signature.h"
#include "game/liveops/FeatureManager.h"
#include "service/ServiceTestTypes.h"

namespace features {

WorldGame::WorldGame() : folder(service::FreshFolder()), world(service::OpenWorld(folder)) {
    backend.otherwise = [this](const std::string& endpoint, const Json& parameters) {
        return own.Ask(endpoint, parameters);
    };
}

WorldGame::~WorldGame() {
    backend.otherwise = nullptr;
    world.reset();
    std::filesystem::remove_all(folder);
}

void WorldGame::Away(const std::string& untilDate) {
    constexpr int64_t aMinute = 60;  // the phone's clock and the world's differ by a moment
    const auto date = engine::DateTime::Parse(untilDate, "yyyy-MM-dd");
    AwayInWorld(static_cast<int64_t>(date.value().ToUnix()) + aMinute - Now());
}

void WorldGame::AwayInWorld(int64_t seconds) {
    world->Travel(static_cast<double>(seconds));
    Away(seconds);
}

void WorldGame::FollowSchedule() {
    backend.answers.erase(backend::FeaturesGet.path);
    Frames(1);
    Get<liveops::FeatureManager>().UpdateFeatureLists();
    Frames(3);
}

Json WorldGame::Phone::Ask(const std::string& endpoint, Json parameters) {
    if (!parameters.IsObject()) parameters = Json::Object{};
    parameters["context"] = Json::Object{{"deviceUid", uid}, {"installId", uid}};
    for (int tries = 0;; ++tries) {  // the first one only meets the service
        parameters["nonceValue"] = nonce;
        std::string body = parameters.Write();
        const std::string signature = backend::Sign(endpoint, body, uid, world.GameSecret(), nonce);
        const auto answer = world.Answer({.path = endpoint,
                                          .headers = {{std::string(backend::signatureHeader), signature}},
                                          .body = std::move(body)});
        if (answer.status != 200 || losesAnswers)
            return Json::Object{{"returnCode", static_cast<int>(backend::ReturnCode::ClientConnectionError)}};
        Json told = Json::Parse(answer.body);
        nonce = told["nonce"]["value"].Text();
        if (tries > 0 ||
            told["returnCode"].Int() != static_cast<int>(backend::ReturnCode::AuthenticationFailedInvalidNonce))
            return told;
    }
}

}  // namespace features
