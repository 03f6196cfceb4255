#pragma once

// Records that are saved: all that most headers need. UserSettings.h tells how the player's are kept.
//
//     struct RECORD("piggyBank") PiggyBankState {                    // declared once; nothing is registered
//         KEY("cc") int CollectedCoins = 0;                          // its defaults are a new player's
//         // The player has played on another device too; `last` is what both began from, if that is known.
//         void MergeFromOther(const PiggyBankState& newest, const PiggyBankState* last);
//     };
//     Saved<PiggyBankState> state{settings};
//     state->CollectedCoins += 5;                                    // the live record, changed in place
//     state.Save();                                                  // written with all other changes of this frame
//
// Fetch the record at each use, also after every wait: it is replaced when the player's settings are restored.

#include "engine/base/Collections.h"
#include "engine/types/Marks.h"
#include "engine/types/Type.h"
#include "game/foundation/Names.h"

namespace foundation {
class ILocalStorage;
class ILocalStorageString;
}  // namespace foundation

namespace persistence {

// For a MergeFromOther: everything that either device has, each once, in the order that both then agree on.
inline void MergeLists(std::vector<std::string>& mine, const std::vector<std::string>& newest) {
    std::vector<std::string> all;
    for (auto* list : {&newest, &std::as_const(mine)})
        for (auto& text : *list)
            if (!Contains(all, text)) all.push_back(text);
    mine = std::move(all);
}

// For a MergeFromOther: what either device has added since `last` counts, and what either has spent.
template <class Record, class... Number>
void AddUp(Record& mine, const Record& newest, const Record* last, Number Record::*... counts) {
    const auto both = [&](auto count) {
        return last ? std::max(mine.*count + newest.*count - last->*count, {}) : std::max(mine.*count, newest.*count);
    };
    ((mine.*counts = both(counts)), ...);
}
// Where there is no `last`, the larger count may have the same things in it as the other. But what was paid for on only one device
// is in no other's, and comes on top.
inline int64_t LargerWithPaid(int64_t mine, int64_t paidHere, int64_t others, int64_t paidThere) {
    return std::max(mine - paidHere, others - paidThere) + paidHere + paidThere;
}

class UserSettings;

void* FindRecord(UserSettings& settings, const Type& record);
void SaveRecords(UserSettings& settings);
bool ReadRecord(const ILocalStorageString& text, const Type& type, void* record, const std::string& name);
void WriteRecord(ILocalStorageString& text, const Type& type, const void* record);

// What somebody saves; a build in which one of them is no RECORD fails.
std::vector<const Type*>& SavedTypes();
template <class T> inline const bool isListed = (SavedTypes().push_back(&TypeOf<T>), true);  // before main

// The live record of one feature.
template <class T> class Saved {
public:
    explicit Saved(UserSettings& settings) : settings(&settings) {}
    T* operator->() const {
        (void)isListed<T>;
        return static_cast<T*>(FindRecord(*settings, TypeOf<T>));
    }
    T& operator*() const { return *operator->(); }
    void Save() const { SaveRecords(*settings); }

private:
    UserSettings* settings;
};

class DeviceText {
public:
    DeviceText(ILocalStorage& storage, const std::string& domain, const std::string& key);
    bool Exists() const;
    void Delete() const;

protected:
    std::string name;
    std::shared_ptr<ILocalStorageString> text;
};

// A record that belongs to this device and not to the player, in a signed text of its own.
template <class T> class DeviceRecord : public DeviceText {
public:
    using DeviceText::DeviceText;

    T Load() const {  // a fresh one if there is none, or if it can't be read
        T record{};
        return ReadRecord(*text, TypeOf<T>, &record, name) ? std::move(record) : T{};
    }
    void Save(const T& record) const { WriteRecord(*text, TypeOf<T>, &record); }
};

}  // namespace persistence
