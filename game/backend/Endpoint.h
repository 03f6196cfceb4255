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

struct NullParameters {};
struct NullResult {};

template <class Parameters = NullParameters, class Result = NullResult> struct Endpoint {
    const char* path;
    Auth auth = Auth::Device;
};

}  // namespace backend
