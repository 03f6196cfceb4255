#pragma once

// Plays one level over and over, for whoever is making it: garden --level FILE. No map, no lives, no progress. It is as its file
// is each time it begins, and "again" in the console begins it at once.

#include "game/levelplay/PlayFlow.h"
#include "game/levelplay/PlayLevel.h"

namespace levelplay {

class RpgModel;

// Refuses a file that can't be played as meant, and says why.
std::unique_ptr<match3::Level> ReadLevelFile(const std::string& path);

class TestPlayFlowContext : public IPlayFlowContext {
public:
    std::string Identifier() const override { return "LevelEditor"; }
    bool ConsumesNormalLives() const override { return false; }
    bool AllowRetries() const override { return true; }
    bool SkipLevelStartView() const override { return false; }
    Routine<PostLevelPlayedAction> ShowVictoryScreenAndChooseAction(LevelAttempt&) override {
        co_return PostLevelPlayedAction::Exit;
    }
    std::string GetLevelDescriptionForEndUser() const override { return ""; }
};

// Whom one has chosen for the last level on trial, he helps in the next one as well. Nothing else is kept of a trial.
class CharacterOnTrial {
public:
    explicit CharacterOnTrial(RpgModel& model);

private:
    On changed;
};

class TestLevelBoot {
public:
    static inline Event<const match3::Level&> LevelStarted;
    static inline Event<const LevelPlayedInfo&> LevelPlayed;

    // A level that is won or lost begins again. If its file has got faults meanwhile, the log names them, and it stays as it
    // was. Ends when the player leaves it.
    static Routine<> Logic(std::string file, PlayLevelFactory& playLevels, views::IViewPresentation& views);
};

COMMAND("again", "Begins the level on trial anew", "closes the console") std::string BeginLevelAgain();

}  // namespace levelplay
