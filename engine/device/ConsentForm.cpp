// The form by which an outside service asks players what advertisers may do with their data, in the countries whose law
// wants that. It keeps the answer, in the words of the Transparency and Consent Framework, from run to run.
//
//   ConsentForm      update(underAge) load show; tells updated loaded closed, with {code, message} if that failed.
//                    status: unknown notRequired required obtained
//                    Outcomes of show: accepted, declined, a digit for each purpose, such as 1011, or failed; of the others
//                    failed. Whoever has a window is asked in one.
//   GoogleUserMessagingPlatformPlugin     getConsent, as a phone stores it

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/device/Kept.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "engine/device/Simulators.h"

namespace engine {

namespace {

constexpr size_t purposes = 11;

Kept<Json> kept("consent.json");

void Save(Json consent) {
    kept.Get() = std::move(consent);
    kept.Save();
}
std::string Status() { return kept.Get()["status"].Text("unknown"); }

bool IsAskedHere() {
    constexpr std::string_view countries =
        "AT BE BG CH CY CZ DE DK EE ES FI FR GB GR HR HU IE IS IT LI LT LU LV MT NL NO PL PT RO SE SI SK";
    const std::string country = Phone::Get().Country();
    return !country.empty() && countries.contains(country);
}

Json Error(int code, const char* message) { return Json::Object{{"code", code}, {"message", message}}; }

void FindOut() {
    const std::string status = Status();
    if (!IsAskedHere())
        Save(Json::Object{{"status", "notRequired"}});
    else if (status != "obtained")
        Save(Json::Object{{"status", "required"}});
}

}  // namespace

void AddConsentForm() {
    static Plugin& form = Plugin::Add("ConsentForm");
    static const auto problem = [] {
        if (form.Outcome("") == "failed") return Error(1, "Something went wrong");
        return Phone::Get().Reachability() == 0 ? Error(2, "There is no connection") : Json();
    };
    static const auto close = [](const std::string& answer) {
        if (answer == "failed") return form.Tell(0, "closed", Error(1, "The form was not answered"));
        std::string allowed = answer == "accepted" ? std::string(purposes, '1') : answer == "declined" ? "" : answer;
        allowed.resize(purposes, '0');
        Save(Json::Object{{"status", "obtained"}, {"purposes", allowed}, {"record", NewUuid()}});
        form.Tell(0, "closed");
    };
    form.With("update",
              [](auto&) {
                  const Json error = problem();
                  if (error.IsNull()) form.Later(0.1, FindOut);
                  form.Tell(0.1, "updated", error);
                  return Json();
              })
        .With("status", [](auto&) { return Json(Status()); })
        .With("load",
              [](auto&) {
                  const Json error = problem();
                  const bool isNeeded = Status() == "required" || Status() == "obtained";
                  form.Tell(0.1, "loaded", isNeeded ? error : Error(3, "There is no form for this player"));
                  return Json();
              })
        .With("show", [](auto&) {
            const std::string answer = form.Outcome(Clock::IsVirtual() ? "accepted" : "");
            if (!answer.empty())
                CoverGame(1, [answer] { close(answer); });
            else
                AskInWindow("Your data", "May advertisers use your data to choose what they show you?",
                            {"Agree", "Decline"}, [](int pressed) {
                                close(pressed < 0 ? "failed" : pressed ? "declined" : "accepted");
                            });
            return Json();
        });

    Plugin::Add("org.corvane.googleusermessagingplatform.GoogleUserMessagingPlatformPlugin")
        .With("getConsent", [](auto&) {
            const Json& consent = kept.Get();
            const std::string status = Status(), &allowed = consent["purposes"].Text();
            if (status == "unknown") return Json("");
            return Json(Json(Json::Object{{"IABTCF_gdprApplies", status == "notRequired" ? 0 : 1},
                                          {"IABTCF_PublisherCC", "AA"},
                                          {"IABTCF_PurposeConsents", allowed},
                                          {"IABTCF_PurposeLegitimateInterests", ""},
                                          {"IABTCF_TCString", ToBase64(allowed)},
                                          {"IABTCF_UserConsentRecordId", consent["record"].Text()}})
                            .Write());
        });
}

}  // namespace engine
