#pragma once

// Tells the service for crashes something. If it fails itself, whoever tells it has no part in that.
//
//     TellOfCrashes("breadcrumb", "He has opened his letters");

#include "engine/device/Plugin.h"

namespace reports {

template <class... Texts> void TellOfCrashes(const std::string& what, const Texts&... texts) {
    try {
        if (auto* telemetry = engine::Plugin::Find("CrashTelemetry")) telemetry->Call(what, texts...);
    } catch (const std::exception&) {
        // There is nobody else to tell.
    }
}

}  // namespace reports
