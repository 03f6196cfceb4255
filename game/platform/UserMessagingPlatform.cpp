#include "game/platform/UserMessagingPlatform.h"

#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/platform/Activity.h"

namespace platform {

static const Category category = "UserMessagingPlatform";

static std::optional<UserConsentError> ErrorOf(const Json& told) {
    if (told.IsNull()) return std::nullopt;
    return UserConsentError{static_cast<int>(told["code"].Int()), told["message"].Text()};
}

// ---- His answer ----

UserConsent UserConsent::Read(const std::string& stored) {
    const auto told = stored.empty() ? std::nullopt : JsonSerializer::ParseText(stored);
    if (!told || !told->IsObject()) return {};
    UserConsent consent{.PublisherCountryCode = (*told)["IABTCF_PublisherCC"].Text(),
                        .TcString = (*told)["IABTCF_TCString"].Text(),
                        .UserConsentRecordId = (*told)["IABTCF_UserConsentRecordId"].Text()};
    constexpr int applies = 1;  // also where nothing is said: silence is no consent
    if ((*told)["IABTCF_gdprApplies"].Int(applies) == 0) {
        consent.PurposesConsent.set();
        return consent;
    }
    const std::string& granted = (*told)["IABTCF_PurposeConsents"].Text();
    for (size_t i = 0; i < std::min(granted.size(), consent.PurposesConsent.size()); ++i)
        consent.PurposesConsent[i] = granted[i] == '1';
    return consent;
}

UserConsent UserMessagingPlatform::GetUserConsent() const {
    engine::Plugin* stored =
        AndroidPluginManager::GetPlugin("org.corvane.googleusermessagingplatform.GoogleUserMessagingPlatformPlugin");
    return UserConsent::Read(stored ? stored->Call<std::string>("getConsent") : "");
}

bool UserMessagingPlatform::IsUserConsentRequired() const { return status == "required" || !IsInitialized(); }

// ---- The form ----

constexpr bool isUnderAge = false;

UserMessagingPlatform::UserMessagingPlatform()
    : form(*engine::Plugin::Find("ConsentForm")), status(form.Call<std::string>("status")) {
    told = On(form.Told, [this](const std::string& what, const Json& data) {
        status = form.Call<std::string>("status");
        if (what != "updated") return;
        if (const auto error = ErrorOf(data))
            Log::Error(category, "Initialize: Error updating user consent: {0}: {1}", error->Code, error->Message);
        else
            Log::Info(category, "User consent updated");
        Changed.Raise();
    });
    form.Call("update", isUnderAge);
}

Routine<UserMessagingPlatform::Problem> UserMessagingPlatform::Call(const char* method, const char* answer,
                                                                    engine::Plugin::Arguments arguments) {
    std::optional<Json> told;  // perhaps within the call
    On heard{form.Told, [&](const std::string& what, const Json& data) {
                 if (what == answer) told = data;
             }};
    form.Invoke(method, arguments);
    while (!told) co_await Frame{};
    co_return ErrorOf(*told);
}

Routine<UserMessagingPlatform::Problem> UserMessagingPlatform::LoadAndShow() {
    if (!IsInitialized()) {  // there was no connection when the game began
        if (auto problem = co_await Call("update", "updated", {isUnderAge})) co_return problem;
        if (!IsUserConsentRequired()) co_return std::nullopt;  // nobody is asked where he lives
    }
    if (auto problem = co_await Call("load", "loaded")) co_return problem;
    OnConsentFormPresented.Raise();
    ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent();
    OnExit back{[] { ActivityManager::PopIgnoreNextOnResumeEventIfNoNewIntent(); }};
    co_return co_await Call("show", "closed");
}

static std::string Describe(const UserConsent& consent) {
    return fmt::format(
        "User Consent Status\nAllPurposesConsented: {}\nTcString: {}\nUserConsentRecordId: {}\nPublisherCountryCode: "
        "{}",
        TrueOrFalse(consent.AllPurposesConsented()), consent.TcString, consent.UserConsentRecordId,
        consent.PublisherCountryCode);
}

static std::string Describe(const UserConsentResult& result) {
    const auto& [succeeded, consent, error] = result;
    return fmt::format("UserConsentResult\nSucceeded: {}\nError: {}\nUserConsent: {}", TrueOrFalse(succeeded),
                       succeeded ? "" : fmt::format("{}: {}", error.Code, error.Message),
                       succeeded ? Describe(consent) : "");
}

Routine<UserConsentResult> UserMessagingPlatform::ShowConsentForm() {
    if (const auto problem = co_await LoadAndShow()) {
        const UserConsentResult result{.Error = *problem};
        Log::Info(category, "{}", Describe(result));
        OnUserConsentFailed.Raise(*problem);
        co_return result;
    }
    const UserConsentResult result{.Succeeded = true, .UserConsent = GetUserConsent()};
    Log::Info(category, "{}", Describe(result));
    OnUserConsent.Raise(result.UserConsent);
    Changed.Raise();
    co_return result;
}

}  // namespace platform
