#include "game/analytics/EventStore.h"

#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"

namespace analytics {

using engine::Files;

static const Category category = "CorvaneAnalytics";
constexpr int64_t longestPool = 16000;
constexpr size_t longestWait = 1 << 20;
constexpr double secondsToNextTry = 5;

static int64_t TimeOf(const std::string& pool) { return std::strtoll(pool.c_str(), nullptr, 10); }  // 0: it has none

EventStore::EventStore(std::string folder, size_t mostPools) : folder(std::move(folder)), mostPools(mostPools) {
    for (auto& pool : Files::List(this->folder, "*.rawevents")) {
        pools.push_back(pool);
        if (Files::Length(this->folder + "/" + pool) == 0) Remove(pool);
    }
    std::ranges::stable_sort(pools, {}, TimeOf);
    if (!pools.empty()) end = {pools.back(), Files::Length(this->folder + "/" + pools.back())};
}

void EventStore::Add(std::string_view record) {
    waiting.append(record);
    waiting += ',';
}

void EventStore::BeginPool() {
    // In steps of 100 ns since the year 1601; never the same twice, whatever the player does to his clock.
    int64_t time = (engine::Clock::UtcMilliseconds() + 11'644'473'600'000) * 10'000;
    time = std::max(time, TimeOf(end.Pool) + 1);
    current = fmt::format("{:018}.rawevents", time);
    end = {current, 0};
    pools.push_back(current);
    while (pools.size() > mostPools) Remove(pools.front());
}

// Behind the object that begins there; npos if it has no end.
static size_t EndOfObject(std::string_view text, size_t begin) {
    int depth = 0;
    bool isText = false;
    for (size_t i = begin; i < text.size(); ++i) {
        const char c = text[i];
        if (isText) {
            if (c == '\\') ++i;
            if (c == '"') isText = false;
        } else if (c == '"') {
            isText = true;
        } else if (c == '{') {
            ++depth;
        } else if (c == '}' && --depth == 0) {
            return i + 1;
        }
    }
    return text.npos;
}

// The first events, each with its comma, until there are more than so many bytes.
static std::string_view Beginning(std::string_view events, int64_t most) {
    size_t length = 0;
    do {
        const size_t end = EndOfObject(events, length);
        length = end == events.npos ? events.size() : end + 1;
    } while (length < events.size() && static_cast<int64_t>(length) <= most);
    return events.substr(0, length);
}

bool EventStore::Flush() {
    if (engine::Clock::RealTime() < nextTry) return waiting.empty();
    while (!waiting.empty()) {
        if (current.empty() || end.Length > longestPool) BeginPool();
        try {
            const std::string_view events = Beginning(waiting, longestPool - end.Length);
            Files::Append(folder + "/" + current, events);
            end.Length += static_cast<int64_t>(events.size());
            waiting.erase(0, events.size());
        } catch (const std::exception& error) {
            const bool isFull = errno == ENOSPC || errno == EDQUOT;
            Log::Warning(category, "Events can't be kept: {}", error.what());
            std::error_code ignored;  // what was written in part comes again
            if (Files::Length(folder + "/" + current) > end.Length)
                std::filesystem::resize_file(folder + "/" + current, static_cast<uintmax_t>(end.Length), ignored);
            if (end.Length == 0) Remove(current);
            current.clear();
            if (isFull && !pools.empty()) {
                Remove(pools.front());
                continue;
            }
            if (waiting.size() > longestWait) waiting.clear();
            nextTry = engine::Clock::RealTime() + secondsToNextTry;
            return false;
        }
    }
    return true;
}

std::vector<std::string> EventStore::Pools() const { return pools; }

// A kill may have cut the last event short, and a phone whose battery died may have left a hole: only what can be read
// counts.
static std::string WholeEvents(std::string_view text) {
    std::string events;
    for (size_t at = 0; (at = text.find('{', at)) != text.npos;) {
        const size_t end = EndOfObject(text, at);
        const std::string_view event = end == text.npos ? "" : text.substr(at, end - at);
        if (JsonSerializer::ParseText(event)) {
            events += (events.empty() ? "" : ",") + std::string(event);
            at = end;
        } else {
            ++at;
        }
    }
    return events;
}

std::string EventStore::Since(const Place& place) {
    if (TimeOf(end.Pool) < TimeOf(place.Pool)) end = place;
    std::string events;
    for (auto& pool : pools) {
        if (TimeOf(pool) < TimeOf(place.Pool)) continue;
        const std::string text = Files::Read(folder + "/" + pool).value_or("");
        const size_t from = pool == place.Pool ? std::min(text.size(), static_cast<size_t>(place.Length)) : 0;
        const std::string whole = WholeEvents(std::string_view(text).substr(from));
        if (!whole.empty()) events += (events.empty() ? "" : ",") + whole;
    }
    return "[" + events + "]";
}

std::string EventStore::TakeForUpload(const std::string& pool) {
    Flush();
    if (pool == current) current.clear();
    const std::string whole = WholeEvents(Files::Read(folder + "/" + pool).value_or(""));
    return whole.empty() ? "" : fmt::format("[{}]", whole);
}

void EventStore::Remove(const std::string& pool) {
    const std::string gone = pool;  // it may be one of ours
    Files::Delete(folder + "/" + gone);
    std::erase(pools, gone);
    if (current == gone) current.clear();
}

}  // namespace analytics
