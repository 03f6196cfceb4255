#include "game/accounts/Inbox.h"

namespace accounts {

void Inbox::Synchronize() {
    if (!std::exchange(items, {}).empty()) InboxUpdated.Raise();
    for (auto& provider : std::vector(providers))
        for (auto& item : provider())
            if (std::ranges::find(items, item) == items.end()) items.push_back(item);
    if (!items.empty()) InboxUpdated.Raise();
}

}  // namespace accounts
