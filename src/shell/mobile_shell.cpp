#include "shell/mobile_shell.h"

#include "content/meta_data.h"
#include "content/rows/platform_rows.h"
#include "frame/web_connection_tester.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"
#include "social/mobile_social_controller.h"

namespace shell {

MobileShell::MobileShell(frame::SystemContext& context, const AppStore& store) : DesktopShell(context, store), audio_(context) {
    audioManager = &audio_;
    social = context.own(std::make_unique<social::MobileSocialController>(context));
}

void MobileShell::checkMobileUpdate() {
    const game::CorvaneContext* const game = context_.gameContext;
    if (!game || !game->metaDataReady || !game->popupsReady) return;
    const auto* const wanted = context_.metaData->find<content::VersionVO>(appStore->suffix);
    const std::string& present = context_.platform->device.appVersion;
    if (!wanted || getHighestVersion(present, wanted->bootRequirement) == present) return;
    reel::TaskAnim::make(*context_.animControl->attachAnimList(this))->addTask(base::on<&MobileShell::showMobileUpdate>(this));
}

void MobileShell::onActivate() {
    if (context_.gameContext) context_.connectionTester->testConnection();
    DesktopShell::onActivate();
}

}  // namespace shell
