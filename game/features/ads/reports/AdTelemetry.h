#pragma once

// What the service for crashes hears of advertisements: which one was on screen, and what the network could not do.

#include "game/features/ads/network/AdNetwork.h"

namespace features::ads {

struct AdTelemetry : composition::SystemComposer {
    struct Needs {
        AdNetwork& network;
    } needs;
    bool isUnseen = false;  // a film, so far
    On happened{needs.network.Happened, [this](AdEvent event, const AdInfo& ad) { Tell(event, ad); }};
    On started{needs.network.Started, [](bool hasStarted) { TellStart(hasStarted); }};

    void Tell(AdEvent event, const AdInfo& ad);
    static void TellStart(bool hasStarted);
};

}  // namespace features::ads
