#include "game/accounts/GoogleSignin.h"

#include "game/accounts/AskPhone.h"
#include "game/foundation/Logging.h"
#include "game/platform/Activity.h"

namespace accounts {

static const Category category = "GoogleSignin";

// What the phone says may come from a later version of it.
template <class T> static std::optional<T> Read(const std::string& text) {
    try {
        return JsonSerializer::Decode<T>(text);
    } catch (const JsonException&) {
        Log::Error(category, "The phone's {} can't be read", engine::TypeOf<T>.Name());
        return std::nullopt;
    }
}

std::unique_ptr<IGoogleSignin> CreateGoogleSignin(GoogleSigninSetupData data, ILocalStorage& storage) {
    if (auto* phone = platform::AndroidPluginManager::GetPlugin("org.corvane.oauth.OAuth"))
        return std::make_unique<OAuthSignin>(std::move(data), *phone, storage);
    if (auto* phone = engine::Plugin::Find("GoogleSignIn"))
        return std::make_unique<GoogleSignin>(std::move(data), *phone);
    return std::make_unique<NullSignin>();
}

// ---- In steps ----

OAuthSignin::OAuthSignin(GoogleSigninSetupData data, engine::Plugin& phone, ILocalStorage& storage)
    : data(std::move(data)),
      phone(phone),
      stored(storage, "OAuthSignin", "AuthenticationStorage"),
      state(stored.Load().AuthenticationState) {
    if (state) phone.Call("SetAuthorizationObject", JsonSerializer::Encode(*state));
    initialization.Start(EnsureInitialized());
}

static std::string OutcomeOf(const LoginResult& result) {
    return result.Success ? "success" : "failed: " + result.Error.value_or("");
}

template <class... A> Routine<> OAuthSignin::Step(std::string method, A... arguments) {
    auto isDone = std::make_shared<std::atomic<bool>>(false);  // the phone may answer after a cancel, and on any thread
    phone.Call(method, arguments..., [isDone] { *isDone = true; });
    while (!*isDone) co_await Frame{};
}

Routine<> OAuthSignin::EnsureInitialized() {
    if (phone.Call<bool>("IsInitialized")) co_return;
    Log::Info(category, "Initializing SDK...");
    co_await Step("InitializeSDK", data.OpenIdUrl, data.WebClientId, GetRedirectUrl(data.WebClientId), data.Scopes);
    const bool isInitialized = phone.Call<bool>("IsInitialized");
    Log::Info(category, "Sdk initialization {}", isInitialized ? "completed" : "failed");
    if (isInitialized) UpdateFromNative();
}

Routine<LoginResult> OAuthSignin::Login() {
    co_await EnsureInitialized();
    if (!phone.Call<bool>("IsInitialized")) co_return LoginResult{.Error = "Failed initializing SDK"};

    Log::Info(category, "Starting Authentication...");
    co_await Step("PerformAuthentication");
    UpdateFromNative();
    if (!state || !state->AuthorizationResponse) {
        const auto error = state ? state->Error() : std::nullopt;
        Log::Info(category, "Authentication failed: {}", error.value_or("Without error message"));
        co_return LoginResult{.Error = error};
    }
    Log::Info(category, "Authentication success");
    Log::Info(category, "Starting Token Exchange...");
    co_await Step("PerformTokenExchange");
    UpdateFromNative();
    RefreshResult result = ExchangeResult();
    Log::Info(category, "Token exchange {}", OutcomeOf(result));
    co_return result;
}

Routine<RefreshResult> OAuthSignin::RefreshLogin() {
    co_await EnsureInitialized();
    if (!phone.Call<bool>("IsInitialized") || !state || !state->TokenResponse)
        co_return RefreshResult{{.Error = "No refresh token"}};
    Log::Info(category, "Starting Token Refresh...");
    co_await Step("PerformTokenRefresh");
    UpdateFromNative();
    RefreshResult result = ExchangeResult();
    Log::Info(category, "Token refresh {}", OutcomeOf(result));
    co_return result;
}

Routine<LoginResult> OAuthSignin::Logout(bool) {
    state.reset();
    Store();
    phone.Call("SetAuthorizationObject", nullptr);
    co_return LoginResult{.Success = true};
}

void OAuthSignin::UpdateFromNative() {
    state = Read<AuthenticationState>(phone.Call<std::string>("GetAuthorizationObject"));
    Store();
}

void OAuthSignin::Store() { stored.Save({state}); }

RefreshResult OAuthSignin::ExchangeResult() const {
    RefreshResult result;
    result.GoogleUser = GetUserInformation();
    result.Success = state && state->TokenResponse && result.GoogleUser;
    if (state && !state->TokenResponse) result.Error = state->Error();
    result.RefreshState = state && state->ErrorCode() == AuthorizationErrorCode::TOKEN_INVALID_GRANT
                              ? RefreshResult::Revoked
                          : result.Success ? RefreshResult::Refreshed
                                           : RefreshResult::Unknown;
    return result;
}

std::optional<GoogleUser> OAuthSignin::GetUserInformation() const {
    const auto user = Read<UserInformation>(phone.Call<std::string>("GetUserInformation"));
    if (!user) return std::nullopt;
    return GoogleUser{.DisplayName = user->Name.value_or(""),
                      .FirstName = user->GivenName.value_or(""),
                      .LastName = user->FamilyName.value_or(""),
                      .Id = user->Subject.value_or(""),
                      .Email = user->Email.value_or(""),
                      .AccessToken = user->IdToken.value_or("")};
}

// The parts of the client's id in reverse order: "a.b.c" is answered at "c.b.a:/oauth2redirect".
std::string OAuthSignin::GetRedirectUrl(std::string_view webClientId) {
    std::string reversed;
    for (const auto part : std::views::split(webClientId, '.'))
        reversed.insert(0, std::string(part.begin(), part.end()) + (reversed.empty() ? "" : "."));
    return reversed + ":/oauth2redirect";
}

// ---- By the phone itself ----

static std::optional<GoogleUser> UserOf(const Json& answer) {
    const Json& user = answer["user"];
    if (!user.IsObject()) return std::nullopt;
    return GoogleUser{user["displayName"].Text(), user["givenName"].Text(), user["familyName"].Text(),
                      user["userId"].Text(),      user["email"].Text(),     user["idToken"].Text()};
}

static void LogFailure(const std::string& status, const std::string& message) {
    if (status.empty()) return Log::Info(category, "Login Error - Got Unexpected Exception:{}", message);
    Log::Info(category, "Login Error - StatusCode: \"{}\" Message:\"{}\"", status, message);
    if (status == "DeveloperError")
        Log::Error(category, "Developer error! Please inspect device logs using logcat or xcode.");
}

Routine<LoginResult> GoogleSignin::Login() {
    Log::Info(category, "Login started...");
    const Json answer = co_await AskPhone(phone, "logIn", data.WebClientId, data.Scopes);
    const std::string &status = answer["status"].Text(), &message = answer["message"].Text();
    if (auto user = UserOf(answer); user && status == "Success") {
        Log::Info(category, "Login succeeded");
        co_return LoginResult{.Success = true, .GoogleUser = std::move(user)};
    }
    if (status == "Canceled") {
        Log::Info(category, "Login Cancelled by user");
        co_return LoginResult{.Error = "cancelled"};
    }
    LogFailure(status, message);
    co_return LoginResult{.Error = message};
}

Routine<LoginResult> GoogleSignin::Logout(bool everywhere) {
    if (everywhere) phone.Call("disconnect");
    phone.Call("logOut");
    co_return LoginResult{.Success = true};
}

Routine<RefreshResult> GoogleSignin::RefreshLogin() {
    const Json answer = co_await AskPhone(phone, "silentLogIn", data.WebClientId, data.Scopes);
    const std::string &status = answer["status"].Text(), &message = answer["message"].Text();
    if (auto user = UserOf(answer); user && status == "Success")
        co_return RefreshResult{{.Success = true, .GoogleUser = std::move(user)}, RefreshResult::Refreshed};
    if (status == "Success") {
        const std::string error = "The phone's silent sign-in has brought no user";
        Log::Info(category, "{}", error);
        co_return RefreshResult{{.Error = error}};
    }
    if (status == "InvalidAccount") {
        Log::Info(category, "Login Error - Invalid Account");
        co_return RefreshResult{{.Error = "invalid_grant"}, RefreshResult::Revoked};
    }
    if (status == "NetworkError" || status == "Timeout")
        Log::Info(category, "Login Error - Network error");
    else
        LogFailure(status, message);
    co_return RefreshResult{{.Error = status.empty() ? message : fmt::format("{} {}", status, message)}};
}

}  // namespace accounts
