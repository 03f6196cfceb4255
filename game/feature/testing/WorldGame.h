#pragma once

// A game that asks the real service, so that there are other players, teams and contests:
//
//     WorldGame game;
//     game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
//     …
//     WorldGame::Phone ann(game, "Ann");                         // of somebody else, without a game
//     ann.Ask(backend::SendTeamChatMessage, {"Good morning!"});
//     game.world->Travel(3600);                                  // for everybody

#include "game/backend/Accounts.h"
#include "game/feature/testing/TestGame.h"
#include "service/Service.h"

namespace features {

class WorldGame : public TestGame {
public:
    WorldGame();
    ~WorldGame();

    class Phone {
    public:
        Phone(WorldGame& game, std::string uid) : world(*game.world), uid(std::move(uid)) {}
        Json Ask(const std::string& endpoint, Json parameters);
        template <class P, class R> R Ask(backend::Endpoint<P, R> endpoint, std::type_identity_t<P> parameters = {}) {
            return JsonSerializer::FromJson<R>(Ask(endpoint.path, JsonSerializer::ToJson(parameters)));
        }

        bool losesAnswers = false;  // the service acts, and nobody hears of it

    private:
        service::Service& world;
        const std::string uid;
        std::string nonce;
    };

    const std::string folder;
    std::unique_ptr<service::Service> world;
    Phone own{*this, "own"};
};

}  // namespace features
