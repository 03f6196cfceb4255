#include "game/backend/BrokenLine.h"

#include "engine/device/Phone.h"
#include "game/backend/Backend.h"

namespace backend {

void BrokenLine::Note(const ReplyStatus& latest) { wasBroken = latest.code == ReturnCode::ClientConnectionError; }

bool BrokenLine::IsStillBroken() const { return wasBroken && engine::Phone::Get().Reachability() == 0; }

}  // namespace backend
