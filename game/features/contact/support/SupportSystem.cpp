#include "game/features/contact/support/SupportSystem.h"

namespace features::support {

void UserSupportSystem::Ask() {
    needs.support.Send();
    if (asking.IsTerminated())
        asking.Start(
            [](this auto, UserSupport& support) -> Routine<> { co_await support.AskForNews(); }(needs.support));
}

Routine<> UserSupportSystem::ShowConversation() {
    Conversation conversation(needs.support, needs.views);
    co_await conversation.Run();
}

}  // namespace features::support
