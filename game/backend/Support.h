#pragma once

// What a player writes to those who make the game.

#include "game/backend/Backend.h"

namespace backend {

struct SupportMessage {
    KEY("body") std::string Body;
    KEY("senderEmail") std::string SenderEmail;
    KEY("senderName") std::string SenderName;
    KEY("context") std::string Context;  // where he has written it, such as "Review"
    KEY("meta") Json Meta;
};
struct UserSupportConversationsSubmitParameters {
    KEY("message") SupportMessage Message;
};
inline constexpr Endpoint<UserSupportConversationsSubmitParameters> UserSupportConversationsSubmit{
    "/game/v1/user-support-conversations/submit"};

}  // namespace backend
