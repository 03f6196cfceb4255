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

class MergeContent {
public:
    static MergeContent FromFolder(const std::string& path);  // for tools and tests
    static MergeContent FromResources();                      // for the game

    PieceSet Pieces;
    ObjectivesDefinitions Objectives;
    LevelData Level;
    std::string LevelGuid;

private:
    MergeContent(std::map<std::string, PieceChain> pieces, const std::string& objectives, const std::string& board);
};

}  // namespace mergeboard
