#pragma once

// What the game is told about the device it runs on: an Android phone, which is what its rules expect. Facts that the
// machine has are measured; the others are fields that a trial may change, from code or by the console's `phone`.

#include "engine/types/Marks.h"

namespace engine {

// In the order in which services number them.
enum class SystemLanguage {
    Afrikaans,
    Arabic,
    Basque,
    Belarusian,
    Bulgarian,
    Catalan,
    Chinese,
    Czech,
    Danish,
    Dutch,
    English,
    Estonian,
    Faroese,
    Finnish,
    French,
    German,
    Greek,
    Hebrew,
    Hungarian,
    Icelandic,
    Indonesian,
    Italian,
    Japanese,
    Korean,
    Latvian,
    Lithuanian,
    Norwegian,
    Polish,
    Portuguese,
    Romanian,
    Russian,
    SerboCroatian,
    Slovak,
    Slovenian,
    Spanish,
    Swedish,
    Thai,
    Turkish,
    Ukrainian,
    Vietnamese,
    ChineseSimplified,
    ChineseTraditional,
    Hindi,
    Unknown
};

class Phone {
public:
    static Phone& Get();
    static void Replace();  // by a new one, as each test begins with

    FIELD() std::string manufacturer = "Garden";
    FIELD() std::string model = "Desktop";
    FIELD() std::string device = "desktop";
    FIELD() std::string operatingSystem = "Android OS 14 / API-34 (Linux)";  // "OS <version>", then " / "
    FIELD() int apiLevel = 34;
    FIELD() std::string installer = "com.android.vending";
    FIELD() std::map<std::string, int> systemSettings;  // the player's, such as user_rotation

    FIELD() std::string packageName = "com.garden.rose";
    FIELD() std::string versionName = "1.0.0";
    FIELD() int versionCode = 2;

    FIELD() std::string id;        // random, kept in the data folder
    FIELD() std::string locale;    // such as en_GB, from the system
    FIELD() std::string timeZone;  // such as Europe/Rome, from the system
    FIELD() bool hasAdvertisingId = false;
    FIELD() bool isAdTrackingAllowed = true;
    FIELD() std::string advertisingId;

    FIELD() std::vector<std::string> installedPackages;
    FIELD() std::vector<std::string> permissions;  // granted ones
    FIELD() bool grantsPermissions = true;         // when the game asks for one
    FIELD() bool wasAskedForMessages = false;      // so that a permission that is not there was refused

    FIELD() std::optional<int> reachability;  // 0 none, 1 mobile, 2 local network; measured unless set
    FIELD() std::optional<float> battery;     // 0 to 1, -1 unknown; measured unless set

    std::function<void(float strength, float seconds)> Vibrate;  // none: it can't; the strength is up to 1

    // Its owner's account, by which he signs in on all his phones: the chosen one, or $GARDEN_ACCOUNT.
    FIELD() std::string account = "test-user";

    // The phone's key store: what it has sealed, no other phone can read. None also if the key is gone.
    std::string Seal(std::string_view text) const;
    std::optional<std::string> Unseal(std::string_view sealed) const;

    // Proves to whoever knows it that the account is this player's: the same on all phones of one user of this machine.
    std::string TokenOf(std::string_view account) const;

    SystemLanguage Language() const;  // of the locale
    std::string Country() const;      // the same, such as DE; empty if it names none
    int Reachability() const;
    float Battery() const;

    struct Memory {
        int64_t available = 0, total = 0, threshold = 0;  // bytes; below the threshold it is low
        bool IsLow() const { return available < threshold; }
    };
    static Memory GetMemory();
    struct GameMemory {
        int64_t resident = 0, reserved = 0, heap = 0;  // bytes; the heap's are in use
    };
    static GameMemory GetGameMemory();
    struct Processor {
        std::string name;
        int count = 0, megahertz = 0;
    };
    static Processor GetProcessor();
    struct Storage {
        int64_t available = 0, total = 0;
    };
    static Storage GetStorage();  // where the player's data lies

private:
    Phone();
};

}  // namespace engine
