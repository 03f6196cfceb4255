#include "game/reports/CommonFacts.h"

#include <cxxabi.h>

namespace reports {

// Also of a class that only one source file knows.
static std::string NameOf(const IFlow& flow) {
    int status = 0;
    const std::unique_ptr<char, void (*)(void*)> whole(
        abi::__cxa_demangle(typeid(flow).name(), nullptr, nullptr, &status), std::free);
    const std::string_view name = whole ? whole.get() : "";
    const size_t space = name.rfind(':');
    return std::string(space == name.npos ? name : name.substr(space + 1));
}

std::string PathOf(const FlowStack& flows) {
    std::string path;
    for (auto& flow : flows.TraverseStack())
        if (flow) path += (path.empty() ? "" : "/") + NameOf(*flow);
    return path;
}

}  // namespace reports
