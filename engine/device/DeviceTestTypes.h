#pragma once

#include "engine/scene/Component.h"

namespace engine {

class COMPONENT() PhoneListener : public Component {
public:
    HANDLER void onResume() { heard.push_back("resume"); }
    HANDLER void onNewIntent(std::string link) { heard.push_back("link " + link); }
    HANDLER void onWindowFocusChanged(std::string focus) { heard.push_back("focus " + focus); }
    HANDLER void AlertViewClosed(std::string answer) { heard.push_back(answer); }
    std::vector<std::string> heard;
};

COMMAND("test.repeat", "Says a text again") COMMAND("test.echo", "The same by another name") std::string Repeat(
    const std::string& text, int times);

}  // namespace engine
