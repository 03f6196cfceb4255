#include "game/story/Tasks.h"

#include "game/foundation/Localization.h"

namespace story {

std::vector<MapAction*> MapTask::GetActions() const { return GetObject().GetAll<MapAction>(); }

std::string MapTask::TextContext() const { return ChapterContext({StorylineId, Chapter}) + "/" + FileName; }

std::string ChapterContext(const StorylineChapter& chapter) {
    return fmt::format("{}Chapter {:02}", chapter.StorylineId == "Main" ? "" : chapter.StorylineId + " ",
                       chapter.Chapter);
}

std::string ITaskInfo::GetLocalizedTitle() const {
    return L::Get(Title, ChapterContext({StorylineId, Chapter}) + "/Task Title");
}

void TaskInfoDatabase::AfterLoad() {
    for (auto& task : tasks) {
        if (!tasksById.emplace(task.ID, &task).second)
            throw std::invalid_argument(fmt::format("two tasks have the id '{}'", task.ID));
        taskListsByChapter[{task.StorylineId, task.Chapter}].push_back(&task);
    }
}

const ITaskInfo& TaskInfoDatabase::GetTaskInfo(const std::string& taskId) const {
    auto found = tasksById.find(taskId);
    if (found == tasksById.end()) throw std::out_of_range("Tried to load task info for unknown task id " + taskId);
    return *found->second;
}

const std::vector<const ITaskInfo*>& TaskInfoDatabase::GetTasksInChapter(const StorylineChapter& chapter) const {
    static const std::vector<const ITaskInfo*> none;
    auto found = taskListsByChapter.find(chapter);
    return found == taskListsByChapter.end() ? none : found->second;
}

void CalculateHierarchy(std::vector<std::pair<FlowchartBox, ITaskInfo>>& tasks) {
    std::ranges::stable_sort(tasks, {}, [](auto& task) { return std::pair(task.first.y, task.first.x); });
    auto isAbove = [](const FlowchartBox& upper, const FlowchartBox& lower) {
        return upper.y < lower.y && upper.x < lower.x + lower.width && lower.x < upper.x + upper.width;
    };
    for (auto& [box, task] : tasks) {
        for (auto& [upperBox, upper] : tasks) {
            // The nearest only: not what is above another one that is above this task.
            const bool isHidden = std::ranges::any_of(
                tasks, [&](auto& other) { return isAbove(other.first, box) && isAbove(upperBox, other.first); });
            if (!isAbove(upperBox, box) || isHidden) continue;
            task.ParentTaskIds.push_back(upper.ID);
            upper.ChildTaskIds.push_back(task.ID);
        }
    }
}

}  // namespace story
