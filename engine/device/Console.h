#pragma once

// Commands as text: every free function with the mark COMMAND, with its parameters as words.
//
//     COMMAND("coins", "Adds coins: coins AMOUNT") std::string AddCoins(int amount);      // in any header
//     std::string answer = Console::Run("coins 100");
//
// A command may also name services of the running game, which are no words of its line:
//
//     COMMAND("item", "Adds to what the player has: item NAME AMOUNT")
//     std::string ChangeItem(InventoryService& inventory, const std::string& item, int amount);
//
// A parameter says which values there are, by the same lists as for editors (engine/types/Marks.h): the console completes them,
// and names them to who has taken another one.
//
//     COMMAND("item", "…") std::string ChangeItem(InventoryService& inventory, SCHEMAENUM("InventoryItems") const std::string& item, …
//
// A parameter with a default may be left out. It is then empty, whatever that default is: where 0 or "" means something else,
// it is a std::optional.
//
// Words with blanks stand in quotes, a JSON object stands as it is. What a command returns is its answer; what it throws is
// the error.
// A running game can also be asked from outside, once it listens:   garden --ask "coins 100"

#include "engine/types/Type.h"

namespace engine {

class Console {
public:
    static inline std::function<void*(const Type&)> FindService;  // of the game that runs; none if it has no such

    static std::string Run(std::string_view line);    // throws for an unknown command, and what the command throws
    static std::vector<std::string> Names();          // sorted
    static const Mark* Find(std::string_view name);   // the COMMAND of that name; or none
    static std::string Quote(std::string_view word);  // so that Run reads it as one word of one line
    // The line, with its last word as far as it is certain, and what that may become if there are several.
    struct Completion {
        std::string line;
        std::vector<std::string> choices;
    };
    static Completion Complete(const std::string& line);

    // Answers lines that come over a local socket which only this user may open, between frames. False if another game
    // is there already. Where no socket can be made, nobody can ask, and that is all.
    static bool Listen(const std::string& path);
    // None: nobody listens. Whoever is silent for that many seconds is taken for frozen, and the answer says so.
    static std::optional<std::string> Ask(const std::string& path, const std::string& line, int patience = 60);
};

std::string ValueText(const Type& type, const void* value);

}  // namespace engine
