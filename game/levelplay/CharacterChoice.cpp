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
#include "game/ui/UICamera.h"

namespace levelplay {

// ---- What is on screen ----

void RpgCharacterSwitchPivot::Select(bool isChosen, bool instantly) {
    nameLabel->SetActive(isChosen);
    if (instantly) return SetAtTime(isChosen);
    animFiber.Start(Move(isChosen));
}

Routine<> RpgCharacterSwitchPivot::Move(bool isChosen) {
    return FiberAnimation::Animate(duration, [this, isChosen](float part) { SetAtTime(isChosen ? part : 1 - part); });
}

void RpgCharacterSwitchPivot::SetAtTime(float time) {
    const float part = std::clamp(time, 0.0f, 1.0f);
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
        info.characterImage->SetColor(isChosen ? Color{1, 1, 1, 1} : Color{0.5f, 0.5f, 0.5f, 1});
    }
    animFiber.Start(ScaleCharacters());
}

Routine<> ChooseCharacterPowerView::ScaleCharacters() {
    std::vector<std::pair<float, float>> sizes;  // from and to
    for (auto& info : infos)
        sizes.emplace_back(info.scaleRoot->transform.LocalScale().x,
                           info.characterId == ChosenId ? 1 : scaleWhenUnselected);
    co_await FiberAnimation::Animate(0, selectCurve, [&](float part) {
        for (size_t i = 0; i < infos.size(); ++i)
            infos[i].scaleRoot->transform.SetLocalScale(std::lerp(sizes[i].first, sizes[i].second, part));
    });
}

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
        gameHooks.clear();
        gameHooks.push_back(On(created.GamePlayStarted, [this](PlayLevelImplementation& playing) {
            game = playing.weak_from_this();
            RefreshIngameButton();
        }));
        gameHooks.push_back(On(created.MovesUsed, [this](int) { RefreshIngameButton(); }));
        gameHooks.push_back(On(created.GamePlayEnded, [this] { game.reset(); }));
    });
    buttons.UpdateBoosterLists(model.Current().pregameBoosters, std::nullopt);
}

// What the new character does not offer goes back; so does what would be used up, as the player chose it for another one.
void CharacterChoice::Changed() {
    const auto& offered = model.Current().pregameBoosters;
    std::vector<Booster*> kept;
    for (auto& booster : boosters.Boosters())
        if (booster->Selected() && booster->IsUnlimited() && Contains(offered, booster->Id()))
            kept.push_back(booster.get());
    boosters.DeselectAll();
    buttons.UpdateBoosterLists(offered, std::nullopt);
    for (auto* booster : kept) booster->SetSelected(true);
    if (startView) ShowCharacter(false);
    const auto playing = game.lock();
    if (playing && playing->Board()) playing->Board()->SetClusterPowers(model.Current().ClusterPowers());
    RefreshIngameButton();
}

void CharacterChoice::Follow(CorePlayFlow& created) {
    flow = &created;
    flowHooks.clear();
    flowHooks.push_back(
        created.StartViewInitializedHook.Register([this](LevelProxy, bool) { return StartViewShown(); }));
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
    const bool isRetry = flow->FinalLevelAttempt() != nullptr;
    const std::string& preferred = flow->LevelProxy.LevelAsset().preferredCharacterId;
    if (!isRetry && !preferred.empty()) model.SetCurrentCharacterId(preferred);
    created.GetObject().SetActive(IsOffered());
    created.together->SetActive(!IsOffered());
    if (isRetry)
        for (auto& figure : created.figures) figure->SetAnimationName("Worried");
    created.Recommend(preferred);
    startView = &created;
    ShowCharacter(true);
    switched = On(created.Clicked, [this] { model.SetCurrentCharacterId(GetNextId()); });
}

