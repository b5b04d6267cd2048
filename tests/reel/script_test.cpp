#include "assets/load_item.h"
#include "tests/reel/script_fixture.h"

namespace reel {
namespace {

using testing::AnyOf;

TEST_F(ScriptTest, AttributesSpeakALanguageOfTheirOwn) {
    ScriptValues& values = context.animParser->values;
    vars.setString("x", "5");
    vars.setString("link", "%x");
    vars.setString("on", "1");
    vars.setString("colour", "255");

    for (const auto& [text, number] : {std::pair{"12abc", 12},
                                       {"0x1f", 31},
                                       {"%x", 5},
                                       {"%link", 5},
                                       {"%x+10", 15},
                                       {"%x-10", -5},
                                       {"%-x", -5},
                                       {"%none+5", 5},
                                       {"%none", 0},
                                       {"", 7},
                                       {"%=9", 9},
                                       {"[4]", 4},
                                       {"[]", 0},
                                       {"-1", -1}})
        EXPECT_EQ(values.integer(text, 7), number) << text;
    for (const auto& [text, expected] : {std::pair{"%link", "5"}, {"%none", "d"}, {"%x+10", "d"}, {"[a]", "a"}, {"[]", ""}, {" %x", " %x"}})
        EXPECT_EQ(values.text(text, "d"), expected) << text;
    EXPECT_TRUE(values.flag("1"));
    EXPECT_FALSE(values.flag("%on")) << "of a variable only the word counts";
    EXPECT_EQ(values.hex("%colour"), 0x255u);
    EXPECT_EQ(values.hex("#ff0000"), 0u);
    EXPECT_TRUE(std::isnan(values.number("abc")));

    EXPECT_EQ(values.hex("%k=ff"), 0xffu);
    EXPECT_EQ(variable("k"), "ff");
    values.text("%a=%b=%x");
    EXPECT_EQ(variable("a") + variable("b"), "5") << "only the last one is written";
    const int drawn = values.integer("%k=~1_3");
    EXPECT_THAT(drawn, AnyOf(1, 2));
    EXPECT_EQ(variable("k"), std::to_string(drawn));
    EXPECT_THAT(values.text("[a, b]"), AnyOf("a", " b"));

    vars.setString("loop", "%loop");
    EXPECT_THROW(values.text("%loop"), std::runtime_error);
    EXPECT_EQ(values.text("%link"), "5") << "a fault leaves nothing behind";
}

TEST_F(ScriptTest, ATagThatFailsCostsOnlyItself) {
    script(R"(<data>
        <shape name="a">
            <shape name="b"><instance proto="missing"><shape/></instance></shape>
            <set key="x" value="10"/>
            <nonsense/>
        </shape>
        <fade/>
        <shape name="c"><set key="x" value="20"/></shape>
    </data>)");
    platform->step(20);
    EXPECT_EQ(find("a")->x, 10);
    EXPECT_EQ(find("b")->x, 0);
    EXPECT_EQ(find("c")->x, 20) << "its step is in its own list";

    script(R"(<proto name="made"><shape name="d"><pos x="5"/></shape></proto>
              <instance proto="made"/><instance proto="missing"/><set key="x" value="30"/>)");
    platform->step(20);
    EXPECT_EQ(find("d")->x, 5);
}

TEST_F(ScriptTest, BrokenScriptsDoNothing) {
    const std::size_t before = objects();
    script("<data><shape></data>");
    script(R"(<!DOCTYPE data [<!ENTITY shape SYSTEM "file:///etc/passwd">]><data>&shape;</data>)");
    script(R"(<proto name="a"><instance proto="a"/></proto><instance proto="a"/>)");
    script(R"(<proto name="a"><instance proto="a" target="a"/></proto><instance proto="a"/>)");
    EXPECT_EQ(objects(), before);
    script(R"(<shape name="one"/>words<shape name="two"/>)");
    EXPECT_NE(find("one"), nullptr);
    EXPECT_EQ(find("two"), nullptr);
}

TEST_F(ScriptTest, DisplayAttributes) {
    context.assetHash->putBitmapData("img", stage::Picture::whole(std::make_shared<stage::Pixels>(101, 51, 0xffffffff)));
    script(R"(<image src="img" name="middle" anchor="center" x="300" y="200" scalex="2" blend="add"/>
              <image src="img" name="corner" anchor="10,20"/>
              <shape name="half" alpha="0.5" scale="3" scalex="0" blend="ADD"/>
              <group name="window" w="100" h="50" panRect="0,0,50,50"><text text="s_hello" name="words"/></group>
              <group name="frame"><shape><image src="img"><text name="caption"/></image></shape></group>)");
    const auto middle = find<stage::Container>("middle");
    EXPECT_EQ(middle->childAt(0)->x, -50);
    EXPECT_EQ(middle->childAt(0)->y, -25);
    EXPECT_EQ(middle->x, 300);
    EXPECT_EQ(middle->scaleX, 2);
    EXPECT_EQ(middle->scaleY, 1);
    EXPECT_EQ(middle->blendMode, stage::BlendMode::add);
    EXPECT_EQ(find<stage::Container>("corner")->childAt(0)->y, -20);
    EXPECT_EQ(find("half")->scaleX, 3);
    EXPECT_EQ(find("half")->blendMode, stage::BlendMode::normal);
    EXPECT_EQ(find("window")->scrollRect, (stage::Rect{0, 0, 50, 50}));
    EXPECT_EQ(find("words")->parent(), find("window"));
    EXPECT_EQ(find("caption")->parent(), find("frame")) << "a picture can't hold it, the nearest group can";
}

TEST_F(ScriptTest, WhatAllStepsHaveIsReadAfterTheirOwn) {
    script(R"(<shape name="a"><scale end="%times=2" repeat="%times"/></shape>)");
    const auto scale = context.animControl->findAnimList(*find("a"))->findAnimByType<Scale>();
    ASSERT_TRUE(scale);
    EXPECT_EQ(scale->repeat, 2);
}

TEST_F(ScriptTest, AClipPlaysItsOwnFrames) {
    const auto clip = stage::Clip::make(std::make_shared<const stage::Symbol>(stage::Symbol{.frames = 5}));
    script(R"(<proto name="play"><animate start="1" end="5" dur="500"/></proto>)");
    context.animControl->makeProto("play", context.animControl->attachAnimList(this, clip));
    platform->step(320);
    EXPECT_EQ(clip->currentFrame(), 4);
}

TEST_F(ScriptTest, PrototypesAreBuiltAnewEachTime) {
    script(R"(<proto name="dot"><shape name="dot" x="%p.x" y="%p.y"><fade dur="100" killDob="true"/></shape></proto>
              <proto name="steps"><set key="x" value="%p.x"/></proto>)");
    EXPECT_EQ(find("dot"), nullptr);
    vars.setInt("p.x", 10);
    const auto first = context.animControl->makeProto("dot");
    vars.setInt("p.x", 20);
    const auto second = context.animControl->makeProto("dot", nullptr, context.popupLayer);
    EXPECT_EQ(first->dob->x, 10);
    EXPECT_EQ(second->dob->x, 20);
    EXPECT_EQ(second->dob->parent(), context.popupLayer.get());
    EXPECT_EQ(context.animControl->makeProto("steps", first), first);
    platform->step(20);
    EXPECT_EQ(first->dob->x, 20);
    platform->step(200);
    EXPECT_EQ(find("dot"), nullptr);
    EXPECT_EQ(context.animControl->makeProto("missing"), nullptr);

    script(R"(<instance proto="dot" defs="%p.x=7,%p.y=8" name="mine"/><set key="x" value="44"/>)");
    EXPECT_EQ(find("mine")->y, 8);
    platform->step(20);
    EXPECT_EQ(find("mine")->x, 44) << "steps behind an instance are its own";
}

TEST_F(ScriptTest, WhatMakesItselfWithoutEndIsLeftOut) {
    script(R"(<proto name="emitted"><shape><emit proto="emitted" vol="2"/></shape></proto>
              <proto name="inside"><group><instance proto="inside"/><instance proto="inside"/></group></proto>
              <proto name="later"><shape name="later"><emit proto="later" wait="100"/></shape></proto>)");
    for (const char* const proto : {"emitted", "inside", "later"}) context.animControl->makeProto(proto);
    platform->step(20);
    EXPECT_EQ(context.animControl->makeProto("emitted"), nullptr);
    EXPECT_EQ(context.animControl->makeProto("inside"), nullptr);
    EXPECT_NE(context.animControl->makeProto("later"), nullptr) << "this one takes its time";
}

TEST_F(ScriptTest, CodeAddsToWhatScriptsCanDo) {
    struct Next : IAnimParser {
        std::shared_ptr<AnimList> parseScript(const ScriptTokenizer&, ParserHelper) override { return nullptr; }
        void processChild(const ScriptTokenizer& node, ParserHelper& helper) override {
            helper.layer->addChild(stage::Container::make(node.getString("actor")));
        }
    } next;
    context.animParser->nextParser = &next;
    script(R"(<group name="stage"><curtain actor="cook"/></group>)");
    ASSERT_NE(find("cook"), nullptr);
    EXPECT_EQ(find("cook")->parent(), find("stage"));

    int made = 0;
    context.animControl->addAnimListCreator("puff", [&](const std::string&) {
        ++made;
        return context.animControl->attachAnimList(this);
    });
    EXPECT_NE(context.animControl->createAnimList("puff", 3), nullptr);
    EXPECT_EQ(made, 3);

    context.animControl->addPlacer("right", [](const stage::DisplayObject& emitter, const std::string& parms) {
        return stage::Point{emitter.x + std::stoi(parms), emitter.y};
    });
    script(R"(<proto name="dot"><group name="%dot"/></proto>
              <shape x="100" y="50"><emit proto="dot" place="right:30"/></shape>)");
    vars.setString("dot", "placed");
    platform->step(20);
    EXPECT_EQ(find("placed")->x, 130);
    EXPECT_EQ(find("placed")->y, 50);
    EXPECT_EQ(variable("emitX"), "130") << "the prototype knows it, too";
}

TEST_F(ScriptTest, SheetsAreCutAndJoined) {
    auto& store = *context.assetHash;
    const auto sheet = std::make_shared<stage::Pixels>(101, 50, 0xffff0000);
    sheet->set(34, 26, 0xff00ff00);
    store.putBitmapData("src", stage::Picture::whole(sheet));
    script(R"(<sheet src="src" base="f" cols="3" rows="2"/>
              <sheet dest="strip" list="f0,missing,f4"/>
              <overlay src="f4" dest="blue" hue="600"/>)");
    const stage::Picture frame = store.getBitmapData("f4");
    EXPECT_EQ(frame.columns, 33);
    EXPECT_EQ(frame.rows, 25);
    EXPECT_EQ(frame.pixels->get(frame.x + 1, frame.y + 1), 0xff00ff00);
    EXPECT_EQ(store.getBitmapData("f2").x, 66) << "what is left over lies behind the last one";
    EXPECT_FALSE(store.has("f6"));
    const stage::Picture strip = store.getBitmapData("strip");
    EXPECT_EQ(strip.columns, 99);
    EXPECT_EQ(strip.pixels->get(40, 10), 0xffffffff);
    EXPECT_EQ(strip.pixels->get(67, 1), 0xff00ff00);
    EXPECT_EQ(store.getBitmapData("blue").pixels->get(5, 5), 0xff0000ff);
    const auto seq = makeSeq(store, "f", 0, 6);
    EXPECT_EQ(seq.size(), 7u);
    EXPECT_FALSE(seq.back());
}

TEST_F(ScriptTest, EventsLeadFromOneStepToTheNext) {
    std::string heard;
    context.dispatcher->witness = [&](std::string_view key) {
        if (!key.starts_with("gtimer")) heard += std::string(key) + " ";
    };
    script(R"(<scene>
        <counter trigger="init.countdown" key="map.init" max="3"/>
        <listen key="go" value="5" block="true"/>
        <event key="gone"/>
        <var key="v" value="3.7" type="int"/>
    </scene>)");
    platform->step(20);
    for (int i = 0; i < 4; ++i) context.dispatcher->dispatchKeyEvent("init.countdown");
    context.dispatcher->dispatchKeyEvent("go", 6);
    platform->step(40);
    EXPECT_EQ(heard, "init.countdown init.countdown init.countdown map.init init.countdown go ") << "it counts three, once";
    heard.clear();
    context.dispatcher->dispatchKeyEvent("go", 5);
    platform->step(40);
    EXPECT_EQ(heard, "go gone ");
    EXPECT_EQ(variable("v"), "3");
}

TEST_F(ScriptTest, AGroupCanBeClicked) {
    int clicks = 0;
    context.dispatcher->addKeyListener("hit", [&] { ++clicks; });
    script(R"(<group x="100" y="100" w="200" h="100"><event key="hit" onclick="true" loop="true" repeat="1" killDob="true"/></group>)");
    const auto click = [&] {
        platform->step(stage::doubleTap);
        context.stage->pointerPressed({150, 150});
        context.stage->pointerReleased({150, 150});
        platform->step(20);
    };
    click();
    EXPECT_EQ(clicks, 1);
    click();
    click();
    EXPECT_EQ(clicks, 2);
    EXPECT_EQ(context.playfieldLayer->childCount(), 0u);
}

TEST_F(ScriptTest, StepsReachOtherObjects) {
    script(R"(<proto name="mark"><set key="alpha" value="0.5"/></proto>
              <proto name="bird"><shape name="bird"><fade wait="5000"/></shape></proto>
              <shape name="tapped"/><shape name="emitted"/><shape name="instance"/>
              <group name="nest"><shape name="egg"/><set target="~egg" key="x" value="77"/><set target="emitted" key="y" value="88"/></group>
              <shape x="300" y="300" w="100" h="100"><onclick proto="mark" target="tapped"/></shape>
              <shape><emit proto="mark" target="emitted"/><emit proto="bird" place="cursor" layer="popupLayer"/></shape>
              <instance proto="mark" target="instance"/>
              <scene><set target="instance" key="y" value="99"/></scene>)");
    context.stage->pointerMoved({350, 340});
    platform->step(20);
    context.stage->pointerPressed({320, 380});
    context.stage->pointerReleased({320, 380});
    platform->step(40);
    for (const char* const name : {"tapped", "emitted", "instance"}) EXPECT_EQ(find(name)->alpha, 0.5) << name;
    EXPECT_EQ(find("egg")->x, 77);
    EXPECT_EQ(find("emitted")->y, 88);
    EXPECT_EQ(find("instance")->y, 99) << "from a scene, which has no object of its own";
    EXPECT_EQ(find("bird")->parent(), context.popupLayer.get());
    EXPECT_EQ(find("bird")->y, 340);
}

TEST_F(ScriptTest, FramesAndListsAreSteered) {
    context.assetHash->putBitmapData("sheet", stage::Picture::whole(std::make_shared<stage::Pixels>(60, 10)));
    script(R"(<sheet src="sheet" base="f" cols="6"/>
              <image name="cook" src="f0"><animate base="f" end="3" start="0" loop="true"/><set key="seq" value="2" wait="100"/>
                  <set key="seq" value="f,4,5,400" wait="500"/></image>
              <shape name="cart"><move spd="1000"/><set key="pause" value="true" wait="100"/></shape>
              <shape><set target="cart" key="pause" value="false" wait="300"/></shape>)");
    platform->step(200);
    const auto frame = [&] { return find<stage::Bitmap>("cook")->picture.x / 10; };
    EXPECT_EQ(frame(), 2);
    const double stop = find("cart")->x;
    platform->step(80);
    EXPECT_EQ(find("cart")->x, stop);
    platform->step(60);
    EXPECT_GT(find("cart")->x, stop + 200) << "its clock went on";
    platform->step(200);
    EXPECT_GE(frame(), 4);
}

TEST_F(ScriptTest, AnEmitterKeepsItsTimesAndPlaces) {
    script(R"(<proto name="dot"><shape name="dot"><fade dur="10000"/></shape></proto>
              <shape x="100" y="50" visible="false"><emit proto="dot" vol="25" gap="100" dur="100" place="-50,0,100,50" killDob="true"/></shape>)");
    platform->step(20);
    EXPECT_EQ(context.playfieldLayer->childCount(), 26u);
    platform->step(200);
    EXPECT_EQ(context.playfieldLayer->childCount(), 50u) << "two batches, and the emitter has gone";
    for (const auto& dot : context.playfieldLayer->children()) {
        EXPECT_GE(dot->x, 50);
        EXPECT_LT(dot->x, 150);
        EXPECT_GE(dot->y, 50);
        EXPECT_LT(dot->y, 100);
    }
}

TEST_F(ScriptTest, APictureFliesIntoAnother) {
    const auto pixels = std::make_shared<stage::Pixels>(10, 10, 0xffff0000);
    pixels->set(0, 0, 0);
    context.assetHash->putBitmapData("from", stage::Picture::whole(pixels));
    context.assetHash->putBitmapData("to", stage::Picture::whole(std::make_shared<stage::Pixels>(3, 1, 0xff0000ff)));
    script(R"(<proto name="piece"><shape name="piece" color="%pixelColor" w="1" h="1"><fade wait="5000"/></shape></proto>
              <image src="from" name="from" x="100"><disassemble proto="piece" group="g" mod="3"/></image>)");
    platform->step(20);
    EXPECT_FALSE(find("from")->visible);
    const auto pieces = [&] { return context.playfieldLayer->childCount() - 1; };
    EXPECT_EQ(pieces(), 33u) << "every third pixel, beginning with the first that shows";
    EXPECT_EQ(find("piece")->x, 101);
    EXPECT_EQ(find("piece")->property("color"), 0xff0000);

    script(R"(<image src="to"><assemble proto="piece" group="g" dur="500"/></image>)");
    platform->step(20);
    EXPECT_EQ(pieces(), 34u) << "three new ones for three old ones, and the other picture";
    const auto& newest = *context.playfieldLayer->children().back();
    EXPECT_GE(newest.x, 100) << "where an old one was";
    EXPECT_EQ(variable("pixelX"), "2") << "where it will fly";
    platform->step(600);
    EXPECT_EQ(pieces(), 4u);
}

TEST_F(ScriptTest, PiecesOfNothingFlyByThemselvesAndWhatIsNoPictureStaysWhole) {
    context.assetHash->putBitmapData("dot", stage::Picture::whole(std::make_shared<stage::Pixels>(1, 1, 0xff0000ff)));
    script(R"(<proto name="piece"><shape name="piece" x="500"><path x="%pixelX" y="%pixelY" dur="%pixelDur"/></shape></proto>
              <image src="dot" x="100"><assemble proto="piece" dur="1000"/></image>
              <shape name="whole"><disassemble proto="piece"/></shape>)");
    platform->step(20);
    EXPECT_NEAR(find("piece")->x, 500, 10);
    EXPECT_TRUE(find("whole")->visible);
    platform->step(500);
    EXPECT_NEAR(find("piece")->x, 300, 10);
}

TEST_F(ScriptTest, ACarouselIsPaged) {
    const std::size_t lists = context.animControl->count();
    script(R"(<proto name="rackItem"><shape name="%rackItemType" x="%rackItemX"><fade wait="100000"/></shape></proto>
              <proto name="rackDone"><shape name="done"/></proto>
              <define key="rackItems" value="pot pan  cup"/>
              <group name="rack">
                <shape name="rackNext" x="500"/><shape name="rackExit" x="600"/>
                <group name="strip" panRect="0,0,400,100"><carousel/></group>
              </group>)");
    platform->step(20);
    EXPECT_EQ(find("cup")->x, 410);
    EXPECT_EQ(find("cup")->parent(), find("strip"));
    for (int i = 0; i < 2; ++i) {
        find("rackNext")->dispatchEvent(stage::events::click);
        platform->step(300);
        EXPECT_EQ(find("strip")->scrollRect->x, 210) << "the end of the strip, not a whole page";
    }
    find("rackExit")->dispatchEvent(stage::events::click);
    platform->step(20);
    EXPECT_EQ(find("rack"), nullptr);
    EXPECT_NE(find("done"), nullptr);
    context.dispatcher->dispatchKeyEvent("close.carousel");
    EXPECT_EQ(context.playfieldLayer->childCount(), 1u) << "it is closed already";
    EXPECT_EQ(context.animControl->count(), lists) << "the steps of its items end with it";
}

TEST_F(ScriptTest, AnEffectShowsASceneAsItWas) {
    script(R"(<effect name="trail" w="40" h="10" buffer="3"><shape color="ff0000" w="10" h="10"><move spd="1000"/></shape></effect>
              <proto name="star"><shape/></proto>
              <effect name="night"><scene bgColor="000000"><emit proto="star"/></scene></effect>)");
    const auto effect = find<SpecialEffect>("trail");
    ASSERT_NE(effect, nullptr);
    const auto left = [&](int lag) { return effect->getFrame(lag).pixels->opaqueArea(128).x; };
    EXPECT_EQ(left(7), 0);
    platform->step(51);
    EXPECT_GT(left(0), left(1));
    EXPECT_GT(left(1), left(2));
    EXPECT_EQ(left(2), left(7)) << "the oldest that is kept";
    EXPECT_EQ(find<SpecialEffect>("night")->scene->childCount(), 2u) << "a star in the sky";
    EXPECT_EQ(context.bgLayer->childCount(), 0u);
}

TEST_F(ScriptTest, AStepWaitsForWhatItLoads) {
    base::Hold first, second;
    context.animParser->preloadHandler = [&](const Preload& wanted, base::Hold running) {
        EXPECT_EQ(wanted.metadata, "Sounds");
        first = second = std::move(running);
    };
    script(R"(<scene><preload metadata="Sounds" block="true"/><var key="ready" value="yes"/></scene>)");
    platform->step(1000);
    first = nullptr;
    platform->step(1000);
    EXPECT_EQ(variable("ready"), "");
    second = nullptr;
    platform->step(20);
    EXPECT_EQ(variable("ready"), "yes");
}

TEST_F(ScriptTest, FilesComeOnlyToListsThatAreStillThere) {
    std::string came;
    for (const std::string name : {"stays", "ends"}) {
        const auto list = context.animControl->attachAnimList(this);
        LoadWithRetry::make(*list, context, {.key = name, .url = "reel/zestoriaProtos.xml"},
                            [&came](const assets::LoadItem& item) { came += item.key; });
        context.animControl->animate();
        if (name == "ends") list->destroy(this);
    }
    platform->step(50);
    EXPECT_EQ(came, "stays");
    EXPECT_EQ(context.animControl->count(), 0u);
}

TEST_F(ScriptTest, ScriptsRunByTheirName) {
    context.urlPrefix = "https://content.test/";  // where other files come from
    context.demoMgr->start();
    context.dispatcher->dispatchKeyEvent("next.demo", "../../etc/passwd");
    context.dispatcher->dispatchKeyEvent("next.demo", "zestoriaProtos");
    platform->step(50);
    EXPECT_NE(context.animControl->makeProto("coin_hit"), nullptr);
}

// The effects of the game, with the pictures that ship with it.
TEST_F(ScriptTest, EffectsLeaveNothingBehind) {
    const auto protos = platform->files->read(platform::Folder::package, "reel/zestoriaProtos.xml");
    ASSERT_TRUE(protos);
    script(*protos);
    for (const std::string key :
         {"anim_heart_beating_fx", "anim_ridad_rush_fx", "anim_machine_sparkle_fx", "anim_machine_ring_fx", "anim_coin_hit_fx",
          "img_sparkle", "img_confetti_01", "img_confetti_02", "img_level_intro", "img_level_outro_success"}) {
        script("<scene><load src='images/" + key + ".png' key='" + key + "'/></scene>");
        platform->step(50);
        EXPECT_TRUE(context.assetHash->has(key)) << key;
    }
    vars.setInt("machine_sparkle.vol", 1);
    vars.setInt("machine_sparkle.gap", 500);
    vars.setString("sparkle_place", "0,0,100,100");
    platform->step(20);
    const std::size_t before = objects();
    const auto play = [&](int milliseconds) {  // in long frames, since there will be thousands of objects
        for (; milliseconds > 0; milliseconds -= 900) {
            static_cast<base::SteppedTime&>(*platform->time).step(900);
            platform->turn(900);
        }
    };
    const std::set<std::string> endless{"heart_beating", "machine_sparkle", "machine_ring"}, tapped{"level.intro", "level.outro.success"};
    for (const std::string name : {"heart_beating", "heart_beating_do", "ridad_rush", "ridad_rush_do", "machine_sparkle",
                                   "machine_sparkle_do", "machine_ring", "machine_ring_do", "coin_hit", "coin_hit_do", "recipe_sparkle",
                                   "spark", "confetti_proto", "confetti", "get.ready", "level.intro", "level.outro.success"}) {
        std::vector<std::shared_ptr<AnimList>> lists;
        for (int i = 0; i < 100; ++i) lists.push_back(context.animControl->makeProto(name));
        EXPECT_GT(objects(), before + 99) << name;
        play(13500);
        for (const auto& list : lists)
            if (endless.count(name)) list->destroyDob(), list->destroy(this);
        for (int i = 0; i < 100 && tapped.count(name); ++i, play(1800)) {
            context.stage->pointerPressed({1000, 500});
            context.stage->pointerReleased({1000, 500});
        }
        play(2700);
        EXPECT_EQ(objects(), before) << name;
        for (const auto& list : lists) ASSERT_TRUE(list->ended()) << name;
    }
}

}  // namespace
}  // namespace reel
