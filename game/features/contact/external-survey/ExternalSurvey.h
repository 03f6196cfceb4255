#pragma once

// Invites the player to a survey on the web, and thanks him with a reward once he has opened it. The service says when
// there is one, and where.

#include "game/feature/RewardGiver.h"
#include "game/home/MapIdle.h"
#include "game/liveops/FeatureHandler.h"
#include "game/platform/Install.h"

namespace features::external_survey {

using namespace liveops;

struct CONFIG("ExternalSurvey") SurveyConfig {
    KEY("Enabled") bool Enabled = false;
};

struct Survey {
    KEY("Items") std::vector<ItemAmount> Reward;
    KEY("URL") std::string URL;
};
struct SurveyMetaData : FeatureMetaData {
    KEY("SurveyData") Survey SurveyData;
};

enum class InvitationResult { Yes = 0, No = 1, DoNotAskAgain = 2 };
struct SurveyInstanceCustomData : FeatureInstanceCustomData {
    KEY("vs") bool ViewedSurvey = false;
    KEY("ir") InvitationResult Invitation = InvitationResult::Yes;  // the latest answer
};
struct SurveyTypeCustomData : FeatureTypeCustomData {
    KEY("dnnsa") bool DoNotShowAgain = false;
};

struct EVENT("externalSurveyResult") ExternalSurveyResultEvent : analytics::BasicEvent {
    std::string SurveyId;
    bool IsComplete = false;  // the game can't see what happens in the browser
};

class COMPONENT() SurveyInvitationView : public views::UIView {
public:
    BUTTON(Yes) Event<> YesClicked;
    BUTTON(No) Event<> NoClicked;
    BUTTON(Never) Event<> DoNotAskClicked;
    BUTTON(Close) Event<> CloseClicked;
};

class SurveyFeatureHandler : public FeatureHandler<SurveyMetaData, SurveyInstanceCustomData, SurveyTypeCustomData> {
public:
    explicit SurveyFeatureHandler(FeatureManager& manager)
        : FeatureHandler(manager, {.type = "external-survey", .metaVersion = 2, .removed = Removed::RunsOut}) {}
};

class SurveyActivation : public FeatureActivation<SurveyFeatureHandler> {
public:
    SurveyActivation(SurveyFeatureHandler& handler, ConfigGetter<SurveyConfig> config)
        : FeatureActivation(handler), config(config) {}
    bool FeatureEnabled() const override { return config->Enabled; }

protected:
    Conditions Requirements(const SurveyMetaData&) const override {
        return Conditions({{"MayAsk", [this] { return !handler.Type().DoNotShowAgain; }}});
    }

private:
    const ConfigGetter<SurveyConfig> config;
};

struct ExternalSurvey : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        ConfigurationService& configuration;
        home::MapIdleHandler& map;
        Placements& placements;
        RewardGiver& rewards;
        platform::InstallId& installId;
        analytics::IAnalytics& analytics;
    } needs;
    SurveyFeatureHandler handler{needs.features};
    SurveyActivation activation{handler, needs.configuration.GetConfiguration<SurveyConfig>()};
    On atMap{needs.map.MapReturned, [this] { activation.EndOrBegin(); }};
    NoBreakPopUp popUp{needs.placements, "ExternalSurveyPlacement", Turn::Someday,
                       [this](auto& views) { return Run(views); }};

private:
    Routine<> Run(PlacementViewMediator& views);
    Routine<InvitationResult> Invite(PlacementViewMediator& views);
    Routine<> Visit(std::string url);
    Routine<> HandleSurveyEnded();
};

}  // namespace features::external_survey
