#pragma once

// Asks the player once, when the map is quiet, and thanks him if he has answered all of it.

#include "game/analytics/Events.h"
#include "game/feature/RewardGiver.h"
#include "game/features/games/survey/SurveyViews.h"
#include "game/liveops/LiveFeature.h"
#include "game/liveops/Placements.h"

namespace features::survey {

using namespace liveops;

struct CONFIG("Survey") REQUIREALL SurveyConfig {
    KEY("Enabled") bool Enabled = false;
};

// Sent when user completes a survey
struct EVENT("surveyResult") SurveyResultEvent {
    std::string SurveyId;       // Id of the feature, same as feature Instance Id
    std::string SurveyName;     // Name of the survey, specified in the scheduled feature
    std::string SurveyAnswers;  // A json string containing all the question/answers pairs
    bool IsComplete = false;    // True if user completed the survey, false if he/she closed one of the question views
};

struct SurveySystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        FeatureManager& features;
        Placements& placements;
        views::IViewPresentation& views;
        RewardGiver& rewards;
        analytics::IAnalytics& analytics;
    } needs;
    const ConfigGetter<SurveyConfig> config = needs.configuration.GetConfiguration<SurveyConfig>();
    LiveFeature<SurveyMetaData> event{
        needs.features, {.type = "survey", .metaVersion = 2, .removed = Removed::RunsOut, .enabled = [this] {
                             return config->Enabled;
                         }}};
    NoBreakPopUp popUp{needs.placements, "SurveyPlacement", Turn::Someday, [this](auto& views) { return Run(views); }};

private:
    Routine<> Run(PlacementViewMediator& views);
    // Both: none or false if the game has closed it.
    Routine<std::optional<bool>> Introduce(PlacementViewMediator& views, std::string title, std::string words);
    Routine<bool> ShowPages(std::shared_ptr<SurveyRun> run);
};

}  // namespace features::survey
