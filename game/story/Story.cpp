#include "game/story/Story.h"

#include "engine/assets/Bundle.h"
#include "engine/scene/Template.h"
#include "game/foundation/Logging.h"

namespace story {

static LoadedTask Missing(std::string error) {
    Log::Error("Story", "{}", error);
    return {.error = std::move(error)};
}

Routine<LoadedTask> ChapterTaskLoader::LoadTask(const ITaskInfo* task) {
    auto database = assets.LoadAsset<StorylineDatabase>();
    const auto* bundle = database->GetStoryline(task->StorylineId).BundleOf(task->Chapter);
    if (!bundle) co_return LoadedTask{};
    const std::string name = *bundle;
    auto result = co_await requests.CreateRequest({name}).Download();
    if (!result.Success())
        co_return Missing(fmt::format("Failed to load asset bundle {} for storyline {} chapter {}: {}", name,
                                      task->StorylineId, task->Chapter, result.error));
    const Handle<engine::Template> made = dynamic_cast<engine::Template*>(
        result.assetBundle->AssetSource::Load(TypeOf<engine::Template>, task->TemplateFileName));
    if (!made && co_await requests.Refuse({name})) co_return co_await LoadTask(task);
    if (!made) co_return Missing(fmt::format("There is no task {} in {}", task->TemplateFileName, name));
    auto* found = made->Root().Get<MapTask>();
    found->StorylineId = task->StorylineId;
    found->Chapter = task->Chapter;
    found->FileName = task->TemplateFileName;
    // Without a handle it would go when the game makes room, also in the middle of the task.
    co_return LoadedTask{.task = found,
                         .content = std::make_shared<std::pair<decltype(result.assetBundle), Handle<engine::Template>>>(
                             result.assetBundle, made)};
}

Routine<> StorySystem::ClearScreen() {
    co_await dialogs.CloseDialog();
    co_await screens.ShowMap();
}

}  // namespace story
