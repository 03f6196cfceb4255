#include "game/story/TaskText.h"

#include "engine/scene/Template.h"
#include "game/story/ActionLogicTestTypes.h"
#include "game/story/Baking.h"
#include "game/story/Choices.h"
#include "game/story/Dialogs.h"
#include "game/ui/Label.h"

using namespace story;
using engine::Template;

TEST(TaskText, AWriterSeesWhatThePlayerWillSee) {
    auto made = Template::Read(ReadTask(R"(
# The first one that costs something.
task "Mend the bench" stars=2 map=Woods
Count name=walk frames=3 dontWait
Odrin: I used to read here: every evening.
    Pemmet happy: "Room for two!"    # he sits down
Pemmet to Odrin:Who sat on #2?
Juno sad to Odrin happy: Who fell?
MultiTap prompt="Where is it?"
    Tap by=Barrow isCorrect "Odrin sad: My hat!"
    Tap at=[3,4] "Juno to Odrin happy: A \"boot\"."
Count)",
                                        "2a-Bench.task"),
                               "2a-Bench.task");
    auto& task = *made->Root().Get<MapTask>();
    EXPECT_EQ(task.title, "Mend the bench");
    EXPECT_EQ(task.starsRequired, 2);
    EXPECT_EQ(task.mapID, "Woods");
    ASSERT_EQ(task.GetActions().size(), 7u);
    auto& walk = dynamic_cast<test::MapActionCount&>(*task.GetActions()[0]);
    EXPECT_TRUE(walk.dontWait);
    EXPECT_EQ(walk.frames, 3);
    auto lines = task.GetActionsOfType<MapActionDialog>();
    EXPECT_EQ(lines[0]->text, "I used to read here: every evening.");
    EXPECT_EQ(lines[1]->speaker + "/" + lines[1]->pose + "/" + lines[1]->text, "Pemmet/happy/\"Room for two!\"");
    EXPECT_EQ(lines[2]->text, "Who sat on #2?");
    EXPECT_EQ(lines[2]->speaker + lines[2]->pose + ">" + lines[2]->listener + lines[2]->listenerPose, "Pemmet>Odrin");
    EXPECT_EQ(lines[3]->speaker + lines[3]->pose + ">" + lines[3]->listener + lines[3]->listenerPose,
              "Junosad>Odrinhappy");
    auto& taps = task.GetActionsOfType<MapActionMultiTap>().front()->taps;
    ASSERT_EQ(taps.size(), 2u);
    EXPECT_EQ(taps[0].thing + "/" + taps[0].speaker + "/" + taps[0].pose + "/" + taps[0].text,
              "Barrow/Odrin/sad/My hat!");
    EXPECT_TRUE(taps[0].isCorrect && !taps[1].isCorrect);
    EXPECT_EQ(taps[1].speaker + ">" + taps[1].listener + taps[1].listenerPose + "/" + taps[1].text,
              "Juno>Odrinhappy/A \"boot\".");
}

TEST(TaskText, WhatIsWrongIsNamedWithItsLine) {
    for (auto& [text, message] : std::vector<std::pair<std::string, std::string>>{
             {"", "T.task:1: the task is empty"},
             {"Odrin: Hello!", "T.task:1: a task begins with: task \"Its title\""},
             {"task \"A\"\nJump high=1",
              "T.task:2: there is no action 'Jump', nor a colon after a name; there are: Wait "},
             {"task \"A\" star=2",
              "T.task:1: MapTask has no field 'star'; it has: id, title, actionType, stars, map, "},
             {"task \"A\"\n\nCount frames=many", "T.task:3: "},
             {"task \"A\"\nCount speed=3", "T.task:2: "}}) {
        try {
            Template::Read(ReadTask(text, "T.task"), "T.task");
            ADD_FAILURE() << text;
        } catch (const std::exception& error) {
            EXPECT_EQ(std::string(error.what()).substr(0, message.size()), message) << error.what();
        }
    }
}

// Of three that stand side by side, the next one may wait for two.
TEST(TaskText, TheFilesNameSaysWhatATaskComesAfter) {
    std::vector<std::pair<FlowchartBox, ITaskInfo>> tasks;
    for (const char* file : {"1-Start", "2a-Lamp", "2b-Bench", "2c-Pond", "3ab-Table", "4-End"})
        tasks.push_back({BoxOf(file), {.ID = file}});
    CalculateHierarchy(tasks);
    using Ids = std::vector<std::string>;
    EXPECT_EQ(tasks[4].second.ParentTaskIds, (Ids{"2a-Lamp", "2b-Bench"}));
    EXPECT_EQ(tasks[5].second.ParentTaskIds, (Ids{"2c-Pond", "3ab-Table"}));
    for (const char* wrong : {"Bench", "0-Bench", "3", "3B-Bench", "3ba-Bench", "3abc-Bench"})
        EXPECT_THROW(BoxOf(wrong), std::invalid_argument) << wrong;
}
