#include "shell/mobile_shell.h"

#include "content/meta_data.h"
#include "content/rows/platform_rows.h"
#include "frame/mobile_context.h"
#include "frame/web_connection_tester.h"
#include "game/corvane_context.h"
#include "reel/anim_control.h"
#include "reel/task_anim.h"

namespace shell {

void MobileShell::checkMobileUpdate() {
    const game::CorvaneContext* const game = context_.gameContext;
    if (!game || !game->metaDataReady || !game->popupsReady) return;
    const auto* const wanted = context_.metaData->find<content::VersionVO>(appStore->suffix);
    const std::string& present = context_.platform->device.appVersion;
    if (!wanted || getHighestVersion(present, wanted->bootRequirement) == present) return;
    reel::TaskAnim::make(*context_.animControl->attachAnimList(this))->addTask(base::on<&MobileShell::showMobileUpdate>(this));
}

void MobileShell::initInAppPurchaseManager() {
    if (context_.mobileContext->config["debug_testMonetization"].truthy()) openTestStore();
}

void MobileShell::onActivate() {
    if (context_.gameContext) context_.connectionTester->testConnection();
    DesktopShell::onActivate();
}

}  // namespace shell
