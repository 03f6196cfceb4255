/*
 * Local storage held in memory, so nothing reaches a disk. A MemoryString keeps its own text,
 * while the strings from a MemoryStorage are thin entries that read and write the map of that
 * storage. Entries with the same domain and key therefore see each other's changes, and the
 * storage must outlive them.
 */
#pragma once

#include "game/foundation/LocalStorage.h"

namespace foundation {

// Kept as long as this object.
class MemoryString : public ILocalStorageString {
public:
    void Save(const std::string& data) override { text = data; }
    // A missing text and a saved empty one both load as empty; Exists tells them apart.
    std::string Load() const override { return text.value_or(""); }
    bool Exists() const override { return text.has_value(); }
    void Delete() override { text.reset(); }

private:
    std::optional<std::string> text;
};

// Its texts outlive the strings, as on a device.
class MemoryStorage : public ILocalStorage {
public:
    std::map<std::string, std::string> texts;  // by domain and key
    // Set from outside. It changes only what Trouble and IsSaved report: entries go on saving to
    // the map.
    StorageTrouble trouble = StorageTrouble::None;
    StorageTrouble Trouble() const override { return trouble; }
    bool IsSaved() const override { return trouble == StorageTrouble::None; }
    std::unique_ptr<ILocalStorageString> Signed(std::string domain, std::string key) override {
        return std::make_unique<Entry>(texts, domain + key);
    }
    std::unique_ptr<ILocalStorageString> Unsigned(std::string domain, std::string key) override {
        return Signed(domain, key);
    }

private:
    struct Entry : ILocalStorageString {
        Entry(std::map<std::string, std::string>& texts, std::string name) : texts(texts), name(std::move(name)) {}
        void Save(const std::string& data) override { texts[name] = data; }
        std::string Load() const override { return Exists() ? texts.at(name) : ""; }
        bool Exists() const override { return texts.contains(name); }
        void Delete() override { texts.erase(name); }
        std::map<std::string, std::string>& texts;
        const std::string name;
    };
};

}  // namespace foundation
