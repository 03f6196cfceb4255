#pragma once

// What the player lets advertisers do with his data. Where the law wants him asked, an outside service has a form for it,
// and keeps his answer; this is the way to both.
//
//     if (!platform.GetUserConsent().MayPersonalizeAds()) …          // read anew each time
//     On changed{platform.Changed, [this] { TellTheOthers(); }};
//
// Until that service has answered for the first time nothing counts as allowed.

#include "engine/device/Plugin.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Routine.h"

namespace platform {

struct UserConsent {
    std::bitset<11> PurposesConsent;  // those of the Transparency and Consent Framework; its first is bit 0
    std::string PublisherCountryCode;
    std::string TcString, UserConsentRecordId;  // the answer as partners pass it on, and its number there

    static UserConsent Read(const std::string& stored);
    bool IsGranted(int purpose) const { return PurposesConsent[static_cast<size_t>(purpose - 1)]; }
    bool AllPurposesConsented() const { return PurposesConsent.all(); }
    bool MayUseData() const { return IsGranted(1) && IsGranted(7); }         // keep it, and measure what ads do
    bool MayPersonalizeAds() const { return IsGranted(3) && IsGranted(4); }  // know him, and choose what suits him
};

struct UserConsentError {
    int Code = 0;
    std::string Message;
};
struct UserConsentResult {
    bool Succeeded = false;
    platform::UserConsent UserConsent;
    UserConsentError Error;
};

class UserMessagingPlatform {
public:
    UserMessagingPlatform();  // finds out whether he must be asked

    Event<> OnConsentFormPresented;
    Event<const UserConsent&> OnUserConsent;  // he has answered
    Event<const UserConsentError&> OnUserConsentFailed;
    Event<> Changed;  // he has answered, or it is known now whether he must be asked, also if that can't be found out

    Routine<UserConsentResult> ShowConsentForm();  // again, if he wants to change his mind

    UserConsent GetUserConsent() const;
    bool IsUserConsentRequired() const;  // and he has not been asked; also as long as nothing is known
    bool IsTakenAsAsked = false;         // for who tries the game; until it ends
    bool HasUserConsentBefore() const {  // he has answered, whatever it was
        return IsTakenAsAsked || status == "obtained";
    }
    bool IsInitialized() const { return status != "unknown"; }

private:
    using Problem = std::optional<UserConsentError>;
    Routine<Problem> Call(const char* method, const char* answer, engine::Plugin::Arguments arguments = {});
    Routine<Problem> LoadAndShow();

    engine::Plugin& form;
    std::string status;
    On told;
};

struct UserMessagingPlatformSystem : composition::SystemComposer {
    PROVIDES UserMessagingPlatform platform;
};

}  // namespace platform
