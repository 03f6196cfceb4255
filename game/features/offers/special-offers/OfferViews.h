#pragma once

// What the player sees of a special offer. The service may colour each of its texts.

#include "game/foundation/Schema.h"
#include "game/views/View.h"

namespace economy {
class InventoryService;
class RewardGrid;
struct ItemAmount;
}  // namespace economy
namespace views {
class TimerWithLabel;
}

namespace features::offers {

using namespace economy;

struct LabelConfig {
    KEY("OverrideColor") REQUIRED TITLE("Override Color?") GRIDCOLUMNS(6) bool OverrideColor = false;
    KEY("LabelColor") REQUIRED TITLE("Label Color") GRIDCOLUMNS(6) engine::Color LabelColor;
    KEY("OverrideStrokeColor") REQUIRED TITLE("Override Stroke Color?") GRIDCOLUMNS(6) bool OverrideStrokeColor = false;
    KEY("StrokeColor") REQUIRED TITLE("Stroke Color") GRIDCOLUMNS(6) engine::Color StrokeColor;
    KEY("EnableShadow") REQUIRED TITLE("Enable Shadow") bool EnableShadow = false;

    // An empty text hides the label.
    void Show(ui::UILabel& label, const std::string& text) const;
    void Colour(ui::UILabel& label) const;
};

// A coin says what it is: "12 500" and not "x12 500".
void NameCoinsPlainly(const RewardGrid& grid);

// Smaller if there are more than `fitting`.
void ShowInOneRow(RewardGrid& row, const InventoryService& inventory, const std::vector<ItemAmount>& items,
                  size_t fitting);

// An offer's goods: coins stand out, all else is in a grid.
class COMPONENT() RewardLayout : public engine::Component {
public:
    FIELD(0) Handle<RewardGrid> grid;
    FIELD(0) Handle<ui::UILabel> coins;
    static RewardLayout& Create(const InventoryService& inventory, const std::vector<ItemAmount>& rewards,
                                engine::Object& parent);
};

class COMPONENT() SpecialOfferView : public views::UIView {
public:
    FIELD() Handle<ui::UITextureQuad> texture;
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<views::TimerWithLabel> timeLeft;
    FIELD() Handle<engine::Object> priceReduction;
    FIELD() Handle<ui::UILabel> priceReductionLabel;
    FIELD() Handle<engine::Object> rewardLayoutPivot;
    FIELD() Handle<ui::UILabel> priceOld;
    FIELD() Handle<ui::UILabel> priceNew;
    FIELD(0) Handle<ui::UILabel> buyNow;   // none if the price is on the button
    FIELD(0) Handle<engine::Object> sale;  // stands beside the price, or in the middle if there is none
    FIELD() Handle<engine::Object> purchaseCounter;
    FIELD() Handle<ui::UILabel> purchasesLeft;
    FIELD() Handle<engine::Object> dismissButton;
    BUTTON(AcceptClicked) Event<> Accepted;
    BUTTON(DismissClicked) Event<> Dismissed;
};

}  // namespace features::offers
