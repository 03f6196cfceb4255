#include "game/accounts/Inbox.h"

#include "engine/base/Collections.h"

namespace accounts {

void Inbox::Synchronize() {
    if (!std::exchange(items, {}).empty()) InboxUpdated.Raise();
    for (auto& provider : std::vector(providers))
        for (auto& item : provider())
            if (!Contains(items, item)) items.push_back(item);
    if (!items.empty()) InboxUpdated.Raise();
}

}  // namespace accounts
