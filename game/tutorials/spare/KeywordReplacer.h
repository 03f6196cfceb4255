#pragma once

// Words in the text of a lesson that are known only when it is shown.

#include "game/tutorials/Elements.h"
#include "game/ui/Label.h"

namespace tutorials {

class COMPONENT() TutorialElementKeywordReplacer : public TutorialElement {
public:
    class IExtension : public ITutorialDataProviderElement {
    public:
        virtual std::map<std::string, std::string> GetKeywordReplacements() const = 0;
    };
    FIELD() Handle<ui::UILabel> label;
    void SetupElement(const Stage& stage) override;
};

}  // namespace tutorials
