#include "game/analytics/Analytics.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/DateTime.h"
#include "engine/base/Text.h"
#include "engine/base/Threads.h"
#include "engine/types/Tables.h"
#include "game/foundation/Logging.h"

namespace analytics {

bool IAnalytics::IsMainThread() { return engine::MainThread::IsCurrent(); }
void IAnalytics::InNextFrame(std::function<void()> action) { engine::MainThread::Post(std::move(action)); }

namespace {

constexpr size_t kept = 1000;

// No text may spoil the events that travel with it, by its length or by characters that are broken.
std::string Sound(std::string_view text) {
    constexpr size_t longest = 1 << 16;
    text = text.substr(0, longest);
    const bool isPlain = std::ranges::all_of(text, [](char c) { return static_cast<unsigned char>(c) < 0x80; });
    return isPlain ? std::string(text) : engine::ToUtf8(engine::ToUtf16(text));
}

Json ValueOf(const Type& type, const void* value) {
    using Kind = Type::Kind;
    if (&type == &TypeOf<DateTime>) return static_cast<const DateTime*>(value)->ToUnix();
    switch (type.GetKind()) {
        case Kind::Optional: {
            auto* held = type.Operations().held(value);
            return held ? ValueOf(type.Element(), held) : Json();
        }
        case Kind::Bool:
            return *static_cast<const bool*>(value);
        case Kind::Text:
            return Sound(*static_cast<const std::string*>(value));
        case Kind::Real:
            return type.Size() == sizeof(float) ? *static_cast<const float*>(value)
                                                : *static_cast<const double*>(value);
        case Kind::Integer:
            return type.Size() == sizeof(int) ? *static_cast<const int*>(value) : *static_cast<const int64_t*>(value);
        default:
            throw std::invalid_argument(fmt::format("no event can tell a {}", type.Name()));
    }
}

}  // namespace

Json ParametersOf(const Type& type, const void* event) {
    Json parameters{Json::Object{}};
    for (auto* member : type.Members()) {
        Json value = ValueOf(*member->type, type.MemberAddress(const_cast<void*>(event), *member));
        if (!value.IsNull()) parameters[member->name] = std::move(value);
    }
    return parameters;
}

// Those for one class run one after the other, whatever was registered between them.
void Analytics::Decorate(const Type& type, void* event) const {
    std::vector<const Type*> done;
    for (auto& first : decorators) {
        if (!type.Is(*first.type) || Contains(done, first.type)) continue;
        done.push_back(first.type);
        for (auto& one : decorators)
            if (one.type == first.type) one.decorate(type.Cast(event, *one.type));
    }
}

void Analytics::AddState(State state) {
    if (Contains(states, state.type, &State::type))
        throw std::logic_error(fmt::format("{} is registered already", state.type->Name()));
    states.push_back(std::move(state));
}

Json Analytics::ParametersNow(const State& state) const {
    const std::shared_ptr<void> facts = state.type->Create();
    Decorate(*state.type, facts.get());
    return ParametersOf(*state.type, facts.get());
}

void Analytics::Tell(std::string_view name, Json parameters) {
    recent.push_back(
        {std::string(name), std::move(parameters), static_cast<double>(engine::Clock::UtcMilliseconds()) / 1000});
    if (recent.size() > kept) recent.pop_front();
    EventLogged.Raise(recent.back());
}

void Analytics::Report(const Type& type, void* event) {
    auto* mark = type.Find("Event");
    if (!mark || mark->Text().empty()) return Log::Error("Analytics", "{} is not marked as an event", type.Name());
    if (std::exchange(isTelling, true))
        return Log::Error("Analytics", "'{}' was logged by who describes another event", mark->Text());
    try {
        Decorate(type, event);
        WillTell.Raise();
        Tell(mark->Text(), ParametersOf(type, event));
    } catch (const std::exception& error) {
        Log::Error("Analytics", "'{}' was not reported: {}", mark->Text(), error.what());
    }
    isTelling = false;
}

const Json* Analytics::Last(std::string_view name) const {
    for (auto& event : recent | std::views::reverse)
        if (event.Name == name) return &event.Parameters;
    return nullptr;
}

}  // namespace analytics
