#pragma once

// Features of a developer's own: a list of them, and the switch by which he turns it off and on until the game is closed.
// Nothing plays them yet; the game has those of the service.

#include "engine/base/Asset.h"
#include "engine/types/Marks.h"

namespace liveops {

struct DebugFeatureEntry {
    FIELD() std::string InstanceId;
    FIELD() std::string FeatureType;
    FIELD() bool IsEnabled = true;
    FIELD() int DurationSeconds = 604'800;
    FIELD() int StartOffsetSeconds = 0;  // from now
    FIELD() std::string MetaDataJson = "{}";
    FIELD() int MetaVersion = 1;
    FIELD() bool IsExpired = false;
    FIELD() bool UseEndDate = false;  // in place of the duration
    FIELD() int64_t EndDateUnixSeconds = 0;
};

class ASSET() DebugFeatureConfig : public engine::DataAsset {
public:
    FIELD() bool IsActive = false;
    FIELD() std::vector<DebugFeatureEntry> Features;
    FIELD() std::vector<DebugFeatureEntry> RemovedFeatures;  // as if the service listed them no more
};

class DebugFeatureSwitch {
public:
    bool IsConfigEnabled(const DebugFeatureConfig* config) { return config && IsOn(config) && config->IsActive; }
    bool IsOn(const DebugFeatureConfig* config) {  // as the list says, until somebody has turned it
        if (!isOn) Reset(config);
        return *isOn;
    }
    void Set(bool on) { isOn = on; }
    bool Toggle(const DebugFeatureConfig* config) {
        Set(!IsOn(config));
        return *isOn;
    }
    void Reset(const DebugFeatureConfig* config) { isOn = config && config->IsActive; }

private:
    std::optional<bool> isOn;
};

}  // namespace liveops
