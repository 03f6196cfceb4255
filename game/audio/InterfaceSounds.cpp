#include "game/audio/InterfaceSounds.h"

namespace audio {

template <class Override> static void PlayFor(const Object& object, const char* usual) {
    auto* other = object.Get<Override>();
    if (const std::string sound = other ? other->soundAsset : usual; !sound.empty()) Sounds::Play(sound);
}

InterfaceSounds::InterfaceSounds(views::UIController& views, economy::VisualInventory& inventory) {
    clicked = On(ui::UIButton::AnyClicked,
                 [](ui::UIButton& button) { PlayFor<OverrideButtonClickedSound>(button.GetObject(), "Button"); });
    created = On(views.ViewCreated, [](views::UIView& view) {
        if (view.BlockOtherViews) PlayFor<OverrideViewCreatedSound>(view.GetObject(), "ViewOpen");
    });
    disappearing = On(views.ViewWillDisappear, [](views::UIView& view) {
        if (view.BlockOtherViews) PlayFor<OverrideViewDestroyedSound>(view.GetObject(), "ViewClose");
    });
    landed = On(inventory.ItemLanded, [](const std::string& item) {
        using economy::InventoryItem;
        Sounds::Play(item == InventoryItem::Coin   ? "Coin"
                     : item == InventoryItem::Life ? "Life"
                     : item == InventoryItem::Star ? "Star3"
                                                   : "Count");
    });
}

}  // namespace audio
