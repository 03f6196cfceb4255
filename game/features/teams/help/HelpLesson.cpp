/*
 * Shows the player once how to help with boosters, at the button of a real request in the chat.
 * Teach waits for a quiet moment, has the row brought into sight and held there, darkens the rest
 * and waits for a choice. The lesson counts as seen after a real choice; if it can't be shown or
 * is cut short, it may come again.
 */
#include "game/features/teams/help/HelpLesson.h"

#include "game/tutorials/Tutorials.h"

namespace features::teams {

// The button is remembered so that a change of the screen's size can place the hole again. The
// hole is moved before its local height is read, as that decides where the speech goes: at 100 the
// box moves down to -390, at exactly 60 it stays at 0.
void BoosterHelpTutorialView::PointAt(const views::AnimatedButton& button) {
    pointed = button;
    helpButtonHole->GetTransform().SetPosition(button.GetTransform().Position());
    helpButtonHole->SetSizeAndDoLayout(ui::GetElementSize(button.GetObject()));
    constexpr float nearSpeech = 60, below = -390;
    const bool isNear = helpButtonHole->GetTransform().LocalPosition().y > nearSpeech;
    messageBox->transform.SetLocalPosition({0, isNear ? below : 0, 0});
}

std::string HelpLesson::FindRequest() const {
    if (needs.chat.IsHidden(ChatMessageType::BoosterRequest)) return {};
    for (auto& request : needs.chat.BoosterRequests()) {
        const Plea plea = Plea::From(request);
        if (plea.By.Id != needs.mine.ProfileId() && !needs.help.HasGiven(plea)) return plea.Id;
    }
    return {};
}

Routine<> HelpLesson::Teach() {
    do co_await Wait{0.3f};  // the card of the team that he has just joined goes first, and what he chooses just now
    while (!needs.window.action.IsTerminated() || needs.rows.Holders > 0);
    const std::string request = FindRequest();
    if (request.empty() || !tutorials::AreTutorialsAllowed()) co_return;
    ++needs.rows.Holders;
    // Gives the rows free on each way out, the early returns below included. A holder left behind
    // would keep this lesson waiting in its loop.
    OnExit release{[this] { --needs.rows.Holders; }};
    if (!list || !list->GetObject().IsActiveInHierarchy()) co_return;
    // Raised before the row is looked up, so that the list can bring it in first. If it still
    // isn't there, the lesson ends without being marked as seen.
    needs.rows.Wanted.Raise(request);
    if (!list->Find(request)) co_return;
    const Handle entry(list->Find(request)->Get<PleaEntry>());
    auto& view = needs.assets.Create<BoosterHelpTutorialView>("TeamBoosterRequestsAssets/BoosterHelpTutorialView");
    view.PointAt(*entry->help);
    const Vec2 around{30, 44};  // with the coin on it
    views::MaskOverlay dark;
    dark.SetAlpha(0.7f);
    dark.SetDepthAboveView(*needs.window.view);
    dark.AddCutout().SetRectFromSceneObject(entry->help->GetObject(),
                                            ui::GetElementSize(entry->help->GetObject()) + around);
    dark.Enable();
    enum class Choice { Gone, Seen, Help };
    const auto choice = co_await views::Ask<Choice>(needs.views, view,
                                                    {{view.ContinuePressed, Choice::Seen},
                                                     {view.HelpPressed, Choice::Help},
                                                     {needs.mine.Moved, Choice::Gone},
                                                     {needs.window.Closed, Choice::Gone}});
    if (choice == Choice::Seen && list) list->JumpToBottom();  // where his friends say hello to him
    dark.Disable();
    if (choice != Choice::Gone) seen.Save({true});  // else next time again
    // Goes the same way as a press on the row's own button, so the help itself needs no code here.
    // The entry is checked again because its row may have gone during the wait.
    if (choice == Choice::Help && entry) entry->HelpPressed.Raise();
    co_await Wait{0.5f};  // it fades
}

}  // namespace features::teams
