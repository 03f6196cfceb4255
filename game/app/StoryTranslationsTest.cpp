#include "engine/assets/Bundle.h"
#include "engine/base/Files.h"
#include "engine/scene/Template.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Translations.h"
#include "game/map/Props.h"
#include "game/story/Story.h"

using namespace story;

// "Which bench?" on all maps.
static std::set<std::string> QuestionsOfThings() {
    using engine::Bundle;
    std::set<std::string> questions;
    for (auto& file : engine::Files::List(Bundle::Packaged(""), "*.assetbundle")) {
        const auto bundle = Bundle::Open(Bundle::Packaged(file));
        for (auto& path : bundle->Scenes())
            if (const auto scene = bundle->Load<engine::Template>(path))
                for (auto* prop : scene->Root().FindAllBelow<map::MapProp>(engine::Inactive::Include))
                    if (!prop->question.empty()) questions.insert(prop->question);
    }
    return questions;
}

// A line that has been changed in English falls back to English everywhere, and nobody notices.
TEST(StoryTranslationsTest, EveryLineOfTheStoryIsThereInEachLanguage) {
    features::TestGame game;
    auto& loader = game.Get<ChapterTaskLoader>();
    const auto database = game.Get<content::IVistelAssetLoader>().LoadAsset<TaskInfoDatabase>();
    struct Language {
        LocalizationRuntime texts;
        std::vector<std::string> missing;
    };
    std::map<foundation::LanguageCode, Language> languages;
    for (auto code : {foundation::LanguageCode::DE, foundation::LanguageCode::JA}) languages[code].texts.Choose(code);
    size_t lines = 0;
    auto check = [&](const std::string& text, const std::string& context) {
        ++lines;
        for (auto& [code, language] : languages)
            if (language.texts.Get(text, context) == text)
                language.missing.push_back(
                    fmt::format("\"{}\" ({})", text, context.empty() ? "MapProps.json" : context));
    };
    for (auto& info : database->tasks) {
        Fiber loading([&](this auto) -> Routine<> {
            const LoadedTask loaded = co_await loader.LoadTask(&info);
            if (!loaded.task) throw std::runtime_error(info.ID + " can't be read");
            for (auto* action : loaded.task->GetActions())
                for (auto& text : action->Texts()) check(text, loaded.task->TextContext());
        }());
        for (int i = 0; i < 600 && !loading.IsTerminated(); ++i) game.Frames(1);
        ASSERT_TRUE(loading.IsTerminated()) << info.ID;
        if (info.StarsRequired > 0) check(info.Title, ChapterContext({info.StorylineId, info.Chapter}) + "/Task Title");
    }
    for (auto& question : QuestionsOfThings()) check(question, "");
    EXPECT_GT(lines, 150u);
    for (auto& [code, language] : languages)  // a line each: none hides behind the other's
        EXPECT_TRUE(language.missing.empty())
            << TypeOf<LanguageCode>.NameOf(int(code)) << " lacks " << language.missing.size() << ": "
            << fmt::format("{}", fmt::join(language.missing, ", "));
}

// Where a phrase ends, a line may; so nobody reads "plea" and "se".
TEST(StoryTranslationsTest, NoPhraseOfJapaneseEndsWithinAWord) {
    features::TestGame game;
    size_t phrases = 0;
    foundation::ForEachTranslation([&](const std::string& source, const std::string&, const Json::Object& languages) {
        for (auto& [language, text] : languages) {
            phrases += text.Text().contains("\u200B");
            for (auto* cut : {"くだ\u200Bさ", "ま\u200Bしょう", "お\u200B庭", "受\u200B信"})
                EXPECT_FALSE(text.Text().contains(cut)) << source;
            EXPECT_FALSE(text.Text().contains("ードでき")) << source << ": as one phrase it is too long for a line";
            EXPECT_FALSE(text.Text().contains("：{")) << source << ": nor does a line end in what is filled in";
        }
    });
    EXPECT_GT(phrases, 300u);
}
