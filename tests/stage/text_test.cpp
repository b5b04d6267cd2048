#include <gtest/gtest.h>

#include "stage/painter.h"
#include "stage/reading_order.h"
#include "stage/stage.h"

// Without fonts every letter is half as wide as its size, and a line 1.2 times as high.
namespace stage {
namespace {

const TextFormat plain{.size = 20};

std::string lines(const TextField& field) {
    std::string result;
    for (std::size_t i = 0; i < field.lineCount(); ++i) result += field.lineText(i) + "|";
    return result;
}

TEST(Texts, BreakIntoLines) {
    struct Case {
        const char* text;
        double width;  // in letters
        const char* lines;
    };
    for (const Case& c : {Case{"", 5, "|"},
                          {"one two", 20, "one two|"},
                          {"one two", 5, "one |two|"},
                          {"one  two", 3, "one  |two|"},
                          {"a\nb\n\nc\n", 5, "a|b||c||"},
                          {"abcdefgh ij", 3, "abc|def|gh |ij|"},
                          {"żółć", 3, "żół|ć|"},
                          {"ab", 1, "a|b|"},
                          {"ab", 0, "a|b|"},
                          {"a b c d", 3, "a b |c d|"}}) {
        const auto field = TextField::make(c.text, plain);
        field->setWordWrap(true);
        field->setField({0, 0, c.width * 10 + 2 * TextField::margin, 100});
        EXPECT_EQ(lines(*field), c.lines) << c.text;
        const auto log = TextField::make("", plain);  // the same text, letter by letter
        log->setWordWrap(true);
        log->setField(field->field());
        for (const char letter : std::string_view(c.text)) {
            log->appendText(std::string_view(&letter, 1));
            log->textHeight();
        }
        EXPECT_EQ(lines(*log), c.lines) << c.text;
        EXPECT_DOUBLE_EQ(log->textHeight(), field->textHeight());
    }
    EXPECT_EQ(lines(*TextField::make("a\r\nb\rc", plain)), "a|b|c|");
}

TEST(Texts, BecomeEquallyLongLinesWhenCentred) {
    const auto field = TextField::make("aaa bbb ccc d\nabcdefgh i j", {.size = 20, .align = Align::centre});
    field->setWordWrap(true);
    field->setField({0, 0, 110 + 2 * TextField::margin, 100});
    EXPECT_EQ(lines(*field), "aaa bbb |ccc d|abcdefgh |i j|") << "but no word is cut for it";
}

TEST(Texts, StandInTheMiddleOfABoxWhenAsked) {
    const auto field = TextField::make("ab", plain);
    field->setField({0, 0, 60, 100});
    const auto middle = [&] {
        Pixels pixels(100, 100);
        drawInto(pixels, *field, field->matrix());
        const Rect letters = pixels.opaqueArea();
        return letters.y + letters.height / 2;
    };
    EXPECT_LT(middle(), 20);
    field->setMiddle(true);
    EXPECT_NEAR(middle(), 50, 3);
    field->setFormat({.size = 10});
    EXPECT_NEAR(middle(), 50, 3);
    field->setAutoSize(AutoSize::left);
    EXPECT_NEAR(middle(), 50, 3);
}

TEST(Texts, AreMeasuredWithoutTheMargin) {
    const auto field = TextField::make("four\nletters", plain);
    EXPECT_EQ(field->textWidth(), 70);
    EXPECT_EQ(field->textHeight(), 48);
    field->setAutoSize(AutoSize::left);
    EXPECT_EQ(field->fieldWidth(), 74);
    EXPECT_EQ(field->fieldHeight(), 52);
    field->scaleX = 2;
    EXPECT_EQ(field->width(), 148);
    field->setAutoSize(AutoSize::none);
    field->setWidth(50);
    EXPECT_EQ(field->fieldWidth(), 25);
    EXPECT_EQ(field->scaleX, 2);
}

TEST(Texts, GrowAwayFromTheEdgeThatStaysPut) {
    for (const auto& [autoSize, edge] : {std::pair(AutoSize::left, 0.0), {AutoSize::centre, 0.5}, {AutoSize::right, 1.0}}) {
        const auto parent = Container::make();
        const auto field = TextField::make("ab", plain);
        parent->addChild(field);
        field->scaleX = 3;
        field->setAutoSize(autoSize);
        const auto place = [&] { return field->bounds(*parent).x + edge * field->width(); };
        const double before = place();
        field->setText("a longer text");
        EXPECT_NEAR(place(), before, 1e-9);
        EXPECT_NEAR(field->width(), 3 * 134, 1e-9);
        EXPECT_EQ(field->x, field->bounds(*parent).x) << "the corner of a text is its origin";
    }
}

TEST(Texts, MixFormats) {
    const auto field = TextField::make("żółty ser", plain);
    field->setFormat({.size = 40, .colour = 0xff0000}, 6, 9);
    EXPECT_EQ(field->textWidth(), 6 * 10 + 3 * 20);
    EXPECT_FALSE(field->format().size);
    EXPECT_EQ(field->format().font, plain.font);
    EXPECT_EQ(field->largestSize(), 40);
    field->setFormat({.size = 30}, 3, 7);
    EXPECT_EQ(field->textWidth(), 3 * 10 + 4 * 15 + 2 * 20);
    field->setFormat({.size = 10});
    EXPECT_EQ(field->format().size, 10);
    field->setText("new");
    EXPECT_EQ(field->format().size, 20) << "new text takes the default format";
}

TEST(Texts, UnderstandALittleHtml) {
    const auto field = TextField::make("", plain);
    field->setHtmlText(
        "<p align='center'>Fish &amp; <b>chips</b></p><i>1 &lt; 2</i><br/><font size=\"40\" color='#ff8800'>&#x141;</font> & <>");
    EXPECT_EQ(field->text(), "Fish & chips\n1 < 2\nŁ & ");
    EXPECT_EQ(field->largestSize(), 40);
    EXPECT_FALSE(field->format().align);
    for (const char* broken : {"<", "&", "<b", "<font size=", "<font =>x", "</b></b>x", "<p align='", "&#;&#xffffffffff;"})
        field->setHtmlText(broken);
}

TEST(Texts, ScrollByLines) {
    const auto field = TextField::make("1\n2\n3\n4\n5", plain);
    field->setField({0, 0, 100, 2 * 24 + 2 * TextField::margin});
    EXPECT_EQ(field->maxScrollLine(), 3u);
    int changes = 0;
    field->addEventListener(events::change, [&] { ++changes; });
    field->setScrollLine(99);
    EXPECT_EQ(field->scrollLine(), 3u);
    EXPECT_EQ(changes, 1);
    field->setText("short");
    EXPECT_EQ(field->scrollLine(), 0u);
}

TEST(Texts, AreTyped) {
    const auto stage = Stage::make();
    const auto field = TextField::make("", plain);
    field->input = true;
    field->maxCharacters = 4;
    field->allowedCharacters = "abcż";
    stage->addChild(field);
    stage->textTyped("a");
    EXPECT_EQ(field->text(), "") << "nobody has tapped it";
    stage->pointerPressed({10, 10});
    stage->pointerReleased({10, 10});
    stage->textTyped("aXżż");
    EXPECT_EQ(field->text(), "ażż");
    stage->keyPressed(keys::left, 0);
    stage->keyPressed(keys::backspace, 0);
    EXPECT_EQ(field->text(), "aż");
    stage->textTyped("bcabc");
    EXPECT_EQ(field->text(), "abcż");
    stage->keyPressed(keys::home, 0);
    stage->keyPressed(keys::del, 0);
    EXPECT_EQ(field->text(), "bcż");
    stage->addEventListener(events::keyDown, [](Event& event) { event.preventDefault(); });
    EXPECT_FALSE(stage->keyPressed(keys::del, 0));
    EXPECT_EQ(field->text(), "bcż");
    field->removeFromParent();
    EXPECT_EQ(stage->focus(), nullptr);
}

struct RowOfFields : testing::Test {
    RowOfFields() {
        for (int i = 0; i < 3; ++i) {
            fields.push_back(TextField::make("", plain));
            fields[i]->input = true;
            fields[i]->maxCharacters = 4;
            if (i > 0) fields[i - 1]->next = fields[i];
            stage->addChild(fields[i]);
        }
    }
    std::string typed() const { return fields[0]->text() + "-" + fields[1]->text() + "-" + fields[2]->text(); }

