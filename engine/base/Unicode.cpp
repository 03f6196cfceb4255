#include "engine/base/Unicode.h"

namespace engine {

static locale_t Unicode() {
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return unicode;
}

bool IsLetterOrDigit(char16_t unit) { return iswalnum_l(unit, Unicode()); }
bool IsCombining(char16_t unit) {
    static const wctype_t combining = wctype_l("combining", Unicode());
    return iswctype_l(unit, combining, Unicode());
}
char16_t ToLower(char16_t unit) { return static_cast<char16_t>(towlower_l(unit, Unicode())); }

}  // namespace engine
