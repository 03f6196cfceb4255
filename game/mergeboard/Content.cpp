#include "game/mergeboard/Content.h"

#include <fstream>

#include "engine/assets/Resources.h"

namespace mergeboard {

BoardData BoardPlan::ToBoardData() const {
    BoardData data;
    data.height = static_cast<int>(Rows.size());
    for (int y = data.height; const std::string& row : Rows) {
        --y;
        std::istringstream words(row);
        int x = 0;
        for (std::string word; words >> word; ++x) {
            std::string_view id = word;
            auto cover = [&](char sign, const char* piece) {
                if (!id.starts_with(sign)) return;
                id.remove_prefix(1);
                data.pieces.push_back({x, y, piece});
            };
            cover('#', PieceDefinition::CratePiece);
            cover('%', PieceDefinition::WebPiece);
            if (!id.empty() && id != ".") data.pieces.push_back({x, y, std::string(id)});
        }
        data.width = std::max(data.width, x);
    }
    return data;
}

template <class T> static T Read(const std::string& text, const char* what) {
    auto read = JsonSerializer::Decode<T>(text);
    if (!read) throw std::runtime_error(fmt::format("The merge board's {} can't be read", what));
    return std::move(*read);
}

MergeContent::MergeContent(std::map<std::string, PieceChain> pieces, const std::string& objectives,
                           const std::string& board)
    : Pieces(std::move(pieces)), Objectives(Read<ObjectivesDefinitions>(objectives, "objectives")) {
    Objectives.Check(Pieces);
    const auto plan = Read<BoardPlan>(board, "board");
    Level.BoardData = plan.ToBoardData();
    for (auto& piece : Level.BoardData.pieces) Pieces.Get(piece.id);
    LevelGuid = plan.Guid;
}

MergeContent MergeContent::FromFolder(const std::string& path) {
    auto read = [&](const char* name) {
        std::ifstream file(path + name, std::ios::binary);
        if (!file) throw std::runtime_error("can't read " + path + name);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    return {PieceSet::ReadFolder(path + "/Pieces.list"), read("/Objectives.json"), read("/Board.json")};
}

MergeContent MergeContent::FromResources() {
    auto read = [](const char* path) { return engine::Resources::ReadFile(path, ".json").value_or(""); };
    return {Read<std::map<std::string, PieceChain>>(read("MergeBoard/Pieces"), "pieces"), read("MergeBoard/Objectives"),
            read("MergeBoard/Board")};
}

}  // namespace mergeboard
