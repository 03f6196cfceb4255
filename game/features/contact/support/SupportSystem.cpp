#include "game/features/contact/support/SupportSystem.h"

#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "game/features/contact/support/Pictures.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"

namespace features::support {

static const Category category = "UserSupport";

// ---- May the phone ring? ----

void NotificationAuthorizationRequest::CountVisit() {
    auto counter = stored.Load();
    counter.Count = counter.Count == std::numeric_limits<int>::max() ? 0 : counter.Count + 1;
    const bool isAsked = push.HasAuthorizationBeenRequested();
    if (!isAsked && std::exchange(isFirstQueryAfterBoot, false) &&
        config->AskForNotificationAuthorizationRequestAfterBoot)
        counter.Count = 0;
    stored.Save(counter);
    const int step = config->NotificationAuthorizationRequestRepeatStep;
    isDue |= step == 0 ? counter.Count == 0 : counter.Count % step == 0;
}

Routine<> NotificationAuthorizationRequest::Run(views::IViewPresentation& views) {
    if (push.HasAuthorizationBeenRequested() || !std::exchange(isDue, false)) co_return;
    auto& view = Create<NotificationAuthorizationView>("UserSupport/NotificationAuthorizationView");
    if (co_await views::Ask<bool>(views, view, {{view.RequestAuthorization, true}, {view.ViewClosed, false}}))
        push.RequestAuthorization();
}

// ---- Hearing of answers ----

static bool IsOffline() { return engine::Phone::Get().Reachability() == 0; }

void UserSupportSystem::Ask() {
    needs.support.Send();
    asksAgain = true;
    if (asking.IsTerminated()) asking.Start(AskForNews());
}

// Who comes without a network hears of his letters as soon as there is one.
Routine<> UserSupportSystem::AskForNews() {
    while (std::exchange(asksAgain, false)) {
        if (co_await needs.support.AskForNews() || !IsOffline()) continue;
        while (IsOffline()) co_await Frame{};
        asksAgain = true;
    }
}

void UserSupportSystem::Hear(const notifications::PushNotification& push) {
    std::string data;
    for (auto& [key, value] : push.Data.Entries())
        data += fmt::format("{}:{},", key, value.IsNull() ? "" : value.Text(value.Write()));
    Log::Info(category, "PushNoficationsHandler > OnNotificationReceived");
    Log::Info(category, "payload.body: {}\npayload.additionalData {}\npayload.title {}\npayload.launchURL{}", push.Body,
              data, push.Title, push.DeeplinkUrl());
    const Json& event = push.Data["event"];
    Json unread = push.Data["unreadMessages"];  // also as text
    if (unread.IsText()) unread = JsonSerializer::ParseText(unread.Text()).value_or(unread);
    const bool isReadable = push.Data.Has("event") && (event.IsText() || event.IsNull()) &&
                            push.Data.Has("unreadMessages") && (unread.IsNumber() || unread.IsNull());
    const std::string name = isReadable ? event.Text() : "";
    if (name.contains("newSupportMessage")) Ask();
    Log::Info(category, "parsedPayload event: {}", name);
    Log::Info(category, "parsedPayload unread: {}", isReadable ? unread.Int() : 0);
}

// His phone tells him later, if he hasn't read it by then.
void UserSupportSystem::Remind() {
    inSettings.Badge().Remind();
    needs.news.Changed.Raise();
    static constexpr const char* id = "UserSupportAnswer";
    constexpr double later = 3600;
    if (needs.support.CountNew() == 0) return needs.messages.CancelNotification(id);
    if (needs.messages.Contains(id)) return;
    needs.messages.ScheduleNotification({.Id = id,
                                         .UtcWhen = engine::DateTime::UtcNow().AddSeconds(later),
                                         .Title = L::Get("You have mail!"),
                                         .Body = L::Get("Pemmet has answered you."),
                                         .IsImportant = true});
}

// Whoever only closes it meets the next pop-up: else a letter that he never reads would keep all others away.
Routine<> UserSupportSystem::TellOfNews(views::IViewPresentation& views, bool& breakFlow) {
    if (std::ranges::none_of(needs.support.messages, &Message::IsNew)) co_return;
    auto& view = Create<AvailableMessagesPopupView>("UserSupport/AvailableMessagesView");
    breakFlow = co_await views::Ask<bool>(views, view, {{view.ConversationSelected, true}, {view.ViewClosed, false}});
    if (breakFlow) co_await ShowConversation(views);
}

// Once he has seen what was there, with its gifts, and then has done nothing for a moment: else the question would come
// between his press on a button and what that does.
Routine<> UserSupportSystem::AskToRing(views::IViewPresentation& views, std::function<bool()> isBusy) {
    constexpr double moment = 1.5;
    for (double since = Clock::Time(); Clock::Time() < since + moment; co_await Frame{})
        if (!needs.support.claiming.IsTerminated() || isBusy()) since = Clock::Time();
    co_await ringing.Run(views);
}

Routine<> UserSupportSystem::ShowConversation(views::IViewPresentation& views) {
    co_await Photograph();
    Conversation conversation({needs.support, needs.garden, needs.inventory, needs.caching, views});
    ringing.CountVisit();
    Fiber afterwards(AskToRing(views, [&] { return conversation.IsBusy(); }));
    co_await conversation.Run();
}

}  // namespace features::support
