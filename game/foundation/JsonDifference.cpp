#include "game/foundation/JsonDifference.h"

#include "game/foundation/JsonSerializer.h"

namespace foundation {

namespace {

std::string TextOf(const Json& plain) { return plain.IsText() ? plain.Text() : JsonSerializer::WriteText(plain); }

bool AreEqual(const Json& a, const Json& b) {
    if (a.IsObject() && b.IsObject())
        return a.Entries().size() == b.Entries().size() && std::ranges::all_of(a.Entries(), [&](auto& entry) {
                   auto* other = b.Find(entry.first);
                   return other && AreEqual(entry.second, *other);
               });
    if (a.IsArray() && b.IsArray()) return std::ranges::equal(a.Items(), b.Items(), AreEqual);
    if (a.IsNull() || b.IsNull() || a.IsObject() || b.IsObject() || a.IsArray() || b.IsArray())
        return a.IsNull() && b.IsNull();
    return TextOf(a) == TextOf(b);
}

bool HasDots(const Json& table) {
    return std::ranges::any_of(table.Entries(), [](auto& entry) { return entry.first.contains('.'); });
}

// Tells `report` of each difference: the new value, or none where an entry is gone. It answers whether to go on.
template <class F> bool Enumerate(const Json& current, const Json& changed, const std::string& root, F& report) {
    for (auto& [key, value] : changed.Entries()) {
        const Json* before = current.Find(key);
        if (before && before->IsObject() && value.IsObject() && !HasDots(*before) && !HasDots(value)) {
            if (!Enumerate(*before, value, root + key + ".", report)) return false;
        } else if (!before || !AreEqual(*before, value)) {
            if (!report(root + key, &value)) return false;
        }
    }
    for (auto& entry : current.Entries())
        if (!changed.Has(entry.first) && !report(root + entry.first, nullptr)) return false;
    return true;
}

}  // namespace

bool HashtableDifference::AnyDifference(const Json& currentTable, const Json& newTable) {
    auto stop = [](const std::string&, const Json*) { return false; };
    return !Enumerate(currentTable, newTable, "", stop);
}

namespace {

struct Change {
    std::string_view path;
    const Json* value;  // none removes what is there
};

// What becomes of one entry: it may get another value, or go, and then something in it changes.
struct Entry {
    std::optional<const Json*> whole;
    std::vector<Change> within;
};

// In a large object an entry is long to find: all that lies below it is done at once.
void ApplyAll(Json& table, const std::vector<Change>& changes) {
    std::map<std::string_view, Entry> entries;
    for (auto& [path, value] : changes) {
        const size_t dot = path.find('.');
        Entry& entry = entries[path.substr(0, dot)];
        if (dot == path.npos)
            entry = {value, {}};
        else
            entry.within.push_back({path.substr(dot + 1), value});
    }
    for (auto& change : changes) {  // new ones are added in their order
        const auto found = entries.extract(change.path.substr(0, change.path.find('.')));
        if (!found) continue;
        const auto& [whole, within] = found.mapped();
        if (whole && !*whole && within.empty()) {
            table.Erase(found.key());
            continue;
        }
        Json& value = table[found.key()];
        if (whole) value = *whole ? **whole : Json();
        if (within.empty()) continue;
        if (!value.IsObject()) value = Json::Object{};
        ApplyAll(value, within);
    }
}

}  // namespace

void HashtableDifference::Apply(Json& table, const Json& pathsToChange, const Json& pathsToRemove) {
    std::vector<Change> changes;
    for (auto& [path, value] : pathsToChange.Entries()) changes.push_back({path, &value});
    for (auto& [path, _] : pathsToRemove.Entries()) changes.push_back({path, nullptr});
    ApplyAll(table, changes);
}

void HashtableDifference::CollectDiffPaths(const Json& currentTable, const Json& newTable, const std::string& rootPath,
                                           Json& pathsToChange, Json& pathsToRemove) {
    auto collect = [&](const std::string& path, const Json* value) {
        (value ? pathsToChange : pathsToRemove)[path] = value ? *value : Json(true);
        return true;
    };
    Enumerate(currentTable, newTable, rootPath, collect);
}

}  // namespace foundation
