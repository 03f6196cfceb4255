#pragma once

// What the service can be asked for: all that records and their endpoints need. Backend.h is how to ask it.

#include "engine/base/Json.h"
#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace backend {

class Backend;
class TargetingParameters;

// Who signs a request. A call whose signer is not known yet fails without being sent.
enum class AuthenticationMode { None, DeviceRegistration, Device, User };
using Auth = AuthenticationMode;

enum class ReturnCode {
    NoErrorAlreadyLatestVersion = 1,
    NoError = 0,
    UnexpectedError = -1,
    UnexpectedMongoDbError = -2,
    InvalidDeviceInContext = -3,
    InvalidUserInContext = -4,
    MissingDeviceInContext = -5,
    MissingUserInContext = -6,
    InvalidOrMissingDataInBody = -7,
    NotLatestVersion = -8,
    ValidationError = -9,
    AuthenticationFailed = -10,
    AuthenticationFailedInvalidNonce = -11,  // the call is then made once more
    AuthenticatedDataNotAllowed = -12,
    InvalidFacebookAccessToken = -13,
    ExternalConnectionError = -14,
    TimedOut = -15,
    NotAllowedOperation = -18,
    ProfileMissing = -19,
    Incompatible = -20,
    ExternalIDMigrationConflict = -21,
    NotFound = -404,
    DevelopmentNotImplemented = -1000,
    ClientConnectionError = -10000,  // no answer came
};

struct NullParameters {};
struct NullResult {};

template <class Parameters = NullParameters, class Result = NullResult> struct Endpoint {
    const char* path;
    Auth auth = Auth::Device;
};

}  // namespace backend
