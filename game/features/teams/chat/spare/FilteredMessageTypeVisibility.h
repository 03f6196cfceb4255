#pragma once

// A part of the chat that only serves some kinds of messages, such as a button that asks for one. It is not there if the
// service hides them all:
//
//     button wish +FilteredMessageTypeVisibility MessageTypes=[LifeRequest,BoosterRequest]

#include "game/composition/ComponentLifecycle.h"
#include "game/features/teams/chat/Chat.h"

namespace features::teams {

class COMPONENT() FilteredMessageTypeVisibility : public engine::Component {
public:
    FIELD() std::vector<ChatMessageType> MessageTypes;
    void Hide() { GetObject().SetActive(false); }
};

struct FilteredPartsOfChat : composition::SystemComposer {
    struct Needs {
        Chat& chat;
    } needs;
    composition::OnComponent<FilteredMessageTypeVisibility> parts{
        composition::Timing::Start, [this](FilteredMessageTypeVisibility& part) {
            const auto isHidden = [this](ChatMessageType type) { return needs.chat.IsHidden(type); };
            if (!part.MessageTypes.empty() && std::ranges::all_of(part.MessageTypes, isHidden)) part.Hide();
        }};
};

}  // namespace features::teams
