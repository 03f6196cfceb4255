#pragma once

// Words about the league that hide themselves where more of them are on screen than they allow. The first one stays. Today
// each screen has one at most.

#include "engine/scene/Object.h"

namespace features::contests {

class COMPONENT() CollectionLeagueInfoWidget : public engine::Component {
public:
    FIELD() int maxVisible = 0;  // below 1: any number

protected:
    void Enabled() override {
        shown.push_back(this);
        for (auto* widget : std::vector(shown.rbegin(), shown.rend() - 1))
            if (widget->maxVisible > 0 && std::ssize(shown) > widget->maxVisible) widget->GetObject().SetActive(false);
    }
    void Disabled() override { std::erase(shown, this); }

private:
    static inline std::vector<CollectionLeagueInfoWidget*> shown;  // in the order in which they came
};

}  // namespace features::contests
