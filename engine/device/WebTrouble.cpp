/*
 * Keeps a list of faults that web requests are to meet. The console commands at the end turn their
 * arguments into entries for Add; Next compares a request's address with the list, hands back what
 * applies and uses up counted entries on the way. The list is shared between threads, so Add,
 * Clear and Next hold its lock while they work.
 */
#include "engine/device/WebTrouble.h"

#include "engine/base/Files.h"

namespace engine {

static std::mutex guard;  // bundles are fetched on other threads
static std::vector<WebTrouble> troubles;

void WebTrouble::Add(WebTrouble trouble) {
    std::lock_guard lock(guard);
    troubles.push_back(std::move(trouble));
}

void WebTrouble::Clear() {
    std::lock_guard lock(guard);
    troubles.clear();
}

std::vector<WebTrouble> WebTrouble::Next(std::string_view url) {
    std::lock_guard lock(guard);
    if (troubles.empty()) return {};
    // What follows the host is matched whole, query included. An address without "://" or without
    // a slash after its host counts as "/".
    const size_t host = url.find("://"), path = host == url.npos ? url.npos : url.find('/', host + 3);
    const std::string_view wanted = path == url.npos ? "/" : url.substr(path);
    std::vector<WebTrouble> met;
    for (auto trouble = troubles.begin(); trouble != troubles.end();) {
        if (!trouble->path.empty() && !MatchesPattern(wanted, trouble->path)) {
            ++trouble;
            continue;
        }
        met.push_back(*trouble);
        // The copy above is taken before the count goes down. An entry with times 1 leaves the
        // list here; one with 0 stays until Clear.
        trouble = trouble->times > 0 && --trouble->times == 0 ? troubles.erase(trouble) : trouble + 1;
    }
    return met;
}

void WebOffline(const std::string& path) { WebTrouble::Add({WebTrouble::Offline, path}); }
void WebSlow(float seconds, const std::string& path) { WebTrouble::Add({WebTrouble::Slow, path, seconds}); }
void WebNarrow(float bytes, const std::string& path) { WebTrouble::Add({WebTrouble::Narrow, path, bytes}); }
void WebFail(int status, const std::string& path) {
    WebTrouble::Add({WebTrouble::Fail, path, static_cast<double>(status)});
}
void WebLose(const std::string& path) { WebTrouble::Add({WebTrouble::Lose, path, 0, 1}); }
void WebCut(const std::string& path) { WebTrouble::Add({WebTrouble::Cut, path, 0, 1}); }
void WebBreak(float part, const std::string& path) { WebTrouble::Add({WebTrouble::Break, path, part, 1}); }
void WebOk() { WebTrouble::Clear(); }

}  // namespace engine
