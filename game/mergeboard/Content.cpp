/*
 * Turns authored JSON into the pieces, the objectives and the first level. The files come from a
 * folder, with one for each chain, or packed, with all chains in one; both ways end in the same
 * MergeFiles. A file that isn't there is kept as empty JSON, and throws only when MergeContent
 * decodes it.
 */
#include "game/mergeboard/Content.h"

#include "engine/assets/Resources.h"
#include "engine/base/Files.h"

namespace mergeboard {

BoardData BoardPlan::ToBoardData() const {
    BoardData data;
    data.height = static_cast<int>(Rows.size());
    for (int y = data.height; const std::string& row : Rows) {
        // The first row is the top one: of three rows it gets y = 2, and the last one 0.
        --y;
        std::istringstream words(row);
        int x = 0;
        for (std::string word; words >> word; ++x) {
            std::string_view id = word;
            // Takes one sign off the front, so that #%Rose3 gives a crate, a web and Rose3 in the
            // same cell. The crate's sign has to stand first, as it is looked for first.
            auto cover = [&](char sign, const char* piece) {
                if (!id.starts_with(sign)) return;
                id.remove_prefix(1);
                data.pieces.push_back({x, y, piece});
            };
            cover('#', PieceDefinition::CratePiece);
            cover('%', PieceDefinition::WebPiece);
            // A sign by itself, or with a dot behind it, leaves a cover with nothing below.
            if (!id.empty() && id != ".") data.pieces.push_back({x, y, std::string(id)});
        }
        data.width = std::max(data.width, x);
    }
    return data;
}

// ---- Files ----

static MergeFile ReadFile(const std::string& path, const std::optional<std::string>& text) {
    return {path, text ? engine::Json::Parse(*text, path) : engine::Json()};
}

MergeFiles MergeFiles::FromFolder(const std::string& path) {
    const auto read = [&](const std::string& name) {
        const std::string file = path + "/" + name;
        return ReadFile(file, engine::Files::Read(file));
    };
    MergeFiles files{{}, read("Objectives.json"), read("Board.json")};
    for (auto& name : engine::Files::List(path + "/Pieces.list", "*.json"))
        files.Chains[name.substr(0, name.rfind('.'))] = read("Pieces.list/" + name);
    return files;
}

MergeFiles MergeFiles::Read(const std::function<std::optional<std::string>(std::string_view path)>& read) {
    const auto readPacked = [&](const char* path) { return ReadFile(std::string(path) + ".json", read(path)); };
    MergeFiles files{{}, readPacked(Packed[1]), readPacked(Packed[2])};
    const MergeFile pieces = readPacked(Packed[0]);
    // Each chain keeps the path of the packed file, so that messages name the file it came from.
    for (auto& [name, chain] : pieces.Content.Entries()) files.Chains[name] = {pieces.Path, chain};
    return files;
}

// ---- Content ----

template <class T> static T Decode(const MergeFile& file) {
    if (!file.Content.IsObject()) throw std::runtime_error(file.Path + " can't be read");
    return JsonSerializer::FromJson<T>(file.Content);
}

static std::map<std::string, PieceChain> DecodeChains(const MergeFiles& files) {
    std::map<std::string, PieceChain> chains;
    for (auto& [name, file] : files.Chains) chains[name] = Decode<PieceChain>(file);
    return chains;
}

MergeContent::MergeContent(const MergeFiles& files)
    : Pieces(DecodeChains(files)), Objectives(Decode<ObjectivesDefinitions>(files.Objectives)) {
    Objectives.Check(Pieces);
    const auto plan = Decode<BoardPlan>(files.Board);
    Level.BoardData = plan.ToBoardData();
    for (auto& piece : Level.BoardData.pieces) Pieces.Get(piece.id);
    LevelGuid = plan.Guid;
}

MergeContent MergeContent::FromResources() {
    return MergeContent(
        MergeFiles::Read([](std::string_view path) { return engine::Resources::ReadFile(path, ".json"); }));
}

}  // namespace mergeboard
