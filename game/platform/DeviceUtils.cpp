#include "game/platform/DeviceUtils.h"

#include "engine/device/Simulators.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "engine/window/Window.h"

namespace platform {

namespace {
struct Screen {
    engine::Vec2 size = engine::Device::ScreenSize();
    float pixelsPerInch = std::max(engine::Window::PixelsPerInch(), 1.f);
};
const Screen& Measured() {
    static const Screen screen;
    return screen;
}
}  // namespace

int DeviceUtilsAndroid::getWidthPixels() { return static_cast<int>(Measured().size.x); }
int DeviceUtilsAndroid::getHeightPixels() { return static_cast<int>(Measured().size.y); }
float DeviceUtilsAndroid::getXDPI() { return Measured().pixelsPerInch; }

int DeviceUtilsAndroid::getRotation() {
    const engine::Vec2 size = engine::Device::ScreenSize();
    return size.x > size.y ? 1 : 0;
}

int DeviceUtilsAndroid::getSystemSetting(const std::string& settingName, int defaultValue) {
    auto& settings = engine::Phone::Get().systemSettings;
    auto found = settings.find(settingName);
    return found == settings.end() ? defaultValue : found->second;
}

void DeviceUtilsAndroid::openAppSettings() { engine::CoverGame(1); }

int ParseIntOrZero(std::string_view text) {
    constexpr const char* blanks = " \t\r\n";
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    text = text.substr(0, text.find_last_not_of(blanks) + 1);
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? number : 0;
}

VersionName::VersionName(std::string text) : version(std::move(text)) {
    std::string_view rest = version;
    for (int* part : {&MajorVersion, &MinorVersion, &PatchVersion}) {
        const size_t dot = std::min(rest.find('.'), rest.size());
        *part = ParseIntOrZero(rest.substr(0, dot));
        rest.remove_prefix(std::min(dot + 1, rest.size()));
    }
}

}  // namespace platform
