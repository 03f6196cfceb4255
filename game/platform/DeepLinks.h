#pragma once

// Links that open the game: https://season-pass/buy?from=mail goes to the handler of the domain "season-pass", half a
// second after the start, or at once when the player comes back with it.

#include "engine/base/Event.h"
#include "game/foundation/Routine.h"

namespace composition {
class ApplicationLifeCycleEvents;
}

namespace platform {

class DeepLink {
public:
    explicit DeepLink(const std::string& url);  // throws if it is no address

    const std::string& GetDomain() const { return domain; }
    const std::vector<std::string>& GetPath() const { return path; }                        // without empty parts
    const std::map<std::string, std::string>& GetParameters() const { return parameters; }  // as they are written

private:
    std::string domain;
    std::vector<std::string> path;
    std::map<std::string, std::string> parameters;
};

struct IDeepLinkHandler {
    virtual ~IDeepLinkHandler() = default;
    virtual std::string GetDomain() = 0;
    virtual void Handle(const DeepLink& deepLink) = 0;
};

class DeepLinksController {
public:
    explicit DeepLinksController(composition::ApplicationLifeCycleEvents& life);

    void Add(IDeepLinkHandler& handler);  // the first for a domain stays
    void NotifyDeepLinkHandlers(const std::string& deepLinkUrl);
    Event<const std::string&, bool> LinkOpened;  // the address, and whether anybody handled it

private:
    void HandleDeepLink();

    std::map<std::string, std::function<void(const DeepLink&)>> handlers;
    On booted, foreground;
    Fiber fiber;
};

}  // namespace platform
