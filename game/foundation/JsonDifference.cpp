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

void HashtableDifference::SetPath(Json& table, std::string_view path, const Json* value) {
    Json* at = &table;
    for (size_t dot; (dot = path.find('.')) != path.npos; path = path.substr(dot + 1)) {
        Json& next = (*at)[path.substr(0, dot)];
        if (!next.IsObject()) next = Json::Object{};
        at = &next;
    }
    if (value) {
        (*at)[path] = *value;
    } else {
        at->Erase(path);
    }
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
