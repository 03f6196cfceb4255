/*
 * Plays the Android side of the game: plug-ins answer from the Phone record, and commands change
 * that record or act as the player would. AddSimulators registers the plug-ins and has to run
 * before anything calls CoverGame, which looks one of them up. Some answers are returned at once,
 * others reach the game later through Send, Later or CallBack. Whatever takes the player away from
 * the game drops the focus or hides it and then brings it back. A deep link is only stored at
 * first, and the game hears of it when the application reports its return.
 */
#include "engine/device/Simulators.h"

#include <SDL_messagebox.h>
#include <pthread.h>
#include <sys/prctl.h>

#include <csignal>
#include <ctime>

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Digest.h"
#include "engine/base/Log.h"
#include "engine/base/Threads.h"
#include "engine/device/Console.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "engine/scene/Application.h"
#include "engine/scene/Fields.h"
#include "engine/scene/Scene.h"
#include "engine/window/Window.h"

namespace engine {

namespace {

using Arguments = Plugin::Arguments;

constexpr const char* activityObject = "ActivityManager";
// Kept after the game has been told, so that getDeepLinkUrl can still read it; only consume
// empties it.
std::string waitingLink;
bool linkIsNew = false;  // the game has not been told yet

// A message for which the scene has no such object is dropped, not kept for later.
void Tell(const char* message, const std::string& text = {}) {
    if (Object* activity = Scene::Find(activityObject)) activity->Send(message, text);
}

bool HasPermission(const std::string& name) { return Contains(Phone::Get().permissions, name); }

// The player is asked only for what he has not granted yet. True: the game has it now.
bool AskForPermission(const std::string& name) {
    // A permission granted before stays granted even if grantsPermissions is now false, and asking
    // again adds no second entry to the list.
    Phone& phone = Phone::Get();
    if (!HasPermission(name) && phone.grantsPermissions) phone.permissions.push_back(name);
    return HasPermission(name);
}

void AddPhoneFacts(Plugin& plugin) {
    // The handler captures which member to read, not its value, so each call sees the phone as it
    // is at that moment, including changes made by PhoneCommand.
    auto fact = [&](const char* method, auto member) {
        plugin.With(method, [member](const Arguments&) -> Json { return Phone::Get().*member; });
    };
    fact("getModel", &Phone::model);
    fact("getDevice", &Phone::device);
    fact("getManufacturer", &Phone::manufacturer);
    // Three methods read the same Phone::id, so changing that one fact changes all three
    // identifiers together.
    fact("uniqueGlobalDeviceIdentifier", &Phone::id);
    fact("getAndroidId", &Phone::id);
    fact("getAppSetId", &Phone::id);
    fact("getPackageName", &Phone::packageName);
    fact("getPackageVersionName", &Phone::versionName);
    fact("getPackageVersionCode", &Phone::versionCode);
    fact("getCurrentLocale", &Phone::locale);
    fact("getStandardizedTimeZoneId", &Phone::timeZone);
    fact("getAdvertisingId", &Phone::advertisingId);
    fact("getIsAdvertisingInfoAvailable", &Phone::hasAdvertisingId);
    fact("getIsAdTrackingEnabled", &Phone::isAdTrackingAllowed);

    plugin.With("getTypeAllocationCode", [](auto&) { return Json(""); })
        .With("getAdvertisingIdType", [](auto&) { return Json("google"); })
        .With("getLocaleCountryCode", [](auto&) { return Json(Phone::Get().Country()); })
        .With("isPackageInstalled",
              [](const Arguments& a) { return Json(Contains(Phone::Get().installedPackages, a.at(0).Text())); })
        .With("externalStorageAvailable", [](auto&) { return Json(true); });
    // Internal and external storage share the same numbers, asked for anew at each call.
    for (const char* method :
         {"getAvailableStorage", "getAvailableInternalStorageSize", "getAvailableExternalStorageSize"})
        plugin.With(method, [](auto&) { return Json(Phone::GetStorage().available); });
    for (const char* method : {"getTotalInternalStorageSize", "getTotalExternalStorageSize"})
        plugin.With(method, [](auto&) { return Json(Phone::GetStorage().total); });
}

// "14" of "Android OS 14 / API-34 (Linux)".
std::string VersionOf(const std::string& operatingSystem) {
    // Without any digit, find_first_of gives npos, and min turns it into the length, so that
    // substr returns an empty text instead of throwing. In the example the digit is at 11 and the
    // next space at 13, so two characters are taken. With no space after the number, the count is
    // huge and substr stops at the end of the text.
    const size_t digit = std::min(operatingSystem.find_first_of("0123456789"), operatingSystem.size());
    return operatingSystem.substr(digit, operatingSystem.find(' ', digit) - digit);
}

void AddActivity() {
    Plugin& system = Plugin::Add("org.corvane.SystemInfo");
    AddPhoneFacts(system);
    system.With("update", [](auto&) { return Json(); }).With("getOperatingSystemVersion", [](auto&) {
        return Json(VersionOf(Phone::Get().operatingSystem));
    });

    Plugin& activity = Plugin::Add("org.corvane.activity.ActivityPlugin");
    AddPhoneFacts(activity);
    activity
        .With("launchOtherApp",
              [](const Arguments& a) {
                  // Only an installed app covers the game; otherwise the focus stays where it is
                  // and the caller still gets an empty answer.
                  if (!Contains(Phone::Get().installedPackages, a.at(0).Text()))
                      LogWarning("{} is not installed", a.at(0).Text());
                  else
                      CoverGame(1);
                  return Json();
              })
        .With("requestPermissions",
              [&activity](const Arguments& a) {
                  // The &= does not stop at the first refusal, so each permission in the list is
                  // asked for, which && would not do. The game gets one result for the whole list,
                  // and an empty list counts as granted.
                  bool allGranted = true;
                  for (auto& permission : a.at(0).Items()) allGranted &= AskForPermission(permission.Text());
                  activity.Send(0, activityObject, "onRequestPermissionsResult", allGranted ? "True" : "False");
                  return Json();
              })
        .With("checkSelfPermission", [](const Arguments& a) { return Json(HasPermission(a.at(0).Text())); })
        .With("shouldShowRequestPermissionRationale", [](auto&) { return Json(false); });

    // Static, so the subscription is made once and outlives this function. The exchange clears the
    // flag before the link is sent, so a link is announced once, and always ahead of onResume.
    static const On returned{Application::Returned, [] {
                                 if (std::exchange(linkIsNew, false)) Tell("onNewIntent", waitingLink);
                                 Tell("onResume");
                             }};
    static const On focus{Application::FocusChanged,
                          [](bool focused) { Tell("onWindowFocusChanged", focused ? "1" : "0"); }};
    static const On memory{Application::LowMemory, [] { Tell("onTrimMemory", "15"); }};  // running critically low

    Plugin::Add("org.corvane.deeplinking.DeepLinkingPlugin")
        .With("hasDeepLink", [](auto&) { return Json(!waitingLink.empty()); })
        .With("getDeepLinkUrl", [](auto&) { return Json(waitingLink); })
        .With("consume", [](auto&) {
            // Clearing the flag as well keeps a link that was consumed early from being announced,
            // now empty, at the next return.
            waitingLink.clear();
            linkIsNew = false;
            return Json();
        });
}

void AddAlerts() {
    Plugin& alerts = Plugin::Add("org.corvane.platformalertview.AlertView");
    // title, text, one or two buttons, object, method
    alerts.With("showAlert", [&alerts](const Arguments& a) {
        // The second button is optional, which shifts what follows it. Object and method are
        // therefore counted from the end: at 3 and 4 of five texts, at 4 and 5 of six.
        if (a.size() < 5 || a.size() > 6) throw std::invalid_argument("showAlert takes five or six texts");
        const std::string object = a[a.size() - 2].Text(), method = a.back().Text();
        // In virtual time no window opens, and the alert is answered as if the first button had
        // been pressed.
        if (Clock::IsVirtual()) {
            alerts.Send(0, object, method, "accepted");
            return Json();
        }
        std::vector<std::string> buttons{a[2].Text()};
        if (a.size() == 6) buttons.push_back(a[3].Text());
        // Object and method are copied because the answer comes after this handler has returned.
        // Button 0 gives "accepted", button 1 "cancelled", and -1, when no button was chosen,
        // "neutral".
        AskInWindow(a[0].Text(), a[1].Text(), buttons, [&alerts, object, method](int pressed) {
            alerts.Send(0, object, method, pressed < 0 ? "neutral" : pressed == 0 ? "accepted" : "cancelled");
        });
        return Json();
    });
}

std::string openedMessage;  // the latest
constexpr auto mayNotify = "android.permission.POST_NOTIFICATIONS";

void AddNotifications() {
    Plugin& notifications = Plugin::Add("org.corvane.notifications.CorvaneNotificationsPlugin");
    notifications.With("initialize", [](auto&) { return Json(); })
        .With("requestAuthorization",
              [&notifications](auto&) {
                  // Set even when the player refuses, because getNotificationSettings needs it to
                  // tell a refusal from a question never asked.
                  Phone::Get().wasAskedForMessages = true;
                  const bool isAllowed = AskForPermission(mayNotify);
                  Json answer = Json::Object{{"granted", isAllowed}};
                  // The token is derived from the phone's id, so it stays the same for as long as
                  // the id does. A refusal leaves the key out altogether.
                  if (isAllowed) answer["deviceToken"] = "device-" + Phone::Get().id;
                  notifications.Send(0.1, "NotificationsListener", "AuthorizationResult", answer.Write());
                  return Json();
              })
        .With("getNotificationSettings",
              [](auto&) {
                  // 1 with the permission, however it was obtained; 2 when asked without success;
                  // 0 when not asked yet.
                  const int state = HasPermission(mayNotify) ? 1 : Phone::Get().wasAskedForMessages ? 2 : 0;
                  // The object is written to text and wrapped again, so the game receives a string
                  // that it has to parse, not an object.
                  return Json(Json(Json::Object{{"authorizationState", state}}).Write());
              })
        .With("getLastNotificationOpened", [](auto&) { return Json(openedMessage); })
        .With("openNotificationSettings",
              [](auto&) {
                  CoverGame(1);
                  return Json();
              })
        .With("clearAllNotifications", [](auto&) { return Json(); });
}

// Authorization, token exchange and refresh of one test user. Each step ends after a moment, exactly once.
void AddSignIn() {
    // Shared by all handlers below. It starts as null, PerformAuthentication puts in the
    // authorization response, and an exchange or refresh adds the token response beside it.
    static Json state;
    static bool isInitialized = false;
    Plugin& signIn = Plugin::Add("org.corvane.oauth.OAuth");
    auto userId = [] { return Phone::Get().account; };
    signIn
        .With("InitializeSDK",
              [&signIn](const Arguments& a) {
                  // Requested before the callback with the same delay, so that IsInitialized is
                  // meant to be true by the time the game is called back.
                  signIn.Later(0.1, [] { isInitialized = true; });
                  signIn.CallBack(0.1, a.at(4));
                  return Json();
              })
        .With("IsInitialized", [](auto&) { return Json(isInitialized); })
        .With("PerformAuthentication",
              [&signIn](const Arguments& a) {
                  CoverGame(0.5, [&signIn, done = a.at(0)] {
                      // Replaces the whole state, so tokens of an earlier sign-in are gone until
                      // the next exchange. This runs while the game is still covered, before the
                      // focus returns.
                      state = Json::Object{{"lastAuthorizationResponse", Json::Object{{"code", NewUuid()}}}};
                      signIn.CallBack(0, done);
                  });
                  return Json();
              })
        .WithSecret("GetAuthorizationObject", [](auto&) { return state.IsNull() ? Json() : Json(state.Write()); })
        .WithSecret("SetAuthorizationObject",
                    [](const Arguments& a) {
                        // Text restores a saved state; anything else, such as null, wipes it and
                        // so signs the user out.
                        state = a.at(0).IsText() ? Json::Parse(a[0].Text()) : Json();
                        return Json();
                    })
        .WithSecret("GetUserInformation", [userId](auto&) {
            // There is no user before the first token response, even if authorization has already
            // succeeded.
            if (!state.Has("mLastTokenResponse")) return Json();
            return Json(Json(Json::Object{{"subject", userId()},
                                          {"email", userId() + "@example.com"},
                                          {"id_token", state["mLastTokenResponse"]["id_token"].Text()},
                                          {"name", "Test User"},
                                          {"given_name", "Test"},
                                          {"family_name", "User"}})
                            .Write());
        });
    // Exchange and refresh do the same work: both issue new tokens that expire 3,600,000
    // milliseconds, or one hour, from now. Without an authorization response the state stays as it
    // is, but the callback is still sent.
    for (const char* method : {"PerformTokenExchange", "PerformTokenRefresh"})
        signIn.With(method, [&signIn, userId](const Arguments& a) {
            signIn.Later(0.2, [userId] {
                if (state.Has("lastAuthorizationResponse"))
                    state["mLastTokenResponse"] = Json::Object{{"token_type", "Bearer"},
                                                               {"access_token", NewUuid()},
                                                               {"id_token", Phone::Get().TokenOf(userId())},
                                                               {"refresh_token", NewUuid()},
                                                               {"expires_at", Clock::UtcMilliseconds() + 3600'000}};
            });
            signIn.CallBack(0.2, a.at(0));
            return Json();
        });
}

void AddReporting() {
    Plugin::Add("org.corvane.crashreporting.CrashReportingPlugin")
        .With("forceCrashNullPointer",
              [](auto&) {
                  // A real signal, so an installed handler sees it; the return below is reached
                  // only if the process survives the signal.
                  std::raise(SIGSEGV);
                  return Json();
              })
        .With("forceCrashThrowException", [](auto&) -> Json { throw std::runtime_error("A crash was asked for"); })
        .With("forceCrashRaiseException", [](auto&) -> Json { throw std::logic_error("A crash was asked for"); })
        .With("forceCrashNative", [](auto&) -> Json { std::abort(); });
    Plugin::Add("org.corvane.analyticssdk.AnalyticsSdkPlugin")
        .With("logEvent", [](auto&) { return Json(); })
        .With("setConsent", [](auto&) { return Json(); });
    Plugin::Add("org.corvane.share.ShareBridge").With("shareTextFiltered", [](const Arguments& a) {
        // In virtual time the desktop's clipboard is left alone, but the game is covered for a
        // second either way.
        if (!Clock::IsVirtual()) Window::CopyText(a.at(2).Text());
        CoverGame(1);
        return Json();
    });
}

// Lets commands use short names: "OAuth" finds "org.corvane.oauth.OAuth", while "Auth" does not,
// because a dot must stand before it. An exact name wins, and among several matches the first one
// listed.
Plugin& Named(const std::string& className) {
    if (Plugin* exact = Plugin::Find(className)) return *exact;
    for (auto& name : Plugin::Names())
        if (name.ends_with("." + className)) return *Plugin::Find(name);
    throw std::invalid_argument("There is no plug-in " + className);
}

// A question is a process of its own. It ends with the thread that asks, and so with the game, or else it would stay on the
// desktop, and nobody could start the game again.
void EndQuestionsWithThisThread() {
    // The fork handler runs in the child on a copy of the forking thread, so it sees that thread's
    // own flag. Processes started by other threads are left alone.
    static thread_local bool asks;
    // Fork handlers cannot be removed, so the static registers this one only once, however many
    // questions are asked.
    static const int prepared = pthread_atfork(nullptr, nullptr, [] {
        if (asks) prctl(PR_SET_PDEATHSIG, SIGKILL);
    });
    asks = prepared == 0;
}

}  // namespace

void AddSimulators() {
    AddActivity();
    AddAlerts();
    AddNotifications();
    AddSignIn();
    AddReporting();
}

// Returns at once; the loss of focus and its return are both scheduled. An empty function is
// allowed for closed, and most callers here pass none.
void CoverGame(double seconds, std::function<void()> closed) {
    Plugin& activity = *Plugin::Find("org.corvane.activity.ActivityPlugin");
    activity.Later(0, [] { Application::SetFocus(false); });
    activity.Later(seconds, [closed = std::move(closed)] {
        // Runs before the focus returns, so the game finds the outcome ready when it resumes.
        if (closed) closed();
        Application::SetFocus(true);
    });
}

// The thread outlives this call, so it works on its own copies of the texts. The pointers handed
// to SDL point into those copies and stay valid until the box closes.
void AskInWindow(const std::string& title, const std::string& text, std::vector<std::string> buttons,
                 std::function<void(int)> answered) {
    // Nobody waits for this thread: the game may be closed while the question is open.
    std::thread([=, answered = std::move(answered)] {
        EndQuestionsWithThisThread();
        std::vector<SDL_MessageBoxButtonData> shown;
        // The button's id is its index, so the number given to answered is a position in buttons.
        for (int i = 0; i < static_cast<int>(buttons.size()); ++i) shown.push_back({0, i, buttons[i].c_str()});
        const SDL_MessageBoxData box{.flags = SDL_MESSAGEBOX_INFORMATION,
                                     .title = title.c_str(),
                                     .message = text.c_str(),
                                     .numbuttons = static_cast<int>(shown.size()),
                                     .buttons = shown.data()};
        // Stays -1 if the box cannot be shown, and SDL also reports -1 when it is closed without a
        // button, so answered is called in either case.
        int pressed = -1;
        if (SDL_ShowMessageBox(&box, &pressed) != 0) LogWarning("No alert can be shown: {}: {}", title, text);
        // Hands the answer to the main thread, so that answered does not run on this one.
        MainThread::Post([=] { answered(pressed); });
    }).detach();
}

void OpenAddress(const std::string& url) {
    const bool isPage = url.starts_with("https://") || url.starts_with("http://");
    LogInfo("Opens {}", url);
    if (isPage && !Clock::IsVirtual())
        Window::OpenAddress(url);  // its window takes the focus, and gives it back
    else
        CoverGame(1);
}

void OpenLink(const std::string& url) {
    Plugin::Names();  // whoever tells the game must be there
    // A newer link replaces one not yet consumed. Nothing is sent here: the caller has to make the
    // game return afterwards, as ComeFrom does.
    waitingLink = url;
    linkIsNew = true;
}

// The player does something elsewhere on his phone that leads to the game.
static void ComeFrom(const std::function<void()>& elsewhere) {
    // Read before the focus is touched, since it decides how the game comes back: a hidden game is
    // shown again, a visible one only regains the focus. What happens elsewhere is done in
    // between, so it is in place when the game returns.
    const bool wasHidden = Application::IsPaused();
    Application::SetFocus(false);
    elsewhere();
    Window::BringToFront();
    wasHidden ? Application::SetHidden(false) : Application::SetFocus(true);
}

void OpenLinkCommand(const std::string& url) {
    ComeFrom([&] { OpenLink(url); });
}

void OpenMessage(const std::string& url, const std::string& title) {
    ComeFrom([&] {
        // The address travels inside the message only; waitingLink is untouched, and the game
        // finds it through getLastNotificationOpened.
        const Json data = Json::Object{{"source", "remote"}, {"deepLinkUrl", url}};
        openedMessage = Json(Json::Object{{"notificationId", NewUuid()}, {"title", title}, {"data", data}}).Write();
    });
}

// Who lands in another time zone finds the phone's clock changed.
static void SetClockTo(const std::string& timeZone) {
    // Changes the zone for the whole process. The tzset call is needed because localtime_r is not
    // required to read TZ again by itself.
    setenv("TZ", timeZone.c_str(), 1);
    tzset();
    const std::time_t now = Clock::UtcMilliseconds() / 1000;
    std::tm local{};
    localtime_r(&now, &local);
    // The offset is in seconds east of UTC and holds for this moment, summer time included: two
    // hours ahead gives 7200.
    Clock::SetUtcOffsetSeconds(static_cast<int>(local.tm_gmtoff));
}

std::string PhoneCommand(const std::string& fact, const std::string& value) {
    Phone& phone = Phone::Get();
    // An empty value only reads, and an empty fact lists all of them.
    if (!value.empty()) {
        Json json;
        try {
            // So true becomes a boolean and 34 a number, while de_DE is not valid JSON and is
            // taken as text. A text that looks like a number needs its quotes.
            json = Json::Parse(value);
        } catch (const JsonError&) {
            json = value;  // a text without quotes
        }
        FieldReader("phone").ReadFields(TypeOf<Phone>, &phone, Json::Object{{fact, json}});
        // Must follow ReadFields, as it passes on the zone just stored in the phone.
        if (fact == "timeZone") SetClockTo(phone.timeZone);
    }
    std::string text;
    for (auto* member : TypeOf<Phone>.Members())
        if (fact.empty() || member->name == fact)
            text += fmt::format("{} {}\n", member->name, ValueText(*member->type, member->Address(&phone)));
    return text.empty() ? "There is no fact " + fact : text;
}

// Time advances while the game is hidden, so on its return it finds the seconds already gone.
// Unlike TakeCall, this is over when the function returns.
void LockPhone(float seconds) {
    Application::SetHidden(true);
    Clock::Advance(seconds);
    Application::SetHidden(false);
}
void TakeCall(float seconds) { CoverGame(seconds); }
void RunLowOnMemory() { Application::LowMemory.Raise(); }

// An empty word matches every recorded line.
std::string PluginCalls(const std::string& word) {
    std::string text;
    for (auto& line : Plugin::Record())
        if (line.contains(word)) text += line + "\n";
    return text;
}

// Unlike in PhoneCommand, the answer must be valid JSON, so a text needs its quotes.
void PluginAnswer(const std::string& className, const std::string& method, const std::string& json) {
    Named(className).Script(method, {.answer = Json::Parse(json)});
}
void PluginFail(const std::string& className, const std::string& method, const std::string& error) {
    Named(className).Script(method, {.error = error});
}
void PluginDelay(const std::string& className, const std::string& method, float seconds) {
    Named(className).Script(method, {.delay = seconds});
}
void PluginReset() { Plugin::ResetScripts(); }

}  // namespace engine
