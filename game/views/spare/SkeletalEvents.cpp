#include "game/views/spare/SkeletalEvents.h"

#include "engine/base/Collections.h"
#include "engine/base/Files.h"
#include "engine/base/Random.h"

namespace views {

using engine::GlobalRandom, engine::ToLower;

static std::vector<std::string> EventNames(const Figure& figure, const std::string& animation) {
    std::vector<std::string> names;
    const auto* found = figure && figure->data ? figure->data->FindAnimation(animation) : nullptr;
    if (!found) return names;
    for (auto* key : found->Events())
        if (!Contains(names, key->event.name)) names.push_back(key->event.name);
    return names;
}

static std::string Pick(const std::vector<std::string>& names, bool byChance) {
    if (names.empty()) return "";
    return byChance ? names[static_cast<size_t>(GlobalRandom::Int(0, static_cast<int>(names.size())))] : names[0];
}

std::vector<float> GetEventTimings(Figure figure, const std::string& animation, const std::string& event) {
    std::vector<float> times;
    const auto* found = figure && figure->data ? figure->data->FindAnimation(animation) : nullptr;
    if (!found) return times;
    for (auto* key : found->Events())
        if (key->event.name == event) times.push_back(key->time);
    return times;
}

std::string GetRandomStartOfLoopEventName(Figure figure, const std::string& animation) {
    auto names = EventNames(figure, animation);
    std::erase_if(names, [](auto& name) { return !ToLower(name).ends_with("start"); });
    return Pick(names, true);
}

std::string GetEndOfLoopEventName(Figure figure, const std::string& animation, std::string startOfLoop,
                                  bool getRandomIfMultiple) {
    if (startOfLoop.empty()) return "";
    std::string loop = ToLower(startOfLoop);
    for (size_t at; (at = loop.find("start")) != loop.npos;) loop.erase(at, strlen("start"));
    auto names = EventNames(figure, animation);
    std::erase_if(names, [&](auto& name) {
        const std::string lower = ToLower(name);
        return !lower.contains(loop) || !lower.contains("end");
    });
    return Pick(names, getRandomIfMultiple);
}

Routine<> WaitUntilEvent(Figure figure, std::string animation, std::string event,
                         std::function<void(float secondsLeft)> duration) {
    const float time = GetEventTime(figure, animation, event);
    const auto entry = time >= 0 ? figure->GetTracks().Current(0) : nullptr;
    if (!entry) co_return;
    duration(time - entry->Time());
    while (figure && figure->GetTracks().Current(0) == entry && entry->Time() < time) co_await Frame{};
}

Routine<> WaitForEnd(engine::Tracks::Entry entry) {
    if (!entry) co_return;  // there is no such animation
    bool isOver = entry->IsCompleted();
    const auto end = [&isOver] { isOver = true; };
    On completed{entry->Completed, end}, replaced{entry->Ended, end};
    while (!isOver) co_await Frame{};
}

void TrySetSlotColor(engine::Skeleton& skeleton, std::string_view slot, const Color& color) {
    if (auto* found = skeleton.FindSlot(slot)) found->color = color;
}

void TryShowSlot(engine::Skeleton& skeleton, std::string_view slot, bool show) {
    TrySetSlotColor(skeleton, slot, show ? Color{1, 1, 1, 1} : Color{0, 0, 0, 0});
}

}  // namespace views
