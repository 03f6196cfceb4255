#include "game/platform/Constants.h"

#include "engine/types/Type.h"

namespace platform {

ConstantsProvider::ConstantsProvider() {
    for (const engine::Type* type : engine::Type::Marked("Constants")) {
        const auto object = type->Create();
        for (const engine::Member* member : type->Members()) {
            const std::string name(member->name);
            if (member->type->GetKind() != engine::Type::Kind::Text)
                throw std::logic_error(fmt::format("The constant {} is no text", name));
            const char* setting = std::getenv(name.c_str());
            const auto& built = *static_cast<const std::string*>(member->Address(object.get()));
            if (!values.emplace(name, setting ? setting : built).second)
                throw std::logic_error(fmt::format("There are two constants {}", name));
        }
    }
}

const std::string& ConstantsProvider::GetConstantValue(std::string_view name) const {
    const auto found = values.find(name);
    if (found == values.end()) throw std::out_of_range(fmt::format("Could not find a constant with name {}", name));
    return found->second;
}

}  // namespace platform
