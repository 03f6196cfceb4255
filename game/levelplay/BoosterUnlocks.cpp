#include "game/levelplay/BoosterUnlocks.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "game/economy/Inventory.h"
#include "game/economy/VisualInventory.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"

namespace levelplay {

void BoosterUnlockState::MergeFromOther(const BoosterUnlockState& newest, const BoosterUnlockState*) {
    persistence::MergeLists(GrantedBoosters, newest.GrantedBoosters);
}

void BoosterUnlockModel::SetFreeBoostersGranted(const Booster& booster) {
    if (WereFreeBoostersGranted(booster)) return;
    state->GrantedBoosters.push_back(booster.Id());
    state.Save();
}

BoosterUnlockController::BoosterUnlockController(BoosterModel& model, BoosterUnlockModel& unlocks,
                                                 ConfigGetter<BoosterConfig> config,
                                                 economy::InventoryService& inventory,
                                                 economy::VisualInventory& visualInventory,
                                                 views::IViewPresentation& views, PlayFlowEvents& flows)
    : model(model),
      unlocks(unlocks),
      config(config),
      inventory(inventory),
      visualInventory(visualInventory),
      views(views) {
    flowCreated = On(flows.PlayFlowCreated, [this](CorePlayFlow& flow) {
        startViewShown =
            flow.StartViewInitializedHook.Register([this](LevelProxy, bool) { return CheckForNewBoosterUnlocks(); });
    });
}

void BoostersUnlockedViewCustomLayoutProperties::Sort(std::vector<std::string>& boosterIds) const {
    const auto placeOf = [](auto& rule, const std::string& id) {
        return std::ranges::find(rule.Priority, id) - rule.Priority.begin();
    };
    for (auto& rule : priorityPlacementRules) {
        const auto isNamed = [&](auto& id) { return placeOf(rule, id) < std::ssize(rule.Priority); };
        if (rule.NumberOfElements != std::ssize(boosterIds) || !std::ranges::all_of(boosterIds, isNamed)) continue;
        return void(std::ranges::sort(boosterIds, {}, [&](auto& id) { return placeOf(rule, id); }));
    }
}

float BoostersUnlockedViewCustomLayoutProperties::HeightOf(size_t place, size_t count) const {
    float height = 0;
    const auto rule =
        std::ranges::find(heightOffsetRules, static_cast<int>(count), &HeightOffsetRules::NumberOfElements);
    if (rule != heightOffsetRules.end())
        for (auto& offset : rule->Offset)
            if (offset.ChildIndex == static_cast<int>(place)) height += offset.HeightOffsetY;
    return height;
}

// One after the other; those that start a level may come together.
Routine<> BoosterUnlockController::CheckForNewBoosterUnlocks() {
    const bool together = config->ShowConsolidatedBoosterUnlockViewForMultipleBoostersUnlockingSimultaneously;
    std::vector<std::vector<std::string>> presentations(together ? 1 : 0);
    for (auto& booster : model.Boosters()) {
        if (!booster->IsUnlocked() || unlocks.WereFreeBoostersGranted(*booster)) continue;
        if (together && booster->MetaData.preGame)
            presentations.front().push_back(booster->Id());
        else
            presentations.push_back({booster->Id()});
    }
    std::erase_if(presentations, [](auto& ids) { return ids.empty(); });
    for (auto& ids : presentations) co_await UnlockAndGrant(ids);
}

Routine<> BoosterUnlockController::UnlockAndGrant(std::vector<std::string> boosterIds) {
    Handle<views::UIView> shown;
    Event<>* clicked;
    if (boosterIds.size() == 1) {
        auto& view = Create<BoosterUnlockedView>("Boosters/BoosterUnlockedView");
        const auto& item = model.Find(boosterIds[0])->MetaData;
        view.nameLabel->SetText(L::Get(item.Title));
        view.descriptionLabel->SetText(L::Get(item.Description));
        view.amountLabel->SetText(fmt::format("x{}", config->GetUnlockAmount(item.Id())));
        view.sprite->SetSprite(item.IconSpriteName);
        clicked = &view.Clicked;
        shown = &view;
    } else {
        auto& view = Create<BoostersUnlockedView>("Boosters/BoostersUnlockedView");
        const auto layout = engine::Resources::Load<BoostersUnlockedViewCustomLayoutProperties>(
            "Boosters/BoostersUnlockedViewCustomLayoutProperties");
        if (layout) layout->Sort(boosterIds);
        for (size_t place = 0; auto& id : boosterIds) {
            auto& item = view.itemTemplate->Create<BoosterInBoostersUnlockedView>(&view.gridLayout->GetObject());
            item.GetObject().SetLayerBelow(view.GetObject().layer);
            item.amountLabel->SetText(fmt::format("x{}", config->GetUnlockAmount(id)));
            item.sprite->SetSprite(model.Find(id)->MetaData.IconSpriteName);
            const float height = layout ? layout->HeightOf(place++, boosterIds.size()) : 0;
            for (auto& part : item.GetObject().Children())
                part->transform.SetLocalPosition(part->transform.LocalPosition() + Vec3(0, height, 0));
        }
        view.gridLayout->MarkNeedsLayout();
        clicked = &view.Clicked;
        shown = &view;
    }
    views::ScopedView closed(shown);
    if (!co_await views::Ask<bool>(views, *shown, views::Closes::ByCaller, {{*clicked, true}}))
        co_return;  // it comes again with the next level

    ui::InputLock locked;
    auto animator = visualInventory.CreateAnimator();
    for (auto& id : boosterIds) {
        if (unlocks.WereFreeBoostersGranted(*model.Find(id)))
            continue;  // on his other phone, while he was reading this
        inventory.Add(id, config->GetUnlockAmount(id), "UnlockGrant");
        unlocks.SetFreeBoostersGranted(*model.Find(id));
    }
    const Vec3 place = shown->GetObject().transform.Position();
    if (!shown->IsClosing()) shown->Close();
    co_await animator->Animate([place](auto&) { return place; });
}

}  // namespace levelplay
