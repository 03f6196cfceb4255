#include "game/views/spare/LanguagePivot.h"

namespace views {

void LocalizationPivotChanger::Started() {
    const bool isIt = L::CurrentLanguageCode() == languageCode;
    if (offPivot) offPivot->SetActive(!isIt);
    if (onPivot) onPivot->SetActive(isIt);
}

}  // namespace views
