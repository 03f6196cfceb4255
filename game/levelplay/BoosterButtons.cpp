#include "game/levelplay/BoosterButtons.h"

#include "engine/assets/Resources.h"
#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "game/economy/VisualInventory.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/Boosters.h"
#include "game/liveops/ButtonAreas.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/ui/UICamera.h"
#include "game/views/Presentation.h"

namespace levelplay {

// ---- The button ----

void BoosterButton::StartListen(levelplay::Booster& shown, economy::VisualInventory& from) {
    booster = &shown;
    inventory = &from;
    selected = On(shown.SelectedChanged, [this] { RefreshVisuals(); });
    freed = On(shown.FreeChanged, [this] { RefreshVisuals(); });
    if (lockedTooltipLabel)
        lockedTooltipLabel->SetText(
            L::Format("This booster will be unlocked once you reach Level {0}", shown.MetaData.unlockAtLevelIndex + 1));
    for (auto* target : GetObject().FindAllBelow<economy::InventoryCollectTarget>(engine::Inactive::Include))
        target->typeToCollect = shown.Id();
    amount->inventoryType = shown.Id();
    amount->AmountChanged = [this] { RefreshVisuals(); };
    amount->StartListen(from);
    RefreshVisuals();
}

void BoosterButton::RefreshVisuals() {
    const bool isUnlimited = booster->IsUnlimited(), isSelected = booster->Selected(), isFree = booster->Free();
    const int owned = inventory->GetVisualAmount(booster->Id());  // what flies here has not come yet
    const bool isFreeAtUnlock = booster->ShouldBeFree() && !isUnlimited && booster->MetaData.preGame;
    const auto show = [](Handle<Object>& pivot, bool shown) {
        if (pivot) pivot->SetActive(shown);
    };
    icon->SetSprite(booster->MetaData.IconSpriteName);
    if (lockedIcon && !booster->MetaData.lockedIconSpriteName.empty())
        lockedIcon->SetSprite(booster->MetaData.lockedIconSpriteName);
    show(emptyPivot, !isSelected && !isFree && !isUnlimited && owned < 1);
    show(notEmptyPivot, !isSelected && !isFree && !isUnlimited && owned > 0);
    show(selectedPivot, isSelected && !isUnlimited && !isFreeAtUnlock);
    show(freePivot, isFree && (!isSelected || isFreeAtUnlock));
    show(unlimitedPivot, isUnlimited);
    show(lockedPivot, !booster->IsUnlocked());
    show(unlockedPivot, booster->IsUnlocked());
    FitBadge(owned);
}

void BoosterButton::FitBadge(int owned) {
    constexpr float height = 42, rim = 8, perDigit = 14;
    if (!badge) return;
    const int digits = static_cast<int>(std::to_string(owned).size()), separators = (digits - 1) / 3;
    const float width = height + perDigit * static_cast<float>(std::max(digits + separators - 2, 0));
    badge->SetSize({width, height});
    amount->label->SetSize({width - rim, amount->label->Size().y});
}

void BoosterButton::Update() {
    if (!booster || !unlimitedTimerLabel) return;
    const int seconds = booster->GetUnlimitedTimeLeft();
    const int before = std::exchange(shownSeconds, seconds);
    if (before == seconds) return;
    unlimitedTimerLabel->SetText(FormatAsHoursMinutesAndSeconds(seconds));
    // Who gets time for it over this view has it with him, until that is up.
    if (before >= 0 && (before > 0) != (seconds > 0)) booster->SetSelected(seconds > 0 && booster->MetaData.preGame);
}

std::string BoosterButton::FormatAsHoursMinutesAndSeconds(int totalSeconds) {
    if (totalSeconds < 1) return "";
    const int hours = totalSeconds / 3600, minutes = totalSeconds / 60 % 60, seconds = totalSeconds % 60;
    return hours > 0 ? fmt::format("{:02}:{:02}:{:02}", hours, minutes, seconds)
                     : fmt::format("{:02}:{:02}", minutes, seconds);
}

void BoosterButton::ShowLockedTooltip() {
    if (!booster->IsUnlocked() && lockedTooltipPivot && tooltip.IsTerminated()) tooltip.Start(DisplayTooltip());
}

static Routine<> ShowUntilNextTouch(Handle<Object> tooltip) {
    OnExit hide([tooltip] {
        if (tooltip) tooltip->SetActive(false);
    });
    tooltip->SetActive(true);
    do co_await Frame{};
    while (!engine::Input::AnythingWentDown());
    if (tooltip) tooltip->SetActive(false);
    do co_await Frame{};
    while (ui::UICamera::AnyPointerHeld());  // it may be a slow tap on the same thing
    co_await Frame{};
}

Routine<> BoosterButton::DisplayTooltip() { return ShowUntilNextTouch(lockedTooltipPivot); }
Routine<> BoosterShelf::Suggest() { return ShowUntilNextTouch(suggestion); }

// ---- All of them ----

BoosterButtonsListener::BoosterButtonsListener(BoosterModel& model, liveops::ButtonAreaModel& areas,
                                               economy::VisualInventory& inventory)
    : model(model),
      areas(areas),
      inventory(inventory),
      shelves(composition::Timing::Start, [this](BoosterShelf& shelf) {
          const bool preGame = shelf.GetObject().FindBelow<liveops::ButtonArea>()->Category ==
                               liveops::ButtonAreaCategory::PreGameBoosters;
          if (preGame) startShelf = &shelf;
          shelf.GetObject().SetActive(std::ranges::any_of(this->model.Boosters(), [=](auto& booster) {
              return booster->MetaData.preGame == preGame && booster->IsUnlocked();
          }));
      }) {
    std::vector<std::string> all;
    for (auto& booster : model.Boosters() | std::views::reverse)
        if (booster->MetaData.ShouldBeVisible()) all.push_back(booster->Id());
    RegisterButtons(liveops::ButtonAreaCategory::AllBoosters, all);
    UpdateBoosterLists({}, {});
}

std::vector<std::string> BoosterButtonsListener::DefaultList(bool preGame) const {
    std::vector<const Booster*> shown;
    for (auto& booster : model.Boosters())
        if (booster->MetaData.preGame == preGame && booster->MetaData.ShouldBeVisible()) shown.push_back(booster.get());
    std::ranges::stable_sort(shown, {}, [](auto* booster) { return booster->MetaData.unlockAtLevelIndex; });
    std::vector<std::string> ids;
    for (auto* booster : shown) ids.push_back(booster->Id());
    return ids;
}

void BoosterButtonsListener::UpdateBoosterLists(std::optional<std::vector<std::string>> preGame,
                                                std::optional<std::vector<std::string>> inGame) {
    namespace Category = liveops::ButtonAreaCategory;
    areas.UnregisterButtons(Category::PreGameBoosters);
    areas.UnregisterButtons(Category::InGameBoosters);
    preGameBoosters = preGame ? *preGame : DefaultList(true);
    RegisterButtons(Category::PreGameBoosters, preGameBoosters);
    RegisterButtons(Category::InGameBoosters, inGame ? *inGame : DefaultList(false));
}

void BoosterButtonsListener::RegisterButtons(const std::string& category, const std::vector<std::string>& ids) {
    auto look = engine::Resources::Load<engine::Template>("Boosters/BoosterButton");
    if (category == liveops::ButtonAreaCategory::InGameBoosters)  // may look otherwise
        if (auto own = engine::Resources::Load<engine::Template>("Boosters/BoosterButtonInGame")) look = own;
    for (auto& id : ids)
        if (auto* booster = model.Find(id))
            areas.RegisterButton(category, look,
                                 {.Created = [=, this](auto& button) { ButtonCreated(button, *booster); },
                                  .Destroyed =
                                      [this](auto& button) {
                                          std::erase(visibleButtons, button.GetObject().template Get<BoosterButton>());
                                      },
                                  .Clicked =
                                      [=, this] {
                                          if (!booster->IsUnlimited()) BoosterButtonClicked.Raise(*booster);
                                      }});
}

void BoosterButtonsListener::ButtonCreated(liveops::ButtonAreaButton& created, Booster& booster) {
    auto* button = created.GetObject().Get<BoosterButton>();
    visibleButtons.push_back(button);
    button->StartListen(booster, inventory);
    booster.SetFree(booster.ShouldBeFree());
    booster.SetSelected((booster.ShouldBeFree() || booster.IsUnlimited()) && booster.MetaData.preGame);
}

BoosterButton* BoosterButtonsListener::GetButton(const Booster& booster) const {
    for (auto& button : visibleButtons)
        if (button && button->Booster() == &booster) return button.Get();
    return nullptr;
}

// ---- Taps ----

BoosterSelectionController::BoosterSelectionController(BoosterButtonsListener& buttons,
                                                       economy::VisualInventory& visualInventory,
                                                       views::IViewPresentation& views, economy::IShop& shop,
                                                       economy::IShopCatalog& catalog)
    : buttons(buttons), visualInventory(visualInventory), views(views), shop(shop), catalog(catalog) {
    clicked = On(buttons.BoosterButtonClicked, [this](Booster& booster) { Clicked(booster); });
}

void BoosterSelectionController::Clicked(Booster& booster) {
    const auto& item = booster.MetaData;
    if (booster.Disabled) return;
    if (!booster.IsUnlocked() && !item.alwaysUnlocked) {
        if (auto* button = buttons.GetButton(booster)) button->ShowLockedTooltip();
        return;
    }
    if (booster.Free() && booster.Selected()) return;
    // During play one at a time.
    if (!item.preGame && current && current != &booster && !current->MetaData.preGame && current->Selected()) return;
    current = &booster;
    if (booster.Amount() > 0 || booster.Free() || item.alwaysUnlocked) return booster.SetSelected(!booster.Selected());
    const auto* offer = catalog.GetCatalogItem(item.inGameShopItemIdentifier);
    if (offer && buying.IsTerminated()) buying.Start(Buy(offer->Purchase, offer->CoinPrice(), &booster));
}

// The coins fly to the button that he has pressed; what he has bought flies to its own, and is then selected.
Routine<> BoosterSelectionController::Buy(std::shared_ptr<economy::Purchase> purchase, int price,
                                          levelplay::Booster* booster) {
    auto& view = Create<BuyBoosterView>("Boosters/BuyBoosterView");
    view.title->SetText(L::Get(booster->MetaData.Title));
    view.description->SetText(L::Get(booster->MetaData.Description));
    view.icon->SetSprite(booster->MetaData.IconSpriteName);
    const int amount = purchase->Amount(booster->Id());
    view.amount->SetText(amount > 1 ? fmt::format("x{}", amount) : "");
    view.price->SetText(L::FormatNumber(price));
    bool isWanted = false;
    On wanted{view.Bought, [&] { isWanted = true; }};
    auto state = views.ShowView(view);
    views::ScopedView closed(&view);
    auto animator = visualInventory.CreateAnimator(
        {.filter = [id = booster->Id()](const std::string& item, int) { return item == id; }});
    Vec3 place;
    purchase = purchase->Clone();
    const auto needsSome = [booster] { return booster->Amount() < 1 && !booster->IsUnlimited(); };
    purchase->isStillOffered = needsSome;  // they may come with his coins
    // Who has too few coins, and comes back from the shop without, still has the choice.
    while (needsSome()) {
        while (!isWanted && !state->ClosingResult.has_value()) co_await Frame{};
        if (!isWanted) co_return;
        place = view.icon->GetTransform().Position();
        auto coins = visualInventory.CreateAnimator({.filter = economy::IsPaidInCoins});
        const auto result = co_await shop.Purchase(purchase, booster->MetaData.inGameShopItemIdentifier);
        if (result.Success && !state->ClosingResult.has_value())
            co_await coins->Animate([button = view.price->GetTransform().Position()](auto&) { return button; });
        isWanted = false;
    }
    co_await state->Close();
    if (booster->Amount() < 1) co_return;
    co_await animator->Animate([place](auto&) { return place; });
    animator = nullptr;
    booster->SetSelected(true);
}

}  // namespace levelplay
