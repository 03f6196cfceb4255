/*
 * Checks from three sides that the texts of the game have translations. The first test loads the
 * tasks, scenes and speakers and looks their texts up in German and Japanese; the second reads the
 * C++ sources as plain text and picks out the literals handed to L::Get and L::Format; the third
 * looks for bad line breaks in the translations. Each one also counts what it has seen, so that a
 * run that finds nothing fails instead of passing.
 */
#include "engine/assets/Bundle.h"
#include "engine/base/Files.h"
#include "engine/scene/Template.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Translations.h"
#include "game/map/Props.h"
#include "game/story/Dialogs.h"
#include "game/story/Story.h"
#include "game/video/Video.h"

using namespace story;

// "Which bench?" on all maps, and what is read in films; each with its context.
static std::set<std::pair<std::string, std::string>> TextsOfScenes() {
    using engine::Bundle;
    // A set, so a question that stands on several maps is checked and reported once.
    std::set<std::pair<std::string, std::string>> texts;
    for (auto& file : engine::Files::List(Bundle::Packaged(""), "*.assetbundle")) {
        const auto bundle = Bundle::Open(Bundle::Packaged(file));
        for (auto& path : bundle->Scenes()) {
            const auto scene = bundle->Load<engine::Template>(path);
            if (!scene) continue;
            for (auto* prop : scene->Root().FindAllBelow<map::MapProp>(engine::Inactive::Include))
                if (!prop->question.empty()) texts.emplace(prop->question, "");
            for (auto* film : scene->Root().FindAllBelow<video::Film>(engine::Inactive::Include))
                for (size_t i = 0; film->subtitles && i < film->subtitles->subtitles.size(); ++i)
                    texts.emplace(film->subtitles->subtitles[i].text, film->subtitles->ContextOf(i));
        }
    }
    return texts;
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
    // Each language gets a runtime of its own, so both can be asked side by side whatever language
    // the game itself has chosen.
    for (auto code : {foundation::LanguageCode::DE, foundation::LanguageCode::JA}) languages[code].texts.Choose(code);
    size_t lines = 0;
    auto check = [&](const std::string& text, const std::string& context, bool isName = false) {
        ++lines;
        for (auto& [code, language] : languages) {
            if (isName && code == LanguageCode::DE) continue;  // Rosa is Rosa there
            // A missing translation shows itself by the English text coming back. So a translation
            // that is spelled like the English counts as missing too, which is why names are
            // passed over in German above.
            if (language.texts.Get(text, context) == text)
                language.missing.push_back(
                    fmt::format("\"{}\" ({})", text, context.empty() ? "MapProps.json" : context));
        }
    };
    for (auto& info : database->tasks) {
        // The lambda takes itself by value (`this auto`), so its captures live on in the
        // coroutine. The lambda object is a temporary and gone after this statement, while the
        // fiber still runs during the frames below.
        Fiber loading([&](this auto) -> Routine<> {
            const LoadedTask loaded = co_await loader.LoadTask(&info);
            if (!loaded.task) throw std::runtime_error(info.ID + " can't be read");
            for (auto* action : loaded.task->GetActions())
                for (auto& text : action->Texts()) check(text, loaded.task->TextContext());
        }());
        // Loading goes on while frames pass. After 600 of them the test gives up and names the
        // task, rather than hang.
        for (int i = 0; i < 600 && !loading.IsTerminated(); ++i) game.Frames(1);
        ASSERT_TRUE(loading.IsTerminated()) << info.ID;
        // A task that costs no stars isn't checked for its title.
        if (info.StarsRequired > 0) check(info.Title, ChapterContext({info.StorylineId, info.Chapter}) + "/Task Title");
    }
    for (auto& [text, context] : TextsOfScenes()) check(text, context);
    const auto people = game.Get<content::IVistelAssetLoader>().LoadAsset<DialogCharacterDatabase>();
    for (auto& speaker : people->characters) check(speaker.Name, "Dialog Character Name", true);
    EXPECT_GT(lines, 150u);
    for (auto& [code, language] : languages)  // a line each: none hides behind the other's
        EXPECT_TRUE(language.missing.empty())
            << TypeOf<LanguageCode>.NameOf(int(code)) << " lacks " << language.missing.size() << ": "
            << fmt::format("{}", fmt::join(language.missing, ", "));
}

