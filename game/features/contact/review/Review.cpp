/*
 * Asks the player for a rating at certain levels and goes on by the answer: five stars lead to the
 * store and a single reward, fewer to an offer to write a letter. What must outlast the session,
 * such as the last level asked at, the reward and a waiting letter, lives in one stored record.
 * Each step loads it afresh, changes its part and saves it, so a copy held across a wait must not
 * be written back.
 */
#include "game/features/contact/review/Review.h"

#include "engine/base/Digest.h"
#include "engine/scene/Template.h"
#include "game/economy/VisualInventory.h"
#include "game/features/contact/support/Support.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Texts.h"
#include "game/rewards/RewardShow.h"
#include "game/views/Buttons.h"

namespace features::review {

std::string FeedbackView::Message() const { return std::string(Trim(form->fields.at(0)->Typed())); }

void FeedbackView::Update() {
    const bool isEmpty = Message().empty();
    // Compared first, as this runs on every update and the button needs a call only when its state
    // changes.
    if (send->IsButtonDisabled() != isEmpty) send->SetDisabled(isEmpty);
}

void Review::SetShouldAskAgain(bool should) const {
    auto data = stored.Load();
    data.ShouldAskAgain = should;
    stored.Save(data);
}

Routine<> Review::Run(views::IViewPresentation* views) {
    auto data = stored.Load();
    const int level = needs.levels.GetFarthestUnlockedHumanNumber(), interval = config->LevelInterval;
    // With an interval of 5, level 10 asks if the last time was at 5; level 12 does not, nor does
    // level 10 again. The test for an interval below 1 must stay before the remainder, which would
    // otherwise divide by zero.
    if (!data.ShouldAskAgain || !config->Enabled || level <= data.LastLevelShown || interval < 1 || level % interval)
        co_return;
    data.LastLevelShown = level;
    // Saved before the view opens, so closing the game at the question uses up this level.
    stored.Save(data);

    enum class Rating { None, FiveStars, FourOrLess, Exit };
    Handle<ReviewView> view = &Create<ReviewView>("AskForReview/ReviewView");
    bool dontAskAgain = false;
    // The box is read at the press, so the view isn't needed for it after Ask has returned. Five
    // stars need no reading: they end the asking anyway.
    const auto tick = [&] { dontAskAgain = view->checkBoxOn->IsActive(); };
    On less{view->FourOrLess, tick}, no{view->Dismissed, tick};
    const auto rating = co_await views::Ask<Rating>(*views, *view,
                                                    {{view->FiveStars, Rating::FiveStars},
                                                     {view->FourOrLess, Rating::FourOrLess},
                                                     {view->Dismissed, Rating::Exit}});
    if (rating == Rating::None) co_return;
    SetShouldAskAgain(rating != Rating::FiveStars && !dontAskAgain);
    if (rating == Rating::FiveStars) {
        needs.store.OpenStoreForUserReview();
        co_await Thank();
    }
    if (rating == Rating::FourOrLess) co_await AskForFeedback(views, dontAskAgain);
}

// Sends the stored letter, if there is one. After a failure that is no refusal it stays stored,
// and a later call sends it again under the same id.
Routine<> Review::SendLetter() const {
    const PersistentData waiting = stored.Load();
    if (waiting.Letter.empty()) co_return;
    const persistence::PlayersRecord<support::UserDetails> user{needs.settings, needs.storage, "UserSupport", "_User"};
    // If only the answer gets lost, it comes again, and the service knows it by its id.
    const auto reply = co_await needs.backend.Call(backend::UserSupportConversationsSubmit,
                                                   {{.Id = waiting.LetterId,
                                                     .Body = waiting.Letter,
                                                     .SenderName = support::NameOf(needs.account, user),
                                                     .Context = "Review"}});
    // The service has judged the content itself, so the same letter would only be refused again;
    // it is dropped like a delivered one.
    const bool isRefused = reply.code == backend::ReturnCode::ValidationError ||
                           reply.code == backend::ReturnCode::InvalidOrMissingDataInBody;
    if (!reply.WasSuccessful() && !isRefused) co_return;
    auto data = stored.Load();
    // Another letter may have been written during the call; it has its own id and must stay.
    if (data.LetterId == waiting.LetterId) data.Letter.clear();
    stored.Save(data);
}

Routine<> Review::Thank() {
    auto data = stored.Load();
    // The coins are given once per stored record, and not at all if the configured amount is below
    // 1.
    if (data.WasRewarded || config->CoinsRewardAmount < 1) co_return;
    const RewardGiver giver{needs.transactions, needs.rewardFlows};
    auto coins = giver.Grant({{InventoryItem::Coin, config->CoinsRewardAmount}}, "Review5Stars");
    data.WasRewarded = true;  // with the coins: who closes the game now has got them
    stored.Save(data);
    DefaultGiftRewardData show;
    show.RewardText = L::Get("Thank you!");
    co_await giver.Show(std::move(coins), std::move(show));
}

Routine<> Review::AskForFeedback(views::IViewPresentation* views, bool dontAskAgain) {
    enum class When { None, Now, NotNow, Never };
    auto& question = Create<AskForFeedbackView>("AskForReview/AskForFeedbackView");
    const auto when = co_await views::Ask<When>(
        *views, question, {{question.Now, When::Now}, {question.NotNow, When::NotNow}, {question.Never, When::Never}});
    // "Not now" leaves what Run has stored from the check box. "Now" stops the asking in advance,
    // and an abandoned letter takes that back below.
    if (when == When::Now || when == When::Never) SetShouldAskAgain(false);
    if (when != When::Now) co_return;

    Handle<FeedbackView> view = &Create<FeedbackView>("AskForReview/FeedbackKeyboardView");
    std::string message;
    On sent{view->Confirmed, [&] { message = view->Message(); }};
    const bool isComplete = co_await views::Ask<bool>(*views, *view, {{view->Confirmed, true}, {view->Closed, false}});
    // A message of nothing but spaces is trimmed to empty and counts as abandoned. Asking resumes
    // only if the box was not ticked.
    if (!isComplete || message.empty()) {
        if (!dontAskAgain) SetShouldAskAgain(true);
        co_return;
    }
    auto data = stored.Load();
    data.Letter = std::move(message);
    data.LetterId = engine::NewUuid();
    // Must come before the sending, since SendLetter takes the letter from the record and not from
    // here.
    stored.Save(data);
    sending.Start(SendLetter());  // nobody waits for the answer
    auto& thanks = Create<ReviewThankYouView>("AskForReview/ReviewThankYouView");
    co_await views::Ask<bool>(*views, thanks, {{thanks.Closed, true}});
}

}  // namespace features::review
