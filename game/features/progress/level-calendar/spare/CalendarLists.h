#pragma once

// Lists for who makes calendars: which there are, and texts by their keys. The game takes its calendars from the schedule.

#include "engine/base/Asset.h"
#include "engine/types/Marks.h"

namespace features::level_calendar {

class ASSET() LevelCalendarDatabase : public engine::DataAsset {
public:
    struct LevelCalendarData {
        FIELD() std::string periodId;  // "Winter", as its bundle has it
    };
    FIELD() std::vector<LevelCalendarData> calendars;
    std::vector<std::string> GetPeriodIds() const;
};

class ASSET() LevelCalendarAssetBundlePeriodInfo : public engine::DataAsset {  // of one bundle
public:
    FIELD() std::string periodId;
};

class ASSET() LevelCalendarLocalizationTexts : public engine::DataAsset {
public:
    struct LevelCalendarLocalizationText {
        FIELD() std::string Key;
        FIELD() std::string Value;
    };
    FIELD() std::vector<LevelCalendarLocalizationText> texts;
    std::map<std::string, std::string> Texts() const;
};

}  // namespace features::level_calendar
