#pragma once

// A call to the service that the player waits for. He sees that it takes a moment; if it fails he reads why, and without a
// line he may try again.
//
//     static const Failure failure{"Failed to join team. Please try again later.",
//                                  {{team_refusals::full, "The team you tried to join is already full."}}};
//     if (!(co_await calls.Ask(backend::JoinTeam, {team.Id}, failure)).WasSuccessful()) co_return;

#include "game/backend/Backend.h"
#include "game/persistence/Saved.h"
#include "game/views/SharedViews.h"

namespace features::teams {

// What the player is told: by the service's own words, or by its code.
struct Failure {
    const char* text = nullptr;  // none: nothing
    struct Reason {
        std::variant<const char*, backend::ReturnCode> told;
        const char* text;
    };
    std::vector<Reason> reasons;

    std::string TextFor(const backend::ReplyStatus& status) const;
};

void LogIfFailed(const backend::ReplyStatus& status, const std::string& endpoint);  // a call for teams

// What the service hands out once, and what is on its way. Whoever closes the game before he has heard the answer asks again
// when he comes back.
struct Claiming {
    KEY("id") std::string Id;
};

class TeamCalls {
public:
    TeamCalls(backend::Backend& backend, views::IViewPresentation& views, views::SpinnerViewController& spinner)
        : backend(backend), views(views), spinner(spinner) {}

    Event<> ConnectionLost;  // and he does not want to try again

    enum class Wait { Spinner, Silently };
    // Parameters, or a function that makes them: it is called for each try.
    template <class Parameters, class Result, class Given = Parameters>
    Routine<backend::Reply<Result>> Ask(backend::Endpoint<Parameters, Result> endpoint, Given given,
                                        Failure failure = {}, Wait wait = Wait::Spinner) {
        while (true) {
            Parameters parameters;
            if constexpr (std::is_invocable_v<Given&>)
                parameters = given();
            else
                parameters = given;
            auto reply = co_await Once(endpoint, std::move(parameters), wait);
            if (reply.WasSuccessful() || !co_await TryAgain(reply, failure)) co_return reply;
        }
    }
    Routine<bool> TryAgain(backend::ReplyStatus status, Failure failure);  // for who calls by himself; he is told why
    Routine<> Tell(std::string header, std::string message);
    Routine<> TellSentAway(const std::string& team);
    Routine<bool> Confirm(std::string header, std::string message, std::string yes, std::string no);
    static Routine<> UntilWaitHasGone();  // from the screen: what rises behind it would be missed

private:
    template <class Parameters, class Result>
    Routine<backend::Reply<Result>> Once(backend::Endpoint<Parameters, Result> endpoint, Parameters parameters,
                                         Wait wait) {
        if (wait == Wait::Spinner) Begin();
        OnExit done{[this, wait] {
            if (wait == Wait::Spinner) End();
        }};
        co_return co_await backend.Call(endpoint, std::move(parameters), backend::Priority::Interactive);
    }
    void Begin();
    void End();

    backend::Backend& backend;
    views::IViewPresentation& views;
    views::SpinnerViewController& spinner;
    Fiber ending;
};

}  // namespace features::teams
