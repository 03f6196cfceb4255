/*
 * Keeps the boards of a player, tells whether one has really been played, and joins the states of
 * two devices. A guid and its board share an index in two parallel lists, and PlaceOf finds it for
 * Find, Update and Remove. MergeFromOther compares boards by encoded text and by Hash, and writes
 * those it takes over with Update.
 */
#include "game/mergeboard/LevelData.h"

#include "engine/base/Collections.h"
#include "engine/base/StableHash.h"

namespace mergeboard {

SerializableDateTime SerializableDateTime::FromDateTime(DateTime moment) {
    const auto parts = moment.GetParts();
    return {parts.year, parts.month, parts.day, parts.hour, parts.minute, parts.second, parts.millisecond};
}
DateTime SerializableDateTime::ToDateTime() const {
    try {
        // Milliseconds are clamped, so a damaged value can't spoil the rest: 250 adds 0.25
        // seconds, 5000 counts as 999.
        return DateTime(Year, Month, Day, Hour, Minute, Second).AddSeconds(std::clamp(Millisecond, 0, 999) / 1000.0);
    } catch (const std::out_of_range&) {  // such as a 31st of February
        return DateTime::FromUnix(0);
    }
}

int LevelData::Hash() const {
    LevelData played = *this;
    auto& pieces = played.BoardData.pieces;
    std::set<std::pair<int, int>> bubbles;
    // Places are collected first, because a piece that shares a cell with a bubble may stand
    // before it in the list. Both entries are then dropped.
    for (auto& piece : pieces)
        if (piece.id == PieceDefinition::BubblePiece) bubbles.emplace(piece.x, piece.y);
    std::erase_if(pieces, [&](auto& piece) { return bubbles.contains({piece.x, piece.y}); });
    // This empties only the copy's lists; the states themselves are shared with the original and
    // stay as they are.
    for (auto& piece : pieces) piece.states.clear();
    return engine::StableHash<char>(JsonSerializer::Encode(played));
}

static size_t PlaceOf(const MergeBoardDataDictionary& boards, const std::string& guid) {
    // Entries beyond the shorter list have no partner and are never found.
    const size_t count = std::min(boards.Guids.size(), boards.LevelsData.size());
    for (size_t i = 0; i < count; ++i)
        if (boards.Guids[i] == guid) return i;
    return std::string::npos;
}

// The pointer leads into the vector, so it holds only until the next Update or Remove.
const LevelData* MergeBoardDataDictionary::Find(const std::string& guid) const {
    const size_t place = PlaceOf(*this, guid);
    return place == std::string::npos ? nullptr : &LevelsData[place];
}
void MergeBoardDataDictionary::Update(const std::string& guid, LevelData data) {
    if (const size_t place = PlaceOf(*this, guid); place != std::string::npos) {
        LevelsData[place] = std::move(data);
        return;
    }
    // Both lists are cut to the common length first, or the new pair would get different places:
    // with 3 guids and 2 boards it goes to index 2 in both.
    const size_t count = std::min(Guids.size(), LevelsData.size());
    Guids.resize(count);
    LevelsData.resize(count);
    Guids.push_back(guid);
    LevelsData.push_back(std::move(data));
}
void MergeBoardDataDictionary::Remove(const std::string& guid) {
    const size_t place = PlaceOf(*this, guid);
    if (place == std::string::npos) return;
    Guids.erase(Guids.begin() + static_cast<ptrdiff_t>(place));
    LevelsData.erase(LevelsData.begin() + static_cast<ptrdiff_t>(place));
}

void MergeBoardDataPersistableState::AddLessons(const std::vector<std::string>& more) {
    for (auto& lesson : more)
        if (!Contains(Lessons, lesson)) Lessons.push_back(lesson);
    std::ranges::sort(Lessons);  // the same on both phones
}

void MergeBoardDataPersistableState::MergeFromOther(const MergeBoardDataPersistableState& newest,
                                                    const MergeBoardDataPersistableState* last) {
    AddLessons(newest.Lessons);
    for (size_t i = 0; i < std::min(newest.Boards.Guids.size(), newest.Boards.LevelsData.size()); ++i) {
        const std::string& guid = newest.Boards.Guids[i];
        const LevelData& data = newest.Boards.LevelsData[i];
        const LevelData *own = Boards.Find(guid), *before = last ? last->Boards.Find(guid) : nullptr;
        // Without a common state every board from there counts as changed.
        const bool changedThere = !before || JsonSerializer::Encode(*before) != JsonSerializer::Encode(data);
        // If there a rest has merely ended, the text differs but the hash doesn't, and a board
        // played here stays. If both were played, the one from there wins.
        const bool playedOnlyHere = before && own && before->Hash() == data.Hash() && own->Hash() != before->Hash();
        if (!changedThere || playedOnlyHere) continue;  // also if it has been removed here
        Boards.Update(guid, data);
        ++TakenOver;
    }
}

}  // namespace mergeboard
