#include "game/features/teams/inbox/InboxTab.h"

#include "engine/base/Clock.h"
#include "game/economy/VisualInventory.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace features::teams {

static std::string WordsOf(const Letter& letter) {
    if (letter.WasAccepted)
        return L::Get(*letter.WasAccepted ? "You accepted the request" : "You rejected the request");
    if (letter.Kind == LetterKind::Request) return L::Get("would like to join");
    if (letter.Kind == LetterKind::Invitation)
        return L::Format("{0} invites you", accounts::NameToShow(letter.From.Name));
    const int others = letter.Lives - 1;
    if (others == 0) return L::Get("has sent you a life");
    return L::Format(others == 1 ? "and {0} other have sent you lives" : "and {0} others have sent you lives", others);
}

void LetterEntry::Show(const TeamAssets& assets, const Letter& letter, bool hasRoom) const {
    if (face) face->Show(letter.From.Avatar);
    if (emblem) ShowEmblem(assets, *emblem, letter.Team.Banner);
    accounts::ShowName(*nameLabel, emblem ? letter.Team.Name : letter.From.Name);
    wordsLabel->SetText(WordsOf(letter));
    if (lives) lives->SetText(std::to_string(letter.Lives));
    if (claim) {
        claim->SetDisabled(!hasRoom);
        claim->SetTitle(L::Get(hasRoom ? "Take" : "Full"));
    }
    if (answers) answers->SetActive(!letter.WasAccepted);
}

InboxTab::InboxTab(TeamWindow& window, Mail& mail, economy::VisualInventory& shown)
    : TabContent(window.needs.assets.GetTemplate("TeamInboxAssets/InboxTabContent")->Create()),
      window(window),
      mail(mail),
      shown(shown),
      content(*object->Get<InboxTabContent>()),
      changed(mail.Changed, [this] { Refresh(); }),
      hasRoom(mail.needs.lives.LivesChanged, [this](auto&) { Refresh(); }),
      pressed(content.list->EntryPressed,
              [this](const std::string& id, Object&) {
                  for (auto& letter : this->mail.Letters())
                      if (letter.Id == id && letter.Kind == LetterKind::Invitation)
                          this->window.Do(this->window.ShowTeam(letter.Team.Id));
              }),
      arrived(mail.LifeArrived, [this](const RewardGiver::Granted& life) {
          lives.push_back(life);
          if (flying.IsTerminated()) flying.Start(FlyLives());
      }) {
    Refresh();
}

void InboxTab::Shown() {
    mail.BeginReading();
    order.clear();
    fetching.Start(Fetch());
    if (!order.empty()) content.list->JumpTo(order.front());
}

Routine<> InboxTab::Fetch() {
    isAsking = true;
    mail.news = 0;  // he looks; only lives stay new until he has taken them
    mail.Changed.Raise();
    co_await mail.Fetch();
    isAsking = false;
    Refresh();
}

static std::string InfoFor(const MyTeam& mine) {
    if (!mine.IsOwner())
        return L::Get(
            "Here you will be able to see and claim extra Lives shared by your Family members. Invitations to join "
            "teams will also show up here.");
    return L::Format(
        "Here you will be able to see and claim extra Lives shared by your Family "
        "members. Other players' request to join {0} and invitations to join teams "
        "will also show up here.",
        accounts::NameToShow(mine.Get().Name));
}

// His finger may be on its way to one of them: each keeps its place, and what is new comes below.
std::vector<Letter> InboxTab::InOrder(std::vector<Letter> letters) const {
    std::ranges::stable_sort(letters, {},
                             [this](auto& letter) { return std::ranges::find(order, letter.Id) - order.begin(); });
    return letters;
}

