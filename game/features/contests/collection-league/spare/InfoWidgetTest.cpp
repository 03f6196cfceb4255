/*
 * Checks with three and then four widgets in one scene which of them hide as others come and go.
 */
#include "game/features/contests/collection-league/spare/InfoWidget.h"

#include "engine/scene/Scene.h"

namespace features::contests {

TEST(InfoWidgetTest, TheThirdHidesWhereTwoAreAllowed) {
    std::vector<engine::Object*> objects;
    const auto add = [&](int maxVisible) {
        objects.push_back(&engine::Object::Create("info"));
        // The object is inactive while the widget gets its limit, so that Enabled finds maxVisible
        // already set.
        objects.back()->SetActive(false);
        objects.back()->Add<CollectionLeagueInfoWidget>().maxVisible = maxVisible;
        objects.back()->SetActive(true);
    };
    const auto shown = [&] {
        std::string text;
        for (auto* object : objects) text += object->IsActive() ? 'x' : '-';
        return text;
    };
    for (int i = 0; i < 3; ++i) add(2);
    EXPECT_EQ(shown(), "xx-");
    objects[0]->SetActive(false);
    objects[2]->SetActive(true);
    EXPECT_EQ(shown(), "-xx");
    // On are now the second, the third and this one. The third allows 2 and goes; the second
    // allows 2 as well, but it came first and stays.
    add(0);
    EXPECT_EQ(shown(), "-x-x") << "it allows any number, but there are three now";
    engine::Scene::Clear();
}

}  // namespace features::contests