// Where choosing begins, and the player gets to know the newest character.
bool CharacterChoice::IsFirstLevelWithChoice() const {
    return flow && flow->LevelProxy.HumanNumber() == model.Database().unlockChoosingAtLevel;
}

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
    const bool isNew = model.GetUnlockedIds().size() < model.Database().characters.size();
    for (auto& character : model.Database().characters) model.Unlock(character.id);
    if ((isNew || IsFirstLevelWithChoice()) && !std::exchange(hasTaughtSwitching, true)) co_await TeachSwitching();
    const auto suggestion = suggestions.find(flow->LevelProxy.Index());
    if (suggestion != suggestions.end() && !std::exchange(suggestion->second, true)) co_await Suggest();
}

// A dialog before it has made the level's view give way: only then all is at its place.
Routine<> CharacterChoice::StartViewIsBack() {
    while (startView && startView->GetObject().FindAbove<views::UIView>()->GetTransform().LocalScale() != Vec3(1))
        co_await Frame{};
}

// Dark but for the button, until that or the back key is tapped. The newest one says hello; then the player is who he was, and
// may choose.
Routine<> CharacterChoice::TeachSwitching() {
    constexpr float hello = 1.4f;
    co_await StartViewIsBack();
    if (!startView) co_return;
    const auto& all = model.Database().characters;
    OnExit back([this, own = model.Current().id] { model.SetCurrentCharacterId(own); });
    model.SetCurrentCharacterId(all.front().id);
    auto& step = Create<TutorialStepView>("LevelPlaying/TutorialStepView");
    step.Initialize({.message = "Tap here to switch", .customMessagePosition = 0.05f});
    const Handle<ui::UIButton> area = step.dismissArea->Get<ui::UIButton>();
    area->receiver = nullptr;  // takes all taps, and does nothing with them
    views.ShowView(step);
    views::ScopedView closed(&step);
    do co_await Frame{};
    while (startView && views.IsAnimatingViews());  // the start view comes back from behind another one
    if (!startView) co_return;

    const Object& button = *startView->button;
    views::MaskOverlay dark;
    dark.SetDepthAboveView(*startView->GetObject().FindAbove<views::UIView>());
    dark.AddCutout().SetOvalFromSceneObject(button, Vec2(130));
    dark.Enable();
    step.PointAt(button.transform.Position(), button);
    const auto camera = views::MaskOverlay::FindCameraFromSceneObject(button);
    const auto isTapped = [&] {
        if (area && ui::UIButton::IsEscapeForMe(*area)) return true;
        const Vec3 touched = camera->ScreenToWorld({engine::Input::MousePosition(), 0});
        const Vec3 distance = glm::abs(touched - button.transform.Position());
        return engine::Input::MouseHeld() && std::max(distance.x, distance.y) < 65;
    };
    while (startView && !isTapped()) co_await Frame{};
    if (!startView) co_return;
    model.SetCurrentCharacterId(all.back().id);
    dark.Disable();
    step.bubble->SetActive(false);
    step.finger->SetActive(false);
    co_await Wait{hello};
}

Routine<> CharacterChoice::Suggest() {
    co_await StartViewIsBack();
    if (!startView) co_return;
    const auto* preferred = model.Database().Get(flow->LevelProxy.LevelAsset().preferredCharacterId);
    if (!preferred || preferred->changeReminderTexts.empty() || preferred->id == model.Current().id) co_return;
    model.WasOtherSuggested = true;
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
    const bool canSwitch = playing && playing->Board() && playing->Board()->MovesUsed() == 0;
    ingameButton->GetObject().SetActive(canSwitch && model.GetUnlockedIds().size() > 1);
    ingameButton->portrait->SetTextureResource(model.Current().ingameIconResourcePath);
}

Routine<> CharacterChoice::ChooseOnBoard() {
    auto& view = Create<ChooseCharacterPowerView>("Rpg/ChooseCharacterPowerView");
    view.ChosenId = model.Current().id;
    view.UpdateUI();
    views::ScopedView closed(&view);
    const std::any chosen = co_await views.ShowViewAndWait(view);
    if (auto* id = std::any_cast<std::string>(&chosen)) model.SetCurrentCharacterId(*id);
}

}  // namespace levelplay
