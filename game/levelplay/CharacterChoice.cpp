/*
 * Turns the player's confirmed picks into changes of RpgModel, and those changes into what the
 * start view, the boosters and the board show. A pick goes to SetCurrentCharacterId when it should
 * last, or to SetVisitor when it holds for the present visit. The model then raises
 * ChangedCharacter, and Changed brings the rest into line, so the click handlers need not touch
 * the views themselves. Follow has to see a flow before its start view is created, because a
 * switch button without a flow hides itself.
 */
#include "game/levelplay/CharacterChoice.h"

#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "game/foundation/Collections.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/Boosters.h"
#include "game/levelplay/GameBoard.h"
#include "game/levelplay/Tutorial.h"
#include "game/ui/Button.h"

namespace levelplay {

// ---- What is on screen ----

void RpgCharacterSwitchPivot::Select(bool isChosen, bool instantly) {
    // An animated selection hides the label at first; Move turns it on for the chosen one when he
    // has arrived.
    nameLabel->SetActive(isChosen && instantly);
    if (!instantly) return animFiber.Start(Move(isChosen));
    // A move still running would go on setting the pose after the jump, so it is stopped first.
    animFiber.Terminate();
    SetAtTime(isChosen);
}

Routine<> RpgCharacterSwitchPivot::Move(bool isChosen) {
    co_await FiberAnimation::Animate(duration, [this, isChosen](float part) { SetAtTime(isChosen ? part : 1 - part); });
    nameLabel->SetActive(isChosen);
}

// With the default fields, time 0.5 gives a bulge of 1: half of deselectOffset plus the whole
// midOffset of 50 in x, at scale 0.875.
void RpgCharacterSwitchPivot::SetAtTime(float time) {
    const float part = std::clamp(time, 0.0f, 1.0f);
    // The ends are set to 0 outright, as the sine of a rounded pi is not exactly 0 and would leave
    // the visual slightly off its place.
    const float bulge = part > 0 && part < 1 ? std::sin(std::numbers::pi_v<float> * part) : 0;
    visual->transform.SetLocalPosition(deselectOffset * (1 - part) + midOffset * bulge);
    visual->transform.SetLocalScale(std::lerp(deselectScale, 1.0f, part));
}

void CharacterSwitchButton::Show(const std::string& characterId, bool instantly) {
    for (auto& character : characters) character->Select(character->characterId == characterId, instantly);
}

void CharacterSwitchButton::Recommend(const std::string& characterId) {
    for (auto& character : characters) character->recommendedPivot->SetActive(character->characterId == characterId);
}

void ChooseCharacterPowerView::UpdateUI() {
    for (auto& info : infos) {
        const bool isChosen = info.characterId == ChosenId;
        info.infoRoot->SetActive(isChosen);
        info.characterImage->SetColor(isChosen ? Color{1, 1, 1, 1} : Color{1, 1, 1, 0.55f});
        // Only x and y follow the character; the finger keeps its own z and so its depth.
        if (info.characterId == forceSelectId)
            finger->transform.SetPosition({Vec2(info.scaleRoot->transform.Position()), finger->transform.Position().z});
    }
    finger->SetActive(!IsChoiceValid());
    button->SetActive(IsChoiceValid());
    invitation->SetActive(!IsChoiceValid());
    animFiber.Start(ScaleCharacters());
}

Routine<> ChooseCharacterPowerView::ScaleCharacters() {
    // Sizes are read before the animation starts, so a tap in the middle of one goes on from the
    // size reached instead of jumping. The vector lives in the coroutine's frame, which keeps the
    // reference in the lambda valid while it waits.
    std::vector<std::pair<float, float>> sizes;  // from and to
    for (auto& info : infos)
        sizes.emplace_back(info.scaleRoot->transform.LocalScale().x,
                           info.characterId == ChosenId ? 1 : scaleWhenUnselected);
    co_await FiberAnimation::Animate(0, selectCurve, [&](float part) {
        for (size_t i = 0; i < infos.size(); ++i)
            infos[i].scaleRoot->transform.SetLocalScale(std::lerp(sizes[i].first, sizes[i].second, part));
    });
}

// Anybody can be tapped and read about, even when one character is forced; it is ClickedOk that
// refuses the wrong one.
void ChooseCharacterPowerView::ClickedCharacter(ui::UIEvent button) {
    ChosenId = button.payload;
    UpdateUI();
}

// ---- Everywhere ----

CharacterChoice::CharacterChoice(RpgModel& model, BoosterModel& boosters, BoosterButtonsListener& buttons,
                                 views::IViewPresentation& views, PlayFlowEvents& flows, PlayLevelFactory& playLevels)
    : model(model),
      boosters(boosters),
      buttons(buttons),
      views(views),
      startViews(composition::Timing::Created, [this](CharacterSwitchButton& created) { StartViewCreated(created); }),
      pictures(composition::Timing::Created,
               [&model](PlayersCharacter& created) {
                   for (auto& child : created.GetObject().Children())
                       child->SetActive(child->name == model.Current().id);
               }),
      ingameButtons(composition::Timing::Created, [this](RpgCharacterIngameButton& created) {
          ingameButton = &created;
          ingameClicked = On(created.Clicked, [this] {
              if (const auto playing = game.lock()) playing->PushLogic(ChooseOnBoard());
          });
          RefreshIngameButton();
      }) {
    changed = On(model.ChangedCharacter, [this] { Changed(); });
    flowCreated = On(flows.PlayFlowCreated, [this](CorePlayFlow& created) { Follow(created); });
    gameCreated = On(playLevels.NewGameStarted, [this](PlayLevelImplementation& created) {
        // Hooks of the previous level go first, so that its events no longer change the state kept
        // for this one.
        gameHooks.clear();
        gameHooks.push_back(On(created.GameboardInteractionEnabled, [this] {
            isLessonOver = true;
            RefreshIngameButton();
        }));
        gameHooks.push_back(On(created.GamePlayStarted, [this](PlayLevelImplementation& playing) {
            // With a lesson to come, the button stays hidden until GameboardInteractionEnabled
            // reports that the player may act.
            isLessonOver = !playing.WillTeach();
            game = playing.weak_from_this();
            RefreshIngameButton();  // it comes with the boosters beside it
            playing.Board()->ChooseCharacter = [this](std::string id) { return ChooseInLesson(std::move(id)); };
        }));
        gameHooks.push_back(On(created.MovesUsed, [this](int) { RefreshIngameButton(); }));
        gameHooks.push_back(On(created.GamePlayEnded, [this] { game.reset(); }));
    });
    // ChangedCharacter tells only of later changes, so the lists for the character at the start
    // are filled here.
    buttons.UpdateBoosterLists(model.Current().pregameBoosters, std::nullopt);
}

// What the new character does not offer goes back; so does what would be used up, as the player chose it for another one.
void CharacterChoice::Changed() {
    const auto& offered = model.Current().pregameBoosters;
    // Gathered before DeselectAll, since the test reads the very selection that it clears, and
    // selected again only once the lists fit the new character.
    std::vector<Booster*> kept;
    for (auto& booster : boosters.Boosters())
        if (booster->Selected() && booster->IsUnlimited() && Contains(offered, booster->Id()))
            kept.push_back(booster.get());
    boosters.DeselectAll();
    buttons.UpdateBoosterLists(offered, std::nullopt);
    for (auto* booster : kept) booster->SetSelected(true);
    if (startView) ShowCharacter(false);
    const auto playing = game.lock();
    // A board in play gets the new powers at once, which is why RpgModel holds back a choice
    // merged from elsewhere during a visit.
    if (playing && playing->Board()) playing->Board()->SetClusterPowers(model.Current().ClusterPowers());
    RefreshIngameButton();
}

void CharacterChoice::Follow(CorePlayFlow& created) {
    flow = &created;
    flowHooks.clear();
    flowHooks.push_back(
        created.StartViewInitializedHook.Register([this](LevelProxy, bool) { return StartViewShown(); }));
    // The explicit object parameter is taken by value, so the coroutine owns a copy of the closure
    // and its captured pointer, however long the hook keeps the original.
    flowHooks.push_back(created.LevelEndedHook.Register([this](this auto, LevelAttempt& attempt) -> Routine<> {
        const auto& preferred = attempt.LevelProxy.LevelAsset().preferredCharacterId;
        if (attempt.DidPlayAndFail() && !preferred.empty() && preferred != this->model.Current().id)
            suggestions.emplace(attempt.LevelProxy.Index(), false);
        co_return;
    }));
    flowHooks.push_back(On(created.PlayFlowEnded, [this] { flow = nullptr; }));
}

// ---- Before a level ----

void CharacterChoice::StartViewCreated(CharacterSwitchButton& created) {
    if (!flow) return created.GetObject().SetActive(false);  // only looked at
    const auto* former = flow->FinalLevelAttempt();
    const std::string& preferred = flow->LevelProxy.LevelAsset().preferredCharacterId;
    // Only the first start view of a flow brings the preferred character; after an attempt the
    // player's own pick is left as it is. This comes before startView is set, so the change does
    // not animate the new view, and ShowCharacter(true) places everybody directly.
    if (!former && !preferred.empty()) model.SetVisitor(preferred);
    created.GetObject().SetActive(IsOffered());
    created.together->SetActive(!IsOffered());
    if (former && former->DidPlayAndFail())
        for (auto& figure : created.figures) figure->SetAnimationName("Worried");
    created.Recommend(preferred);
    startView = &created;
    ShowCharacter(true);
    switched = On(created.Clicked, [this] { model.SetCurrentCharacterId(GetNextId()); });
}

// Wraps round at the end: with three characters and the last one current, (2 + 1) % 3 gives the
// first. Current comes from the same list, so the search finds him. A single character is his own
// successor, and ShowCharacter then hides the button.
const std::string& CharacterChoice::GetNextId() const {
    const auto& all = model.Database().characters;
    const auto current = std::ranges::find(all, model.Current().id, &RpgCharacterDefinition::id);
    return all[static_cast<size_t>(current - all.begin() + 1) % all.size()].id;
}

void CharacterChoice::ShowCharacter(bool instantly) {
    startView->Show(model.Current().id, instantly);
    startView->button->SetActive(GetNextId() != model.Current().id);
}

Routine<> CharacterChoice::StartViewShown() {
    model.WasOtherSuggested = false;
    if (!IsOffered() || !startView) co_return;  // it may have gone while others had something to say
    // Introduce unlocks everybody, so it runs once, and again only if the database gains a
    // character.
    if (model.GetUnlockedIds().size() < model.Database().characters.size()) co_await Introduce();
    // The flow may have ended while the window was open.
    if (!flow) co_return;
    const auto suggestion = suggestions.find(flow->LevelProxy.Index());
    if (suggestion != suggestions.end() && !suggestion->second) co_await Suggest();
}

// A dialog before it has made the level's view give way: only then all is at its place.
Routine<> CharacterChoice::StartViewIsBack() {
    // The loop also ends when the view has gone, so the caller has to check startView afterwards.
    while (startView && startView->GetObject().FindAbove<views::UIView>()->GetTransform().LocalScale() != Vec3(1))
        co_await Frame{};
}

// The window that explains them all, with a hand on the newest one until he has been tapped. For this visit he helps; the
// player's own choice comes later, and stays.
Routine<> CharacterChoice::Introduce() {
    // The last character in the database counts as the newest. Closing the window without an
    // answer leaves the visitor alone, but the unlocking below still happens.
    if (const auto chosen = co_await AskWhoHelps(model.Database().characters.back().id)) model.SetVisitor(*chosen);
    for (auto& character : model.Database().characters) model.Unlock(character.id);
}

Routine<> CharacterChoice::Suggest() {
    co_await StartViewIsBack();
    if (!startView) co_return;
    const auto* preferred = model.Database().Get(flow->LevelProxy.LevelAsset().preferredCharacterId);
    if (!preferred || preferred->changeReminderTexts.empty() || preferred->id == model.Current().id) co_return;
    // Marked before the dialog opens, so that a No counts as seen just like a Yes.
    suggestions[flow->LevelProxy.Index()] = model.WasOtherSuggested = true;
    views::BasicDialogViewController dialog(views);
    dialog.ShowView(L::Get("Change Character?"), L::Get(preferred->changeReminderTexts[0]), L::Get("Yes"),
                    L::Get("No"));
    if (co_await dialog.WaitForResultAndClose() == views::BasicDialogResult::FirstButtonClicked)
        model.SetCurrentCharacterId(preferred->id);
}

// ---- On the board ----

void CharacterChoice::RefreshIngameButton() {
    if (!ingameButton) return;
    const auto playing = game.lock();
    // Worked out afresh from the present state on each call, so the events that lead here can come
    // in any order. The first move makes MovesUsed 1 and hides the button.
    const bool canSwitch = isLessonOver && playing && playing->Board() && playing->Board()->MovesUsed() == 0;
    ingameButton->GetObject().SetActive(canSwitch && model.GetUnlockedIds().size() > 1);
    ingameButton->portrait->SetTextureResource(model.Current().ingameIconResourcePath);
}

Routine<> CharacterChoice::ChooseOnBoard() {
    if (const auto chosen = co_await AskWhoHelps("")) model.SetCurrentCharacterId(*chosen);
}

// Since the id is forced, an answer can only be that same id; he stays as a visitor and the saved
// choice is untouched.
Routine<> CharacterChoice::ChooseInLesson(std::string id) {
    model.Unlock(id);
    if (const auto chosen = co_await AskWhoHelps(id)) model.SetVisitor(*chosen);
}

// The id is taken by value because the routine outlives the call that starts it. ChosenId begins
// as the current character, so a forced choice of somebody else cannot be confirmed before he is
// tapped.
Routine<std::optional<std::string>> CharacterChoice::AskWhoHelps(std::string onlyId) {
    auto& view = Create<ChooseCharacterPowerView>("Rpg/ChooseCharacterPowerView");
    view.forceSelectId = onlyId;
    view.ChosenId = model.Current().id;
    view.UpdateUI();
    views::ScopedView closed(&view);
    const std::any chosen = co_await views.ShowViewAndWait(view);
    // The pointer form of any_cast yields null instead of throwing when the view closed without a
    // string, and that becomes nullopt.
    auto* id = std::any_cast<std::string>(&chosen);
    co_return id ? std::optional(*id) : std::nullopt;
}

}  // namespace levelplay
