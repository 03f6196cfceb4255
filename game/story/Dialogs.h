#pragma once

// Who says what in a task.

#include "game/story/Tasks.h"

namespace story {

class COMPONENT() MapActionDialog : public MapAction {
public:
    FIELD() std::string speaker;  // of the characters in People.view
    FIELD() std::string pose;     // the mood of the face; empty: as before
    FIELD() std::string text;     // in English
};
class COMPONENT() MapActionCloseDialog : public MapAction {};

}  // namespace story
