#include "game/foundation/Assets.h"

#include "game/foundation/Logging.h"

namespace foundation {

void TellMissingMetaData(std::string_view identifier, std::string_view folder) {
    Log::Error("RuntimeTools", "No meta data asset found for '{}' in folder '{}'", identifier, folder);
}

}  // namespace foundation
