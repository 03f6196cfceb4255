#include "game/feature/testing/WorldGame.h"

#include <unistd.h>

#include <filesystem>

#include "game/backend/Signature.h"
#include "service/InGame.h"

namespace features {

WorldGame::WorldGame()
    : folder(fmt::format("{}/world-{}", std::filesystem::temp_directory_path().string(), getpid())),
      world(service::OpenWorld(folder)) {
    backend.otherwise = [this](const std::string& endpoint, const Json& parameters) {
        return own.Ask(endpoint, parameters);
    };
}

WorldGame::~WorldGame() {
    backend.otherwise = nullptr;
    world.reset();
    std::filesystem::remove_all(folder);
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
