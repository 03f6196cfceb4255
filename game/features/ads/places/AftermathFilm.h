#pragma once

// After a win a film multiplies its coins. By how much, the player decides himself: a pointer runs over a dial until he stops it.
// The configuration has three multipliers for that, or leaves it to luck among any number. Without them there is no dial, and a
// film doubles the coins. Amounts are tenths: 15 is x1.5.

#include "engine/scene/Curve.h"
#include "game/economy/Inventory.h"
#include "game/features/ads/films/FilmGifts.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelResult.h"
#include "game/ui/Label.h"

namespace features::ads {

class COMPONENT() AdsRewardWidget : public engine::Component {
public:
    struct Field {
        FIELD() Handle<ui::UIElement> area;
        FIELD() Handle<ui::UILabel> label;
        FIELD() int tier = 0;  // the lowest multiplier is 0
    };
    FIELD() Handle<Object> dial;
    FIELD() std::vector<Field> fields;  // from left to right, without a gap
    FIELD() Handle<Object> pointer;
    FIELD() float loopDuration = 1.7f;  // of its way there and back
    FIELD() Handle<Object> button;
    FIELD() Handle<ui::UILabel> buttonLabel;
    FIELD() Handle<ui::UILabel> won;
    FIELD() engine::Curve wonCurve;  // its size as it comes; the widget comes the same way
    BUTTON(OnWatchFilm) Event<> Pressed;

    void Initialize(const std::vector<std::string>& multipliers);  // rising; a single one is on the button
    size_t Stop();                                                 // tells the tier under the pointer
    Routine<> StopAt(int tier, std::string multiplier);            // which may be none of those on the dial
    Routine<> ShowWon(const std::string& multiplier);
    void Hide() const;

protected:
    void Update() override;

private:
    const Field& FieldAt(float x) const;
    void ShowChosen();  // the field that it has stopped at
    Fiber arriving, hop;
    float PointerAt(float time) const;
    float shownFor = 0;
    float ticksUntil = 4;  // after that it goes on in silence: he may have put the phone down
    bool isRunning = false;
};

class AftermathFilm {
public:
    struct Services {
        Films& films;
        FilmGifts& gifts;
        InventoryService& inventory;
        levelplay::LevelResults& results;
        levelplay::LevelPlaces& places;
    };
    explicit AftermathFilm(Services services);
    static constexpr auto Place = "Aftermath";
    bool IsOffered() const { return offered && offered->button->IsActive(); }

private:
    bool IsThere();
    void Prepare();
    bool IsLuck() const;
    void Offer(AdsRewardWidget& widget);
    Routine<ItemAmount> Choose(AdsRewardWidget& widget) const;
    Routine<> Watch(Handle<AdsRewardWidget> widget);

    const Services services;
    int coins = 0;  // of the level; 0 if no film belongs to it
    bool isPrepared = false;
    std::vector<WeightedAdRewardData> multipliers;  // rising; none: no film is offered for it
    Handle<AdsRewardWidget> offered;
    On decided, pressed, wentOn;
    levelplay::AroundLevel around;
    Fiber claiming;
};

}  // namespace features::ads