    std::shared_ptr<Stage> stage = Stage::make();
    std::vector<std::shared_ptr<TextField>> fields;
};

TEST_F(RowOfFields, TypingGoesOnInTheNextOne) {
    stage->setFocus(fields[0]);
    stage->textTyped("abcd");
    EXPECT_EQ(stage->focus(), fields[1]) << "the first one is full";
    stage->textTyped("efghijklmn");
    EXPECT_EQ(typed(), "abcd-efgh-ijkl") << "pasted";
    stage->setFocus(fields[0]);
    stage->textTyped("x");
    EXPECT_EQ(stage->focus(), fields[0]);
    EXPECT_EQ(typed(), "abcd-efgh-ijkl") << "what stands there stays";
}

TEST_F(RowOfFields, TabGoesOnAndBackspaceGoesBackOnceAFieldIsEmpty) {
    stage->setFocus(fields[0]);
    stage->textTyped("abcd");
    stage->keyPressed(keys::backspace, 0);
    EXPECT_EQ(stage->focus(), fields[0]);
    EXPECT_EQ(fields[0]->text(), "abc");
    for (int i = 0; i < 3; ++i) stage->keyPressed(keys::tab, 0);
    EXPECT_EQ(stage->focus(), fields[2]) << "it is the last one";
}

TEST_F(RowOfFields, FindTheCodeInWhateverIsPasted) {
    for (const auto& [pasted, expected] : {std::pair{"K7PX2M9QRT4W", "K7PX-2M9Q-RT4W"},
                                           {" k7px - 2m9q - rt4w\n", "k7px-2m9q-rt4w"},
                                           {"https://zestoria.example/redeem/?code=K7PX2M9QRT4W", "K7PX-2M9Q-RT4W"},
                                           {"Gib doch mal\nmeinen Code K7PX 2M9Q RT4W ein, Oma! Viel Spaß!", "K7PX-2M9Q-RT4W"},
                                           {"Celebrations! With this code ABCDEFGHJKLM you win.", "ABCD-EFGH-JKLM"}}) {
        for (const auto& field : fields) field->setText("old");
        stage->setFocus(fields[1]);
        stage->textTyped(pasted);
        EXPECT_EQ(typed(), expected);
    }
}

TEST(Texts, HaveNamesThatAreReadFromTheRight) {
    const auto seen = [](std::string_view line) {
        std::string result;
        for (const Stretch& stretch : readingOrder(line)) {
            const std::string_view part = line.substr(stretch.from, stretch.end - stretch.from);
            result += stretch.fromRight ? mirrored(part) : std::string(part);
        }
        return result;
    };
    for (const auto& [line, expected] : {std::pair{"Anna (24)", "Anna (24)"},
                                         {"אבג", "גבא"},
                                         {"אבג 12!", "!12 גבא"},
                                         {"אב (24) and Żaneta", "(24) בא and Żaneta"},
                                         {"Zoë, אב גד: 3", "Zoë, 3 :דג בא"},
                                         {"🍕אב", "בא🍕"},
                                         {"א\xff", "\uFFFDא"}})
        EXPECT_EQ(seen(line), expected) << line;
}

TEST(Texts, AreTypedFromTheRightToo) {
    const auto stage = Stage::make();
    const auto field = TextField::make("", plain);
    field->input = true;
    stage->addChild(field);
    stage->setFocus(field);
    stage->textTyped("אבג");
    const auto cursorIsAt = [&](int x) {  // it is higher than the letters
        Pixels pixels(60, 40);
        drawInto(pixels, *field);
        return pixels.alphaAt(x, 4) > 0;
    };
    EXPECT_TRUE(cursorIsAt(3));
    stage->keyPressed(keys::right, 0);
    EXPECT_TRUE(cursorIsAt(13));
    stage->keyPressed(keys::backspace, 0);
    EXPECT_EQ(field->text(), "אג");
    stage->keyPressed(keys::left, 0);
    stage->keyPressed(keys::backspace, 0);
    EXPECT_EQ(field->text(), "א");
}

}  // namespace
}  // namespace stage
