#pragma once

// What the game needs and nobody has built yet. Each of these serves only while no other class offers the same, so who
// builds the real one just deletes it here. `garden --list-services` shows which are in use.

#include "game/composition/Container.h"
#include "game/foundation/LocalStorage.h"
#include "game/home/Counters.h"

namespace standins {

using composition::StandIn;

// Remembers while the program runs, and forgets all at its end. Signs nothing.
class LocalStorage : public StandIn, public ILocalStorage {
public:
    std::unique_ptr<ILocalStorageString> Signed(std::string domain, std::string key) override {
        return std::make_unique<Text>(texts, domain + "/" + key);
    }
    std::unique_ptr<ILocalStorageString> Unsigned(std::string domain, std::string key) override {
        return Signed(std::move(domain), std::move(key));
    }

private:
    using Texts = std::map<std::string, std::string>;
    struct Text : ILocalStorageString {
        Text(Texts& texts, std::string key) : texts(texts), key(std::move(key)) {}
        void Save(const std::string& data) override { texts[key] = data; }
        std::string Load() const override { return Exists() ? texts.at(key) : std::string(); }
        bool Exists() const override { return texts.contains(key); }
        void Delete() override { texts.erase(key); }
        Texts& texts;
        const std::string key;
    };
    Texts texts;
};

// Five lives, and empty pockets that stay empty.
class VisualInventory : public StandIn, public home::IVisualInventory {
public:
    int GetVisualAmount(const std::string& item) const override { return item == "Life" ? 5 : 0; }
};

}  // namespace standins
