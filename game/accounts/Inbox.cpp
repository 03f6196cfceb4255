#include "game/accounts/Inbox.h"

#include "engine/base/Collections.h"

namespace accounts {

// Once for what goes and once for what comes; whoever listens sees all there is now both times, and never an empty inbox.
void Inbox::Synchronize() {
    Items now;
    for (auto& provider : std::vector(providers))
        for (auto& item : provider())
            if (!Contains(now, item)) now.push_back(item);
    if (!std::exchange(items, std::move(now)).empty()) InboxUpdated.Raise();
    if (!items.empty()) InboxUpdated.Raise();
}

}  // namespace accounts
