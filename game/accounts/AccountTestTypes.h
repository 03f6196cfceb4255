#pragma once

#include "game/backend/Accounts.h"
#include "game/backend/BackendTestTypes.h"

namespace accounts {

// Whatever the player signs in with becomes user u1, of this name.
inline void AnswerSignIn(backend::FakeBackend& service, const std::string& displayName = "") {
    service.Answer(backend::CreateOrUpdateDevice, {{.Id = "d1", .PlayerId = "p1"}});
    service.answers[backend::CreateOrUpdateUser.path] = [displayName](const Json& wanted) {
        backend::CreateOrUpdateUserResult answer;
        answer.User.Id = "u1";
        answer.User.AccountType = wanted["user"]["accountType"].Text();
        answer.User.ExternalId = wanted["user"]["externalId"].Text();
        answer.User.DisplayName = displayName;
        answer.User.AuthSecret = "secret";
        return JsonSerializer::ToJson(answer);
    };
}

}  // namespace accounts
