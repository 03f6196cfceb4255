#include "game/tutorials/spare/KeywordReplacer.h"

namespace tutorials {

void TutorialElementKeywordReplacer::SetupElement(const Stage&) {
    auto* extension = GetObject().Get<IExtension>();
    if (!label || !extension) return;
    std::string text = label->text;
    for (auto& [keyword, value] : extension->GetKeywordReplacements()) {
        const std::string mark = "{" + keyword + "}";
        for (size_t at = 0; (at = text.find(mark, at)) != text.npos; at += value.size())
            text.replace(at, mark.size(), value);
    }
    label->SetText(text);
}

}  // namespace tutorials
