#pragma once

#include "engine/base/Clock.h"
#include "game/feature/MapButton.h"
#include "game/feature/RewardGiver.h"
#include "game/persistence/Saved.h"
#include "game/ui/Element.h"
#include "game/views/Presentation.h"

namespace features::test_gift {

struct RECORD("testGift") GiftState {
    KEY("d") int64_t LastDay = 0;
    void MergeFromOther(const GiftState& newest, const GiftState*) { LastDay = std::max(LastDay, newest.LastDay); }
};

class COMPONENT() GiftView : public views::UIView {
public:
    BUTTON(Taken) Event<> Taken;
};

// Ten coins a day.
struct GiftSystem : composition::SystemComposer {
    struct Needs {
        persistence::UserSettings& settings;
        RewardGiver& rewards;
        views::IViewPresentation& views;
        ButtonAreaRegistration& buttons;
    } needs;
    persistence::Saved<GiftState> state{needs.settings};
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::MainLevel,
                      .look = "Settings/SoundToggleButton",
                      .isThere = [this] { return Today() > state->LastDay; },
                      .clicked = [this] { return Show(); }}};

    static int64_t Today() { return engine::Clock::UtcMilliseconds() / 86'400'000; }
    Routine<> Show() {
        auto& object = engine::Object::Create("Gift");
        object.SetActive(false);
        object.Add<ui::UIElement>();
        auto& view = object.Add<GiftView>();
        if (!co_await views::Ask<bool>(needs.views, view, {{view.Taken, true}})) co_return;
        state->LastDay = Today();
        state.Save();
        co_await needs.rewards.Give({{InventoryItem::Coin, 10}}, "Gift");
    }
};

}  // namespace features::test_gift
