#pragma once

// How tools call who is seen in a line, and his face.

#include "game/story/Dialogs.h"

namespace story {

// "Odrin/happy": of who speaks (0), or of who listens (1). Empty if the line names nobody there, or no face.
inline std::string GetDialogPoseID(const MapActionDialog& line, int actorIndex) {
    const std::array actors{std::pair(line.speaker, line.pose), std::pair(line.listener, line.listenerPose)};
    if (actorIndex < 0 || actorIndex >= std::ssize(actors)) return {};
    const auto& [name, pose] = actors[static_cast<size_t>(actorIndex)];
    return name.empty() || pose.empty() ? "" : name + "/" + pose;
}

// "Guests / Rosa / happy"
inline std::string NameInLists(const DialogCharacter* who, const std::string& pose) {
    if (!who) return "None";
    return (who->Tag.empty() ? "" : who->Tag + " / ") + who->Name + " / " + pose;
}

}  // namespace story
