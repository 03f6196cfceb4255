#pragma once

// All that is authored for the merge board, from assets/resources/MergeBoard: the pieces, what people ask for, and the
// first board. Board.json shows it from above, a word for each cell: # is a crate, % a web over what follows, . is free.
//
//     {"guid": "…", "rows": ["#%Rose3 #Hive .", …]}

#include "game/mergeboard/MergeGame.h"

namespace mergeboard {

struct BoardPlan {
    KEY("guid") std::string Guid;  // saved boards belong to it: a new one begins anew
    KEY("rows") std::vector<std::string> Rows;
    BoardData ToBoardData() const;
};

// As it was written.
struct MergeFile {
    std::string Path;
    engine::Json Content;  // none: there is no such file
};
struct MergeFiles {
    std::map<std::string, MergeFile> Chains;
    MergeFile Objectives, Board;
    bool MayBeNewer = false;  // than the game: then they may say more than it knows

    static MergeFiles FromFolder(const std::string& path);  // for tools and tests
    // Packed, from the game's resources or a bundle, by their paths there.
    static MergeFiles Read(const std::function<std::optional<std::string>(std::string_view path)>& read);
    static constexpr std::array Packed{"MergeBoard/Pieces", "MergeBoard/Objectives", "MergeBoard/Board"};
    static constexpr auto Atlas = "Atlases/Merge";
    static constexpr auto Bundle = "MergeBoardEngineAssets";  // has all of these from a newer build
};

class MergeContent {
public:
    explicit MergeContent(const MergeFiles& files);  // throws what makes it useless
    static MergeContent FromFolder(const std::string& path) { return MergeContent(MergeFiles::FromFolder(path)); }
    static MergeContent FromResources();

    // What keeps the board from being played as meant, one line each, with file and place. The pictures are those of its
    // atlas, with a face for each person.
    static std::vector<std::string> Check(const MergeFiles& files, const std::set<std::string>& pictures);

    PieceSet Pieces;
    ObjectivesDefinitions Objectives;
    LevelData Level;
    std::string LevelGuid;
};

}  // namespace mergeboard
