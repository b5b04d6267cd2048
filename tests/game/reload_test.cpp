#include "frame/gtimer_manager.h"
#include "platform/dialogs.h"
#include "reel/anim_control.h"
#include "start/program.h"
#include "tests/game/game_test.h"

namespace game {
namespace {

// The program begins anew on the same platform, which must not notice.
TEST(Reload, BeginsAnewAsOftenAsSomebodyAsks) {
    const auto platform = platform::Platform::headless();
    int started = 0;
    start::Program program(*platform, {.witness = [&](std::string_view key) { started += key == "startup_finished"; }});
    const auto start = [&] {
        const int before = started;
        for (int frame = 0; started == before && frame < 1800; ++frame) platform->step(17);
        platform->step(5000);
        const frame::SystemContext& context = program.context();
        return std::vector{
            countObjects(*platform->stage),     context.dispatcher->listenerCount(),     context.gtimerManager->count(),
            context.animControl->count(),       context.pauseAnimControl->count(),       platform->timers->count(),
            platform->stage->children().size(), platform->application->activated.size(), platform->application->quitting.size()};
    };
    const auto reload = [&] { program.context().topLayer->dispatchEvent({.type = start::ReloadEvent::RELOAD}); };
    start();
    // In the middle of the first lesson, which hears no tap from then on.
    reload();
    start();
    platform->stage->pointerPressed({5, 5});
    platform->stage->pointerReleased({5, 5});
    program.context().dispatcher->dispatchKeyEvent("skip_tutorials");
    const std::string player = program.context().playerId;
    program.context().log->warning("The start has failed.");
    program.context().gameContext->playerDataPersistence->setPlayerScalar("ps_softCash", 70, true);
    reload();
    const auto counts = start();  // of a player who has been here before
    for (int time = 0; time < 3; ++time) {
        reload();
        reload();
        EXPECT_EQ(start(), counts);
    }
    EXPECT_EQ(started, 6);
    EXPECT_EQ(program.context().playerId, player);
    EXPECT_EQ(program.context().gameContext->playerDataPersistence->getPlayerScalar("ps_softCash"), 70);

    EXPECT_THAT(*platform->files->read(platform::Folder::storage, "QZ.log"), testing::HasSubstr("The start has failed."));

    // In the middle of a start, and of a session that begins anew.
    reload();
    platform->step(200);
    reload();
    EXPECT_EQ(start(), counts);
    program.context().refreshApp();
    platform->step(100);
    reload();
    EXPECT_EQ(start(), counts);
    EXPECT_EQ(platform->dialogs->current(), nullptr);
}

}  // namespace
}  // namespace game