void InboxTab::Refresh() {
    if (isTaking) return;
    std::vector<views::ListRow> rows;
    for (auto& letter : InOrder(mail.Letters())) {
        const char* look = letter.Kind == LetterKind::Lives        ? "TeamInboxAssets/LivesInboxEntry"
                           : letter.Kind == LetterKind::Invitation ? "TeamInboxAssets/InviteInboxEntry"
                                                                   : "TeamInboxAssets/JoinRequestInboxEntry";
        rows.push_back({letter.Id, window.needs.assets.GetTemplate(look), [this, letter](Object& row, int) {
                            auto& entry = *row.Get<LetterEntry>();
                            entry.Show(this->window.needs.assets, letter, mail.RoomForLives() > 0);
                            entry.presses.clear();
                            for (const bool accepts : {true, false})
                                entry.presses.emplace_back(
                                    accepts ? entry.AcceptPressed : entry.RejectPressed,
                                    [this, letter, accepts, shown = Handle(entry)] { Press(letter, accepts, shown); });
                        }});
    }
    NoteOrder(rows);
    content.info->SetText(InfoFor(mail.needs.mine));
    content.empty->SetActive(rows.empty() && !isAsking);
    if (rows.empty() && isAsking)
        content.list->ShowLoadingGraphics();
    else
        content.list->HideLoadingGraphics();
    content.list->Refresh(std::move(rows));
}

void InboxTab::NoteOrder(const std::vector<views::ListRow>& rows) {
    std::vector<std::string> now;
    for (auto& row : rows) now.push_back(row.Id);
    if (!std::ranges::equal(order, now | std::views::take(order.size()))) movedAt = engine::Clock::Time();
    order = std::move(now);
}

// What he has no room for comes back as an entry of its own.
Routine<> InboxTab::TakeLives(Handle<LetterEntry> entry) {
    taken = entry->GetTransform().Position();
    isTaking = true;
    mail.TakeLives();
    co_await FiberAnimation::ScaleTransform(&entry->GetObject(), Vec3(1), Vec3(0), entry->animationCurve, 0);
    if (entry) entry->GetTransform().SetLocalScale(1);
    isTaking = false;
    Refresh();
}

// The service confirms one after the other; they fly together, and their counter waits for them.
Routine<> InboxTab::FlyLives() {
    constexpr double patience = 1;
    const auto isComing = [&] { return mail.needs.received.CountTaken("life") > 0; };
    while (!lives.empty()) {
        const double start = engine::Clock::Time();
        while (isTaking || (isComing() && engine::Clock::Time() - start < patience)) co_await Frame{};
        const auto together = std::exchange(lives, {});
        co_await shown.Animate({{economy::InventoryItem::Life, static_cast<int>(together.size())}},
                               [place = taken](auto&) { return place; });
    }
}

void InboxTab::Press(const Letter& letter, bool accepts, Handle<LetterEntry> entry) {
    if (letter.Kind == LetterKind::Lives) {
        if (accepts && taking.IsTerminated() && mail.RoomForLives() > 0) taking.Start(TakeLives(entry));
        return;
    }
    constexpr double untilSeen = 0.8;
    if (engine::Clock::Time() - movedAt < untilSeen) return;  // he has aimed at the one that was there before
    window.Do([](this auto, Mail& mail, Letter letter, bool accepts) -> Routine<> {
        co_await mail.Answer(std::move(letter), accepts);
        mail.Refresh();  // also if it failed: it may be there no more. He may answer the next one meanwhile
    }(mail, letter, accepts));
}

// ---- What it is part of ----

void InboxSystem::AddTab() {
    needs.window.news.push_back([this] { return needs.window.needs.access.IsUnlocked() && needs.mail.HasNews(); });
    needs.tabs.Register(
        {.Identifier = "INBOX",
         .Button = [this]() -> Object& {
             button = needs.assets.Create<InboxTabButton>("TeamInboxAssets/InboxTabButton");
             ShowNews();
             return button->GetObject();
         },
         .Content = [this] { return std::make_unique<InboxTab>(needs.window, needs.mail, needs.shown); }});
}

void InboxSystem::ShowNews() {
    if (button) button->news->SetActive(needs.mail.HasNews());
}

Routine<> InboxSystem::Poll() {
    constexpr float whileOpen = 60, whileClosed = 300;
    co_await Frame{};  // the tabs of a window that closes have gone then
    while (true) {
        while (needs.mail.line.IsStillBroken()) co_await Frame{};
        co_await (needs.mail.isRead ? needs.mail.Fetch() : needs.mail.AskForNews());
        bool wasRead = false;  // whoever turns away from it hears at once what comes in from then on
        co_await FiberHelper::RunWhile(FiberHelper::Wait(needs.window.IsOpen() ? whileOpen : whileClosed), [&] {
            wasRead |= needs.mail.isRead;
            return !wasRead || needs.mail.isRead;
        });
    }
}

}  // namespace features::teams
