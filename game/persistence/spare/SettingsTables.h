#pragma once

// For tools that look into all that a player has, and for converters of tables that an older game has written.

#include "game/persistence/UserSettings.h"

namespace persistence {

// The live records by name.
inline std::map<std::string, const void*> GetAllSettings(UserSettings& settings) {
    std::map<std::string, const void*> all;
    for (auto* type : Type::Marked("Record")) all.emplace(type->Find("Record")->Text(), settings.GetSettings(*type));
    return all;
}

// A record of tables that are not the player's, with its defaults where they lack it.
template <class T>
T GetSettingsFromRawData(const UserSettings& settings, const Json& publicSettings, const Json& privateSettings) {
    return settings.GetSettingsFromRawData<T>(
        Json(Json::Object{{"publicSettings", publicSettings}, {"privateSettings", privateSettings}}).Write());
}

// Which form a table has; 0 if it does not say.
inline int GetDataVersionFromSettingsTable(const Json& table) {
    const Json& version = table["_settingsVersion"];
    return version.IsText() ? std::atoi(version.Text().c_str()) : static_cast<int>(version.Int());
}
inline void SetDataVersionOnSettingsTable(Json& table, int version) {
    if (table.IsObject()) table["_settingsVersion"] = version;
}

}  // namespace persistence
