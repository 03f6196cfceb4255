/*
 * Fills a scrolling list with the levels of a collection and reports the one that is tapped.
 * LevelTestingView::Initialize gives the list a count and a callback; for a cell and index the
 * callback builds the level, lets LevelTestingItem draw it and connects its tap to chosen.
 */
#include "game/devtools/spare/LevelTesting.h"

#include "game/foundation/Texts.h"
#include "game/match3/Level.h"

namespace devtools {

void LevelTestingItem::Initialize(const levelplay::LevelProxy& level) const {
    constexpr int mostCharacters = 20;
    const engine::Color orange{1, 0.6f, 0, 1}, green{0, 1, 0, 1};
    title->SetText(level.IsValid() ? foundation::Shortened(level.LevelAssetName(), mostCharacters) : "");
    const bool isGroup = std::holds_alternative<levelplay::GateMetaData>(level.MetaData());
    levelNumber->SetText(level.IsValid() && !isGroup ? std::to_string(level.HumanNumber()) : "");
    const bool isHard = level.IsValid() && level.Difficulty() == match3::LevelDifficulty::Hard;
    // A group's own colour goes before difficulty; an invalid level that is no group comes out
    // green.
    icon->SetColor(isGroup ? collectionColor : isHard ? orange : green);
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
                                        // Cells are reused, so assigning here replaces the cell's
                                        // earlier subscription; otherwise one tap would also
                                        // report levels it showed before.
                                        clicks[&cell] = engine::On(item.Clicked, [chosen, level] { chosen(level); });
                                    });
}

}  // namespace devtools
