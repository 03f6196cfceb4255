#pragma once

// Invites the player to a survey on the web, and thanks him with a reward once he has opened it. The service says when
// there is one, and where.

#include "game/feature/GiftsAtMap.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/LiveFeature.h"
#include "game/liveops/Placements.h"
#include "game/platform/Install.h"

namespace features::external_survey {

using namespace liveops;

struct CONFIG("ExternalSurvey") REQUIREALL SurveyConfig {
    DESCRIPTION("Whether or not the survey is enabled")
    KEY("Enabled") bool Enabled = false;
};

struct REQUIREALL Survey {
    KEY("Items") std::vector<ItemAmount> Reward;
    DESCRIPTION("URL of the survey")
    KEY("URL") std::string URL;
};
struct SCHEDULED("external-survey") TITLE("📊 External Survey") REQUIREALL SurveyMetaData : FeatureMetaData {
    DESCRIPTION("The survey data")
    KEY("SurveyData") Survey SurveyData;
};

enum class InvitationResult { Yes = 0, No = 1, DoNotAskAgain = 2 };
struct SurveyInstanceCustomData : FeatureInstanceCustomData {
    KEY("vs") bool ViewedSurvey = false;
    KEY("th") bool IsThanked = false;
    KEY("ir") InvitationResult Invitation = InvitationResult::Yes;  // the latest answer
    void MergeFromOther(const SurveyInstanceCustomData& newest, const SurveyInstanceCustomData*) {
        ViewedSurvey |= newest.ViewedSurvey;
        IsThanked |= newest.IsThanked;
        Invitation = std::max(Invitation, newest.Invitation);
    }
};
struct SurveyTypeCustomData : FeatureTypeCustomData {
    KEY("dnnsa") bool DoNotShowAgain = false;
    void MergeFromOther(const SurveyTypeCustomData& newest, const SurveyTypeCustomData*) {
        DoNotShowAgain |= newest.DoNotShowAgain;
    }
};

// Sent when user completes a survey
struct EVENT("externalSurveyResult") ExternalSurveyResultEvent : analytics::BasicEvent {
    std::string SurveyId;     // Id of the feature, same as feature Instance Id
    bool IsComplete = false;  // He has opened it: the game can't see what happens in the browser
};

class COMPONENT() SurveyInvitationView : public views::UIView {
public:
    BUTTON(Yes) Event<> YesClicked;
    BUTTON(No) Event<> NoClicked;
    BUTTON(Never) Event<> DoNotAskClicked;
    BUTTON(Close) Event<> CloseClicked;
};

struct ExternalSurvey : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        ConfigurationService& configuration;
        Placements& placements;
        RewardGiver& rewards;
        GiftsAtMap& gifts;
        platform::InstallId& installId;
        analytics::IAnalytics& analytics;
    } needs;
    const ConfigGetter<SurveyConfig> config = needs.configuration.GetConfiguration<SurveyConfig>();
    using SurveyEvent = LiveFeature<SurveyMetaData, SurveyInstanceCustomData, SurveyTypeCustomData>;
    SurveyEvent survey{needs.features,
                       {.type = "external-survey",
                        .metaVersion = 2,
                        .removed = Removed::RunsOut,
                        .enabled = [this] { return config->Enabled; },
                        .conditions = {{"MayAsk", [this] { return !survey.Always().DoNotShowAgain; }},
                                       {"HasAddress", [](auto& meta) { return !meta.SurveyData.URL.empty(); }}},
                        .ended = [this](auto& over) { HasEnded(over); }}};
    NoBreakPopUp popUp{needs.placements, "ExternalSurveyPlacement", Turn::Someday,
                       [this](auto& views) { return Run(views); }};
    std::map<std::string, std::string> parameters;  // that the page gets besides the player's id

private:
    bool MayInvite() const;
    Routine<> Run(PlacementViewMediator& views);
    Routine<std::optional<InvitationResult>> Invite(PlacementViewMediator& views);  // none: the game has closed it
    Routine<> Visit(std::string url);
    Routine<> HandleSurveyEnded();
    void HasEnded(const SurveyEvent::Ended& over);
};

}  // namespace features::external_survey
