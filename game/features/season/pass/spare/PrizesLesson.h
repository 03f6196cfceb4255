#pragma once

// For a lesson that leads through all great prizes of the season, names it, and goes on by itself. The present lesson shows the
// first prize only, and has the season's name from its model. These stand beside the parts of a step that they fill:
//
//     area Step +TutorialStepContent +TutorialElementScroller +SeasonPassTutorialScrollerExtension
//               +TutorialCompleteStepOnTimeout +SeasonPassTutorialStepOnTimeoutExtension
//
//     TeachOfPrizes(tutorials, season);      // once: they know the season from here

#include "game/features/season/pass/Season.h"
#include "game/tutorials/spare/Completion.h"
#include "game/tutorials/spare/KeywordReplacer.h"
#include "game/tutorials/spare/Scroller.h"

namespace tutorials {
class Tutorials;
}

namespace features::season {

class COMPONENT() SeasonPassTutorialScrollerExtension : public engine::Component,
                                                        public tutorials::TutorialElementScroller::IExtension {
public:
    FIELD() std::string dataID = "SeasonPassTutorialScroller";
    FIELD() float timeBetweenScrolls = 0.8f;
    FIELD() float scrollDuration = 0.6f;
    FIELD() bool removeFirstSpecialItem = false;  // such as the picture of what the ticket opens
    Stages stages;

    std::string GetID() const override { return dataID; }
    std::vector<tutorials::TutorialScrollData> GetScrollDefinition() const override;
};

class COMPONENT() SeasonPassTutorialStepOnTimeoutExtension
    : public engine::Component,
      public tutorials::TutorialCompleteStepOnTimeout::IExtension {
public:
    FIELD() Handle<SeasonPassTutorialScrollerExtension> seasonPassTutorialScrollerExtension;
    float GetWaitTime() const override;  // until the list has been at the last prize
};

class COMPONENT() SeasonPassTutorialKeywordReplacerExtension
    : public engine::Component,
      public tutorials::TutorialElementKeywordReplacer::IExtension {
public:
    FIELD() std::string dataID = "SeasonPassTutorialKeywordReplacer";
    std::string seasonName;

    std::string GetID() const override { return dataID; }
    std::map<std::string, std::string> GetKeywordReplacements() const override { return {{"SeasonName", seasonName}}; }
};

void TeachOfPrizes(tutorials::Tutorials& tutorials, const SeasonPass& season);

}  // namespace features::season
