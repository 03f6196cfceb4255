#include "game/views/ActionRecord.h"

#include "engine/base/Clock.h"

namespace views {

std::string UIAction::ToString() const {
    return fmt::format("{:>7} {}   [{}]", frame, action, fmt::join(viewStack, ", "));
}

void ActionRecord::LogAction(std::string action) {
    actions.push_back({std::move(action), engine::Clock::FrameCount(), needs.views.GetViewNameStack()});
    if (actions.size() > mostActions) actions.pop_front();
    ActionLogged.Raise(actions.back());
}

void ActionRecord::LogButton(const ui::UIButton& button) {
    const Object& object = button.GetObject();
    const bool isMade = object.name.contains("_temp_") && object.Parent();  // for its place alone
    const std::string payload = button.ID >= 0 ? std::to_string(button.ID) : button.payload;
    LogAction(fmt::format("Button:{},RecievingMethod:{},Payload:{}", isMade ? object.Parent()->name : object.name,
                          button.methodName, payload.empty() ? "null" : payload));
}

std::string RecentActions(ActionRecord& record) {
    std::string text;
    for (auto& action : record.actions) text += action.ToString() + "\n";
    return text;
}

}  // namespace views
