/*
 * Drives a form with a name field and a mail field through simulated taps and keystrokes, and
 * checks texts, events and verdicts. The fixture builds both fields in code. A tap reaches a field
 * through its button, and typed text arrives with the next frame. The last test has a second form,
 * whose fields are still hidden when it gets its first frame.
 */
#include "game/ui/InputFields.h"

#include "game/ui/Label.h"
#include "game/ui/UITestTypes.h"
#include "game/ui/spare/InputChecks.h"

using namespace testtypes;

namespace {

class InputFieldsTest : public Screen {
protected:
    InputFieldsTest() : form(Make("form", {0, 0, 400, 600}).GetObject().Add<InputFieldsForm>()) {
        name = AddField("name", 100, "Team name", 10);
        name->GetObject().Add<InputEmojiSanitizer>();
        name->GetObject().Add<InputDefaultOrEmptyValidator>();
        mail = AddField("mail", -100, "E-mail", -1);
        mail->GetObject().Add<InputEmailValidator>();
        Frames(1);
    }

    // The label's text is set before the field is added and serves as its placeholder. The button
    // sends "OnSelected" to its own object, which is how a tap comes to raise the field's Selected
    // event.
    Handle<InputField> AddField(const std::string& id, float y, const std::string& placeholder, int limit) {
        Object& object = Make(id, {0, y, 200, 40}, &form.GetObject(), -1).GetObject();
        auto& label = object.Add<UILabel>();
        label.text = placeholder;
        auto& field = object.Add<InputField>();
        field.Id = id;
        field.characterLimit = limit;
        auto& button = object.Add<UIButton>();
        button.receiver = object;
        button.methodName = "OnSelected";
        form.fields.push_back(field);
        return field;
    }
    static void Type(std::string_view text) {
        engine::Input::Typed(text);
        // The keyboard handler takes up the input in its Update, so a frame has to pass before the
        // text can be checked.
        Frames(1);
    }

    InputFieldsForm& form;
    Handle<InputField> name, mail;
};

}  // namespace

TEST_F(InputFieldsTest, WhatIsTypedGoesIntoTheTappedField) {
    std::string changes, submitted;
    Frames(1);
    const float paler = name->Label().color.a;
    On changed{form.InputChanged, [&](const std::string& text) { changes += text + ","; }};
    On submit{form.Submit, [&](const std::string& text) { submitted = text; }};
    Tap({0, 100});
    EXPECT_EQ(name->Text(), "") << "the placeholder makes room";
    Type("Roses");
    // Five letters are there and the limit is 10, so five more characters fit: " of t".
    Type(" of the valley");
    EXPECT_EQ(name->Text(), "Roses of t");
    EXPECT_EQ(changes, "Roses,Roses of t,");
    EXPECT_GT(name->Label().color.a, paler) << "a placeholder doesn't look like something written";

    Tap({0, -100});
    Type("me@home.org");
    EXPECT_EQ(name->Text(), "Roses of t");
    Type("\n");
    EXPECT_EQ(submitted, "me@home.org");
    Type("x");
    EXPECT_EQ(mail->Text(), "me@home.org") << "the keyboard is closed";

    Tap({0, 100});
    // Ten backspaces take away exactly the ten characters of "Roses of t".
    Type(std::string(10, '\b'));
    Tap({0, -100});
    EXPECT_EQ(name->Text(), "Team name") << "left empty, it shows its placeholder again";
    EXPECT_TRUE(form.IsInputValid("mail"));
    EXPECT_FALSE(form.IsInputValid());

    EXPECT_EQ(name->Typed(), "");
    Tap({0, 100});
    Type("Team name");
    EXPECT_EQ(name->Typed(), "Team name") << "he may write just that";
}

TEST_F(InputFieldsTest, TheFormTellsWhatIsWrong) {
    EXPECT_FALSE(form.IsInputValid());
    EXPECT_EQ(form.GetErrorMessage(), "Team name cannot be empty\n'E-mail' Is not a valid email address\n");
    EXPECT_FALSE(form.IsInputValid("nobody"));
    struct Case {
        std::string name, mail;
        bool valid;
    };
    // The emoji sanitizer leaves nothing of the second name, and the third is white space, so both
    // count as empty. Of the addresses, "a.b@c" passes with its dot before the @, while "a@b" has
    // no dot and fails.
    for (auto& [first, second, valid] : std::vector<Case>{
             {"Roses", "a.b@c", true}, {"😀😀", "a@b.c", false}, {"  ", "a@b.c", false}, {"Roses", "a@b", false}}) {
        form.SetFieldValues({{"name", first}, {"mail", second}});
        EXPECT_EQ(form.IsInputValid(), valid) << first << " " << second;
    }
}

TEST_F(InputFieldsTest, OneThatIsHiddenAtFirstKnowsItsPlaceholderInEveryLanguage) {
    // Other texts get a mark, so that translating "Nachricht" a second time would show.
    UILabel::Localize = [](const std::string& text) {
        return text == "Message" ? "Nachricht" : text + " (untranslated)";
    };
    Object& footer = Make("footer", {0, 0, 400, 600}).GetObject();
    Object& writing = Make("writing", {0, 0, 400, 600}, &footer).GetObject();
    // Inactive before the fields are added, so that they are hidden from the start.
    writing.SetActive(false);
    auto& later = footer.Add<InputFieldsForm>();
    form.GetObject().SetActive(false);
    auto add = [&](const std::string& id, float y) {
        Object& object = Make(id, {0, y, 200, 40}, &writing, -1).GetObject();
        object.Add<UILabel>().text = "Message";
        auto& field = object.Add<InputField>();
        field.Id = id;
        later.fields.push_back(field);
        return Handle(field);
    };
    const auto untouched = add("untouched", 100), unsent = add("unsent", -100);
    Frames(1);
    unsent->SetText("Good morning");
    writing.SetActive(true);
    Frames(1);
    EXPECT_EQ(untouched->Text(), "Nachricht");
    EXPECT_EQ(untouched->Typed(), "");
    EXPECT_EQ(unsent->Typed(), "Good morning");
    untouched->OnSelected({});
    EXPECT_EQ(untouched->Text(), "") << "the placeholder makes room";
    // Localize is static and would go on translating in the tests that follow.
    UILabel::Localize = nullptr;
}
