#include "game/audio/InterfaceSounds.h"

#include "game/economy/Inventory.h"
#include "game/views/Progress.h"
#include "game/views/UIController.h"

namespace audio {

template <class Override> static void PlayFor(const Object& object, const std::string& usual) {
    auto* other = object.Get<Override>();
    if (const std::string sound = other ? other->soundAsset : usual; !sound.empty()) Sounds::Play(sound);
}

// What comes and goes behind a loading screen, such as a level, makes no sound of its own.
static bool IsSeenToMove(const views::UIView& view) {
    return view.BlockOtherViews &&
           (view.GetViewLayerAnimation() || view.GetObject().FindBelow<views::UIViewAnimator>());
}

InterfaceSounds::InterfaceSounds(views::UIController& views, economy::InventoryService& inventory,
                                 economy::VisualInventory& visualInventory, Handle<AudioDatabase> database) {
    clicked = On(ui::UIButton::AnyClicked, [database](ui::UIButton& button) {
        PlayFor<OverrideButtonClickedSound>(button.GetObject(), database->defaultButtonClick);
    });
    filling = On(views::AnimatedProgressBar::AnyFills, [this](float part) {
        constexpr float step = 0.1f;  // of the way, for each note
        if (part == 0) scale.Restart(), nextNote = 0;
        if (part < nextNote) return;
        scale.PlaySequential();
        nextNote += step;
    });
    created = On(views.ViewCreated, [database](views::UIView& view) {
        PlayFor<OverrideViewCreatedSound>(view.GetObject(), IsSeenToMove(view) ? database->viewSlideIn : "");
    });
    disappearing = On(views.ViewWillDisappear, [database](views::UIView& view) {
        PlayFor<OverrideViewDestroyedSound>(view.GetObject(), IsSeenToMove(view) ? database->viewSlideOut : "");
    });
    using enum AudioDatabase::InventoryItemSoundType;
    const auto play = [database](const std::string& item, AudioDatabase::InventoryItemSoundType type) {
        const std::string& sound = database->GetInventoryAudio(item, type);
        if (!sound.empty()) Sounds::Play(sound);
    };
    started = On(visualInventory.AnimationStarted, [play](const std::string& item, int from, int to) {
        play(item, to < from ? UsedItemStarted : ReceivedItemStarted);
    });
    // Each one that is received rings as it lands; what is spent has left when all of it has.
    landed = On(visualInventory.ItemLanded, [play](const std::string& item) { play(item, ReceivedItemCompleted); });
    ended = On(visualInventory.AnimationEnded, [play](const std::string& item, int from, int to) {
        if (to < from) play(item, UsedItemCompleted);
    });
    // Where no flight is prepared, what coins pay for leaves the counter at once.
    paid = On(inventory.InventoryChanged, [play, &inventory, &visualInventory](const economy::ItemChangeInfo& change) {
        const std::string coin = economy::InventoryItem::Coin;
        if (change.Item == coin && change.ChangeByAmount < 0 &&
            visualInventory.GetVisualAmount(coin) == inventory.GetAmount(coin))
            play(coin, UsedItemStarted);
    });
}

}  // namespace audio
