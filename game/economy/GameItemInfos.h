#pragma once

// Items of another kind than the inventory's, for whoever writes settings: whoever takes them names them, and GameItemIds lists them.
//
//     static const GameItemInfos sprints{"Race", [] { return std::vector<std::string>{"Sprint"}; }};      // "Race|Sprint"

namespace economy {

class GameItemInfos {
public:
    GameItemInfos(std::string domain, std::function<std::vector<std::string>()> items);
    ~GameItemInfos();
    GameItemInfos(const GameItemInfos&) = delete;

private:
    const std::string domain;
};

}  // namespace economy
