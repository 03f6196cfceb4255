#pragma once

// What the phone's sign-in says about a Google authorization, as the game keeps it from run to run. All of it is secret:
// it lies in signed storage only, and never in a log. What a text has besides is dropped.

#include "game/foundation/JsonSerializer.h"

namespace accounts {

using Text = std::optional<std::string>;
using Texts = std::optional<std::vector<std::string>>;

enum class AuthorizationErrorCode {
    NONE = -1,
    GENERAL_INVALID_DISCOVERY_DOCUMENT = 0,
    GENERAL_USER_CANCELED_AUTH_FLOW = 1,
    GENERAL_PROGRAM_CANCELED_AUTH_FLOW = 2,
    GENERAL_NETWORK_ERROR = 3,
    GENERAL_SERVER_ERROR = 4,
    GENERAL_JSON_DESERIALIZATION_ERROR = 5,
    GENERAL_TOKEN_RESPONSE_CONSTRUCTION_ERROR = 6,
    GENERAL_INVALID_REGISTRATION_RESPONSE = 7,
    GENERAL_ID_TOKEN_PARSING_ERROR = 8,
    GENERAL_ID_TOKEN_VALIDATION_ERROR = 9,
    AUTHORIZATION_STATE_MISMATCH = 9,
    AUTHORIZATION_INVALID_REQUEST = 1000,
    AUTHORIZATION_UNAUTHORIZED_CLIENT,
    AUTHORIZATION_ACCESS_DENIED,
    AUTHORIZATION_UNSUPPORTED_RESPONSE_TYPE,
    AUTHORIZATION_INVALID_SCOPE,
    AUTHORIZATION_SERVER_ERROR,
    AUTHORIZATION_TEMPORARILY_UNAVAILABLE,
    AUTHORIZATION_CLIENT_ERROR,
    AUTHORIZATION_OTHER,
    TOKEN_INVALID_REQUEST = 2000,
    TOKEN_INVALID_CLIENT,
    TOKEN_INVALID_GRANT,  // the player has taken the permission back
    TOKEN_UNAUTHORIZED_CLIENT,
    TOKEN_UNSUPPORTED_GRANT_TYPE,
    TOKEN_INVALID_SCOPE,
    TOKEN_CLIENT_ERROR,
    TOKEN_OTHER,
    REGISTRATION_INVALID_REQUEST = 4000,
    REGISTRATION_INVALID_REDIRECT_URI,
    REGISTRATION_INVALID_CLIENT_METADATA,
    REGISTRATION_CLIENT_ERROR,
    REGISTRATION_OTHER,
};

// These stand outside of AuthenticationState: there their defaults would come too late for std::optional.
struct DiscoveryDoc {
    KEY("issuer") Text Issuer;
    KEY("authorization_endpoint") Text AuthorizationEndpoint;
    KEY("device_authorization_endpoint") Text DeviceAuthorizationEndpoint;
    KEY("token_endpoint") Text TokenEndpoint;
    KEY("userinfo_endpoint") Text UserinfoEndpoint;
    KEY("revocation_endpoint") Text RevocationEndpoint;
    KEY("jwks_uri") Text JwksUri;
    KEY("response_types_supported") Texts ResponseTypesSupported;
    KEY("subject_types_supported") Texts SubjectTypesSupported;
    KEY("id_token_signing_alg_values_supported") Texts IdTokenSigningAlgValuesSupported;
    KEY("scopes_supported") Texts ScopesSupported;
    KEY("token_endpoint_auth_methods_supported") Texts TokenEndpointAuthMethodsSupported;
    KEY("claims_supported") Texts ClaimsSupported;
    KEY("code_challenge_methods_supported") Texts CodeChallengeMethodsSupported;
    KEY("grant_types_supported") Texts GrantTypesSupported;
};
struct AuthorizationConfig {
    KEY("authorizationEndpoint") Text AuthorizationEndpoint;
    KEY("tokenEndpoint") Text TokenEndpoint;
    KEY("discoveryDoc") std::optional<DiscoveryDoc> Discovery;
};
struct AdditionalParameters {};  // the phone wants them back, if only as an empty object
// Of an authorization or of a token; each has some of these.
struct AuthorizationRequest {
    KEY("configuration") std::optional<AuthorizationConfig> Configuration;
    KEY("clientId") Text ClientId;
    KEY("responseType") Text ResponseType;
    KEY("redirectUri") Text RedirectUri;
    KEY("scope") Text Scope;
    KEY("state") Text State;
    KEY("nonce") Text Nonce;
    KEY("codeVerifier") Text CodeVerifier;
    KEY("codeVerifierChallenge") Text CodeVerifierChallenge;
    KEY("codeVerifierChallengeMethod") Text CodeVerifierChallengeMethod;
    KEY("grantType") Text GrantType;
    KEY("authorizationCode") Text AuthorizationCode;
    KEY("refreshToken") Text RefreshToken;
    KEY("additionalParameters") std::optional<accounts::AdditionalParameters> AdditionalParameters;
};
struct LastAuthorizationResponse {
    KEY("request") std::optional<AuthorizationRequest> Request;
    KEY("state") Text State;
    KEY("code") Text Code;
    KEY("scope") Text Scope;
    KEY("additional_parameters") std::optional<accounts::AdditionalParameters> AdditionalParameters;
};
struct MLastTokenResponse {
    KEY("request") std::optional<AuthorizationRequest> Request;
    KEY("token_type") Text TokenType;
    KEY("access_token") Text AccessToken;
    KEY("expires_at") int64_t ExpiresAt = 0;
    KEY("id_token") Text IdToken;
    KEY("refresh_token") Text RefreshToken;
    KEY("scope") Text Scope;
    KEY("additionalParameters") std::optional<accounts::AdditionalParameters> AdditionalParameters;
};
struct MAuthorizationException {
    KEY("type") int Type = 0;
    KEY("code") int Code = 0;
    KEY("error") Text Error;
    KEY("errorDescription") Text ErrorDescription;
    KEY("errorUri") Text ErrorUri;
};

struct AuthenticationState {
    KEY("refreshToken") Text RefreshToken;
    KEY("scope") Text Scope;
    KEY("mAuthorizationException") std::optional<MAuthorizationException> AuthorizationException;
    KEY("lastAuthorizationResponse") std::optional<LastAuthorizationResponse> AuthorizationResponse;
    KEY("mLastTokenResponse") std::optional<MLastTokenResponse> TokenResponse;
    KEY("config") std::optional<AuthorizationConfig> DiscoveryConfig;

    AuthorizationErrorCode ErrorCode() const {
        return AuthorizationException ? static_cast<AuthorizationErrorCode>(AuthorizationException->Code)
                                      : AuthorizationErrorCode::NONE;
    }
    Text Error() const { return AuthorizationException ? AuthorizationException->Error : std::nullopt; }
};

struct UserInformation {
    KEY("email") Text Email;
    KEY("subject") Text Subject;  // the user's id, for good
    KEY("id_token") Text IdToken;
    KEY("name") Text Name;
    KEY("given_name") Text GivenName;
    KEY("family_name") Text FamilyName;
};

}  // namespace accounts