// The texts in each argument of a call, whose source begins behind its bracket: of `isOne ? "day" : "days", "menu"` these are
// "day" and "days", and "menu".
static std::vector<std::vector<std::string>> TextsOfCall(std::string_view source) {
    // The opening bracket is already behind us, so depth begins at 1 and the loop ends at the
    // bracket that closes the call. If none does, at() throws at the end of the source.
    std::vector<std::vector<std::string>> arguments(1);
    bool goesOn = false;  // as the same text, in another pair of quotes
    int depth = 1;
    for (size_t at = 0; depth > 0; ++at) {
        const char sign = source.at(at);
        if (std::isspace(static_cast<unsigned char>(sign))) continue;
        if (sign == '"') {
            // From quote to quote; a backslash takes the next sign with it, so \" doesn't end the
            // text. Parsing the piece as JSON then resolves the escapes.
            const size_t start = at++;
            while (source.at(at) != '"') at += source[at] == '\\' ? 2 : 1;
            if (!goesOn) arguments.back().emplace_back();
            arguments.back().back() += Json::Parse(source.substr(start, at + 1 - start)).Text();
        }
        // Blanks are skipped above and leave this as it is: "Good " "day" becomes the one text
        // "Good day". Another sign between two texts, such as the colon of a choice, makes them
        // two.
        goesOn = sign == '"';
        depth += (sign == '(' || sign == '{') - (sign == ')' || sign == '}');
        // A comma within inner brackets parts nothing: in `Max(a, b), "menu"` the first stands at
        // depth 2, the second at depth 1, so there are two arguments.
        if (sign == ',' && depth == 1) arguments.emplace_back();
    }
    return arguments;
}

// The line break after a remark stays, so the line numbers in the failures below still fit the
// file.
static std::string SourceWithoutRemarks(const std::string& file) {
    std::string source = *engine::Files::Read(file);
    for (size_t at = 0; (at = source.find("//", at)) != source.npos; ++at)
        if (at == 0 || std::isspace(static_cast<unsigned char>(source[at - 1])))  // and no address
            source.erase(at, source.find('\n', at) - at);
    return source;
}

// Two letters side by side make a word: "OK" has one, but in "x{0}" the x stands next to a
// bracket.
static bool HasWord(std::string_view text) {  // "x{0}" has none
    const auto isLetter = [](unsigned char sign) { return std::isalpha(sign) != 0; };
    return std::ranges::adjacent_find(text, std::logical_and(), isLetter) != text.end();
}

// Such as L::Get("Play"). The build sees only what stands in data.
TEST(StoryTranslationsTest, WhatTheSourceLooksUpIsTranslated) {
    std::set<std::string> known;
    foundation::ForEachTranslation([&](auto&, auto& key, auto&) { known.insert(key); });
    size_t texts = 0;
    const auto check = [&](const std::string& call, const std::string& source, size_t at, const std::string& file) {
        const auto arguments = TextsOfCall(std::string_view(source).substr(at));
        // What follows the text in L::Format isn't taken for a context. In L::Get, a second
        // argument without a literal counts as no context.
        const bool hasContext = call == "L::Get(" && arguments.size() > 1 && !arguments[1].empty();
        const std::string context = hasContext ? arguments[1][0] : "";
        for (auto& text : arguments[0]) {
            ++texts;
            if (HasWord(text) && !known.contains(TranslationKey(text, context)))
                ADD_FAILURE() << fmt::format("{}:{}: '{}' has no translations in assets/resources/Localization{}", file,
                                             std::count(source.begin(), source.begin() + at, '\n') + 1, text,
                                             hasContext ? fmt::format(", below \"@{}\"", context) : "");
        }
    };
    for (auto& name : engine::Files::List("game", "*", true)) {
        if (!(name.ends_with(".h") || name.ends_with(".cpp")) || name.ends_with("Test.cpp")) continue;
        const std::string file = "game/" + name, source = SourceWithoutRemarks(file);
        for (const std::string call : {"L::Get(", "L::Format("})
            for (size_t at = 0; (at = source.find(call, at)) != source.npos;)
                check(call, source, at += call.size(), file);
    }
    EXPECT_GT(texts, 400u);
}

// Where a phrase ends, a line may; so nobody reads "plea" and "se".
TEST(StoryTranslationsTest, NoPhraseOfJapaneseEndsWithinAWord) {
    features::TestGame game;
    size_t phrases = 0;
    foundation::ForEachTranslation([&](const std::string& source, const std::string&, const Json::Object& languages) {
        for (auto& [language, text] : languages) {
            // U+200B has no width and allows a line to break there. The pieces below are words
            // with such a break in their middle.
            phrases += text.Text().contains("\u200B");
            for (auto* cut : {"くだ\u200Bさ", "ま\u200Bしょう", "お\u200B庭", "受\u200B信"})
                EXPECT_FALSE(text.Text().contains(cut)) << source;
            EXPECT_FALSE(text.Text().contains("ードでき")) << source << ": as one phrase it is too long for a line";
            EXPECT_FALSE(text.Text().contains("：{")) << source << ": nor does a line end in what is filled in";
        }
    });
    EXPECT_GT(phrases, 300u);
}
