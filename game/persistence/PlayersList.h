#pragma once

// Several records of a player that stay on this device (PlayersRecord.h), such as claims that nobody has answered yet. Each
// is kept and removed by itself, so that one that can't be settled holds up no other.
//
//     if (!claims.Keep(claim)) co_return;                 // on the disk, before the service is asked
//     …
//     claims.Remove(claim);                               // in the frame in which he gets it

#include "game/foundation/JsonSerializer.h"
#include "game/persistence/PlayersRecord.h"

namespace persistence {

template <class T> class PlayersList {
public:
    PlayersList(const UserSettings& settings, ILocalStorage& storage, std::string domain, std::string key)
        : record(settings, storage, std::move(domain), std::move(key)) {}

    bool Exists() const { return record.Exists(); }
    std::vector<T> All() const {
        std::vector<T> all;
        for (auto& one : Texts()) all.push_back(JsonSerializer::FromJson<T>(one));
        return all;
    }
    bool Keep(const T& one) const {  // false: it can't be written
        auto all = Without(one);
        all.push_back(JsonSerializer::ToJson(one));
        return record.Keep(all);
    }
    void Remove(const T& one) const {
        if (auto left = Without(one); left.empty())
            record.Delete();
        else
            record.Save(left);
    }

private:
    using JsonSerializer = foundation::JsonSerializer;
    using Json = engine::Json;
    Json::Array Texts() const {  // earlier versions kept a single one, without a list
        const Json kept = record.Load();
        return kept.IsObject() ? Json::Array{kept} : kept.Items();
    }
    Json::Array Without(const T& one) const {
        Json::Array left = Texts();
        const std::string text = JsonSerializer::Encode(one);
        std::erase_if(left,
                      [&](auto& other) { return JsonSerializer::Encode(JsonSerializer::FromJson<T>(other)) == text; });
        return left;
    }
    const PlayersRecord<Json> record;
};

}  // namespace persistence
