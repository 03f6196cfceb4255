#pragma once

// A game that asks the real service, so that there are other players, teams and contests:
//
//     WorldGame game;
//     game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
//     …
//     WorldGame::Phone ann(game, "Ann");                         // of somebody else, without a game
//     ann.Ask(backend::SendTeamChatMessage, {"Good morning!"});
//     game.world->Travel(3600);                                  // for everybody
//
// Features are on as a test says (TestGame.h), or as the packaged schedule does:
//
//     game.Away("2026-01-09");                                   // time passes, for him and for all others
//     game.Get<CollectionLeague>();
//     game.FollowSchedule();

#include "game/backend/Accounts.h"
#include "game/feature/testing/TestGame.h"
#include "service/Service.h"

namespace features {

class WorldGame : public TestGame {
public:
    WorldGame();
    ~WorldGame();

    using TestGame::Away;
    void Away(const std::string& untilDate);
    void AwayInWorld(int64_t seconds);
    void FollowSchedule();  // of those that have been asked for

    template <class T> T Wait(Routine<T> routine) {
        std::optional<T> result;
        Fiber waiting([](this auto, Routine<T> routine, std::optional<T>& result) -> Routine<> {
            result.emplace(co_await std::move(routine));
        }(std::move(routine), result));
        for (int i = 0; i < 600 && !result; ++i) Frames(1);
        return std::move(result.value());
    }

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
