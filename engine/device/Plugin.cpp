#include "engine/device/Plugin.h"

#include "engine/base/Clock.h"
#include "engine/base/Event.h"
#include "engine/base/Log.h"
#include "engine/device/Simulators.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"

namespace engine {

namespace {

constexpr size_t longestRecord = 1000;

struct Due {
    double time;
    std::function<void()> action;
};

using Table = std::map<std::string, Plugin, std::less<>>;

Table& Plugins() {
    static Table plugins;
    if (plugins.empty()) {
        plugins[""];  // AddSimulators comes here again
        AddSimulators();
        AddServices();
        plugins.erase("");
    }
    return plugins;
}

std::deque<std::string> record;
std::vector<Due> waiting;
std::map<int64_t, std::function<void()>> kept;  // functions that are arguments of calls

void RunDue() {
    std::vector<Due> due;
    std::erase_if(waiting, [&](Due& one) {
        if (one.time > Clock::RealTime()) return false;
        due.push_back(std::move(one));
        return true;
    });
    std::ranges::stable_sort(due, {}, &Due::time);
    for (auto& one : due) {
        try {
            one.action();
        } catch (...) {  // what else the phone has to say is heard all the same
            LogCurrentException("What the phone has told");
        }
    }
}

std::string Shown(const Json& json) {
    std::string text = json.Write();
    constexpr size_t longest = 200;
    if (text.size() > longest) text.replace(longest, text.npos, "…");
    return text;
}

}  // namespace

Plugin* Plugin::Find(std::string_view className) {
    auto found = Plugins().find(className);
    return found == Plugins().end() ? nullptr : &found->second;
}

std::vector<std::string> Plugin::Names() {
    std::vector<std::string> names;
    for (auto& [name, plugin] : Plugins()) names.push_back(name);
    return names;
}

Json Plugin::Invoke(const std::string& method, const Arguments& arguments) {
    auto found = methods.find(method);
    if (found == methods.end()) throw std::invalid_argument(fmt::format("{} has no method {}", className, method));
    auto& [name, entry] = *found;

    std::string line = className.substr(className.rfind('.') + 1) + " " + name + "(";
    for (size_t i = 0; i < arguments.size(); ++i)
        line += (i ? ", " : "") + (entry.isSecret ? std::string("***") : Shown(arguments[i]));
    line += ")";
    const double outer = std::exchange(delay, entry.scripted.delay.value_or(-1));
    outcome.reset();
    if (entry.scripted.answer && entry.scripted.answer->IsText()) outcome = entry.scripted.answer->Text();
    Json result;
    if (!entry.scripted.error) result = entry.answer(arguments);
    delay = outer;
    outcome.reset();
    if (entry.scripted.answer) result = *entry.scripted.answer;

    if (entry.scripted.error)
        line += " throws " + *entry.scripted.error;
    else if (!result.IsNull())
        line += " = " + (entry.isSecret ? "***" : Shown(result));
    record.push_back(std::move(line));
    if (record.size() > longestRecord) record.pop_front();
    if (entry.scripted.error) throw std::runtime_error(*entry.scripted.error);
    return result;
}

void Plugin::Script(const std::string& method, Scripted scripted) {
    auto found = methods.find(method);
    if (found == methods.end()) throw std::invalid_argument(fmt::format("{} has no method {}", className, method));
    found->second.scripted = std::move(scripted);
}

void Plugin::ResetScripts() {
    for (auto& [name, plugin] : Plugins())
        for (auto& [method, entry] : plugin.methods) entry.scripted = {};
}

const std::deque<std::string>& Plugin::Record() { return record; }
void Plugin::ClearRecord() { record.clear(); }

void Plugin::ForgetCalls() {
    waiting.clear();
    kept.clear();
}

Plugin& Plugin::Add(std::string className) {
    Plugin& plugin = Plugins()[className];
    plugin.className = std::move(className);
    return plugin;
}

Plugin& Plugin::With(const std::string& method, Method answer) {
    methods[method].answer = std::move(answer);
    return *this;
}

Plugin& Plugin::WithSecret(const std::string& method, Method answer) {
    methods[method] = {std::move(answer), true, {}};
    return *this;
}

void Plugin::Later(double seconds, std::function<void()> action) {
    static const On frames{Application::FrameBegan, RunDue};
    waiting.push_back({Clock::RealTime() + (delay >= 0 ? delay : seconds), std::move(action)});
}

void Plugin::Send(double seconds, std::string object, std::string message, std::string text) {
    Later(seconds, [=] {
        Object* receiver = Scene::Find(object);
        if (!receiver || !receiver->Send(message, text))
            LogWarning("Nobody takes the message {} to {}", message, object);
    });
}

void Plugin::Tell(double seconds, std::string what, Json data) {
    Later(seconds, [this, what = std::move(what), data = std::move(data)] { Told.Raise(what, data); });
}

Json Plugin::Keep(std::function<void()> function) {
    static int64_t last = 0;
    kept[++last] = std::move(function);
    return last;
}

void Plugin::CallBack(double seconds, const Json& function) {
    Later(seconds, [id = function.Int()] {
        if (auto node = kept.extract(id)) node.mapped()();
    });
}

}  // namespace engine
