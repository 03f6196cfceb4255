#include "game/economy/QuickRewards.h"

#include "engine/assets/Resources.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"
#include "game/views/UIController.h"

namespace economy {

const UISpriteItemVisualInfo* ItemVisualInfoUISpriteDatabase::GetItemInfo(const std::string& itemName) const {
    const auto found = std::ranges::find(uiSpriteItemInfos, itemName, &UISpriteItemVisualInfo::itemName);
    return found == uiSpriteItemInfos.end() ? nullptr : &*found;
}

const UISpriteItemVisualInfo* QuickRewards::Find(const std::string& item) const {
    for (auto& database : databases)
        if (auto* info = database ? database->GetItemInfo(item) : nullptr) return info;
    return nullptr;
}

void QuickRewards::SetVisual(ui::UISprite& sprite, const std::string& item) const {
    auto* info = Find(item);
    if (!info) return SetSpriteForItem(inventory, sprite, item);
    sprite.SetAtlas(info->atlas);
    sprite.SetSprite(info->spriteName);
}

std::string QuickRewards::GetRewardAmountText(const ItemAmount& item) const {
    auto* info = Find(item.ItemId);
    if (!info) return GetFormattedQuantity(inventory, item);
    return info->shouldFormatAsUnlimited ? L::FormatSecondsAsColumnSeparated(item.Amount, "", DetailedHoursFormatting)
                                         : L::Format("x{0}", L::FormatNumber(item.Amount));
}

void QuickRewards::Spawn(ItemAmount item, Vec3 position, std::optional<int> layer) {
    FiberCtrl::Pool.Run(Show(std::move(item), position, layer), true);
}

Routine<> QuickRewards::Show(ItemAmount item, Vec3 position, std::optional<int> layer) {
    auto source = engine::Resources::Load<engine::Template>("QuickRewardUISpriteEffect");
    if (!source) co_return;
    Handle<QuickRewardUISpriteEffect> effect = &source->Create<QuickRewardUISpriteEffect>();
    OnExit gone{[&] {
        if (effect) effect->GetObject().Destroy();
    }};
    auto* top = views.TopView();
    effect->GetObject().SetLayerBelow(layer.value_or(top ? top->GetObject().layer : 0));
    effect->GetTransform().SetPosition(position + Vec3(effect->Offset, 0));
    const auto* info = Find(item.ItemId);
    const bool isPicture = effect->picture && info && info->texture;
    if (effect->icon) effect->icon->GetObject().SetActive(!isPicture);
    if (effect->picture) effect->picture->GetObject().SetActive(isPicture);
    if (isPicture)
        effect->picture->SetTexture(info->texture);
    else if (effect->icon)
        SetVisual(*effect->icon, item.ItemId);
    if (effect->amount) effect->amount->SetText(GetRewardAmountText(item));
    const auto fade = [effect](float alpha) {
        if (!effect) return;
        if (effect->icon) effect->icon->SetAlpha(alpha);
        if (effect->picture) effect->picture->SetAlpha(alpha);
        if (effect->amount) effect->amount->SetAlpha(alpha);
    };
    co_await FiberHelper::RunParallel(
        FiberAnimation::ScaleTransform(effect->pivot, Vec3(0), Vec3(1), effect->scaleCurve, effect->scaleDuration),
        FiberAnimation::MoveLocalTransform(effect->pivot, Vec3(0), {0, effect->rise, 0}, effect->translateCurve,
                                           effect->translateDuration),
        FiberAnimation::Animate(effect->translateDuration, effect->fadeOutCurve, fade));
}

}  // namespace economy
