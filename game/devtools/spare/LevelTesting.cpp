#include "game/devtools/spare/LevelTesting.h"

#include "engine/base/Text.h"

namespace devtools {

void LevelTestingItem::Initialize(const levelplay::LevelProxy& level) const {
    constexpr int mostCharacters = 20;
    const engine::Color orange{1, 0.6f, 0, 1}, green{0, 1, 0, 1};
    const std::string name = level.IsValid() ? level.LevelAssetName() : "";
    const std::string shortened = engine::FirstCharacters(name, mostCharacters);
    title->SetText(shortened == name ? name : shortened + "...");
    levelNumber->SetText(level.IsValid() ? std::to_string(level.HumanNumber()) : "");
    const bool isHard = level.IsValid() && levelplay::ToString(level.Difficulty()) == "Hard";
    icon->SetColor(isHard ? orange : green);
}

void LevelTestingView::Initialize(const std::string& collection,
                                  std::function<void(const levelplay::LevelProxy&)> chosen) {
    title->SetText(fmt::format("Level Testing ({})", collection));
    const auto count = levelplay::LevelDatabaseCollection::Get(collection).levelStubs.size();
    itemVirtualList->InitializeList(*cellTemplate, static_cast<int>(count),
                                    [this, collection, chosen](int index, engine::Object& cell) {
                                        const levelplay::LevelProxy level(collection, index);
                                        auto& item = *cell.Get<LevelTestingItem>();
                                        item.Initialize(level);
                                        clicks[&cell] = engine::On(item.Clicked, [chosen, level] { chosen(level); });
                                    });
}

}  // namespace devtools
