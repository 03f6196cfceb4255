#pragma once

// What a phone adds to a game: facts, alerts, links, sign-in. The game finds a plug-in by its class name and calls its
// methods by name, as it would on the phone; here a simulator answers.
//
//     if (Plugin* links = Plugin::Find("org.corvane.deeplinking.DeepLinkingPlugin"))
//         if (links->Call<bool>("hasDeepLink")) Open(links->Call<std::string>("getDeepLinkUrl"));
//
// A trial scripts what a method answers, when, or that it fails, and reads afterwards what the game has called:
//
//     links->Script("hasDeepLink", {.answer = true});
//     for (auto& line : Plugin::Record()) …                      // "links hasDeepLink() = true"
//
// The console does the same with `plugin.answer`, `plugin.fail`, `plugin.delay` and `plugin.calls`. Which classes there
// are stands in Simulators.cpp; Services.cpp has the outside services: the store's billing, advertisements and such. They
// report what happens by Told:
//
//     On told{billing.Told, [](const std::string& what, const Json& data) { if (what == "purchasePending") … }};

#include "engine/base/Event.h"
#include "engine/base/Json.h"

namespace engine {

class Plugin {
public:
    using Arguments = Json::Array;
    using Method = std::function<Json(const Arguments&)>;

    static Plugin* Find(std::string_view className);  // none if there is no such class
    static std::vector<std::string> Names();

    template <class R = void, class... A> R Call(const std::string& method, const A&... arguments) {
        const Json result = Invoke(method, Arguments{ToArgument(arguments)...});
        if constexpr (std::is_same_v<R, bool>)
            return result.Bool();
        else if constexpr (std::is_integral_v<R>)
            return static_cast<R>(result.Int());
        else if constexpr (std::is_floating_point_v<R>)
            return static_cast<R>(result.Number());
        else if constexpr (std::is_same_v<R, std::string>)
            return result.Text();
        else if constexpr (!std::is_void_v<R>)
            return result;
    }
    Json Invoke(const std::string& method, const Arguments& arguments);  // an unknown method throws

    Event<const std::string&, const Json&> Told;  // on the main thread, in a later frame than the call that caused it

    struct Scripted {
        std::optional<Json> answer;        // in place of the simulator's
        std::optional<std::string> error;  // the call throws it
        std::optional<double> delay;       // seconds until the messages come that the call causes
    };
    void Script(const std::string& method, Scripted scripted);
    static void ResetScripts();

    // The latest calls, oldest first, without the texts that must stay secret.
    static const std::deque<std::string>& Record();
    static void ClearRecord();
    // What they still had to tell is gone, as on another phone.
    static void ForgetCalls();

    // For simulators.
    static Plugin& Add(std::string className);
    Plugin& With(const std::string& method, Method answer);
    Plugin& WithSecret(const std::string& method, Method answer);  // neither arguments nor result are recorded
    // In a later frame, after this time or what the script says: runs an action, sends a message to the scene object of
    // that name, or calls the function that the game gave as an argument.
    void Later(double seconds, std::function<void()> action);
    void Send(double seconds, std::string object, std::string message, std::string text);
    void CallBack(double seconds, const Json& function);
    void Tell(double seconds, std::string what, Json data = {});
    // What the script wants to come of the call that runs; else the usual.
    std::string Outcome(std::string usual) const { return outcome.value_or(std::move(usual)); }

private:
    template <class T> static Json ToArgument(const T& value) {
        if constexpr (std::is_invocable_v<const T&>)
            return Keep(value);
        else
            return Json(value);
    }
    static Json Keep(std::function<void()> function);

    struct Entry {
        Method answer;
        bool isSecret = false;
        Scripted scripted;
    };
    std::string className;
    std::map<std::string, Entry> methods;
    double delay = -1;                   // of the call that runs
    std::optional<std::string> outcome;  // the same
};

}  // namespace engine
