#include "game/platform/DeepLinks.h"

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "game/foundation/FeatureGuard.h"
#include "game/foundation/Logging.h"
#include "game/platform/Activity.h"

namespace platform {

static const Category category = "DeepLinking";

namespace {

engine::Plugin& Links() {
    static engine::Plugin& plugin = *AndroidPluginManager::GetPlugin("org.corvane.deeplinking.DeepLinkingPlugin");
    return plugin;
}

std::string Unescaped(std::string_view text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        unsigned char byte = 0;
        const char* digits = text.data() + i + 1;
        if (text[i] == '%' && i + 2 < text.size() && std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2) {
            plain += static_cast<char>(byte);
            i += 2;
        } else {
            plain += text[i];
        }
    }
    return plain;
}

// Cuts off and gives what stands before the first of these characters; the character stays.
std::string_view TakeUntil(std::string_view& rest, const char* ends) {
    const size_t end = std::min(rest.find_first_of(ends), rest.size());
    const std::string_view taken = rest.substr(0, end);
    rest.remove_prefix(end);
    return taken;
}

std::vector<std::string_view> Split(std::string_view text, char at) {
    std::vector<std::string_view> parts;
    for (auto part : text | std::views::split(at)) parts.emplace_back(part);
    return parts;
}

}  // namespace

DeepLink::DeepLink(const std::string& url) {
    std::string_view rest = url;
    const std::string_view scheme = TakeUntil(rest, ":/?#");
    if (scheme.empty() || !std::isalpha(static_cast<unsigned char>(scheme[0])) || !rest.starts_with("://") ||
        url.find_first_of(" \t\r\n") != url.npos)
        throw std::invalid_argument("This is no address: " + url);
    rest.remove_prefix(3);
    std::string_view host = TakeUntil(rest, "/?#");
    host.remove_prefix(host.rfind('@') + 1);
    domain = engine::ToLower(host.substr(0, host.find(':')));

    const std::string whole = Unescaped(TakeUntil(rest, "?#"));
    for (auto part : Split(whole, '/'))
        if (!part.empty()) path.emplace_back(part);
    if (!rest.starts_with('?')) return;
    rest.remove_prefix(1);
    for (auto part : Split(TakeUntil(rest, "#"), '&'))
        if (const size_t equals = part.find('='); equals != part.npos)
            parameters[std::string(part.substr(0, equals))] = part.substr(equals + 1);
}

DeepLinksController::DeepLinksController(composition::IApplicationLifeCycleEvents& life)
    : booted(life.BootCompleted,
             [this] {
                 fiber.Start([](this auto, DeepLinksController& links) -> Routine<> {
                     const double start = engine::Clock::RealTime();  // the phone needs a moment to have the address
                     while (engine::Clock::RealTime() < start + 0.5) co_await Frame{};
                     links.HandleDeepLink();
                 }(*this));
             }),
      foreground(life.ApplicationWillEnterForeground, [this] { HandleDeepLink(); }) {}

void DeepLinksController::Add(IDeepLinkHandler& handler) {
    handlers.emplace(handler.GetDomain(),
                     Guarded(std::function([&handler](const DeepLink& link) { handler.Handle(link); })));
}

void DeepLinksController::HandleDeepLink() {
    if (!Links().Call<bool>("hasDeepLink")) return;
    const std::string url = Links().Call<std::string>("getDeepLinkUrl");
    Links().Call("consume");  // first, so that a link which fails does not come again at every return
    NotifyDeepLinkHandlers(url);
}

void DeepLinksController::NotifyDeepLinkHandlers(const std::string& url) {
    if (url.empty()) return Log::Error(category, "Deeplink is null, cannot continue executing.");
    std::optional<DeepLink> link;
    try {
        link.emplace(url);
    } catch (const std::invalid_argument& error) {
        Log::Error(category, "{}", error.what());
    }
    auto found = link ? handlers.find(link->GetDomain()) : handlers.end();
    if (found != handlers.end()) found->second(*link);
    LinkOpened.Raise(url, found != handlers.end());
}

}  // namespace platform
