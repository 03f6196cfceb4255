#include "game/match3/spare/LevelEditor.h"

namespace match3 {

EntityTemplateDatabase LevelEditorSettings::PieceDatabase(EntityTemplateDatabase pieces) const {
    for (auto& [id, json] : std::views::reverse(substituteTemplates)) pieces.AddPiece(id, json);
    return pieces;
}

}  // namespace match3
