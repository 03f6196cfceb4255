#include "game/reports/CommonFacts.h"

namespace reports {

std::string PathOf(const FlowStack& flows) {
    std::string path;
    for (auto& flow : flows.TraverseStack())
        if (flow) path += (path.empty() ? "" : "/") + flow->Name();
    return path;
}

}  // namespace reports
