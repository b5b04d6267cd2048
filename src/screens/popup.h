// What a popup needs: its base, and the services that nearly all popups use. Its class includes this header, and its `.cpp` file only
// what else it calls.
#pragma once
#include "analytics/zest_bi_events.h"
#include "assets/simple_assets.h"
#include "base/hold.h"
#include "base/numbers.h"
#include "base/text.h"
#include "clips/find_child.h"
#include "clips/view_utils.h"
#include "content/meta_data.h"
#include "content/scalar_util.h"
#include "frame/localization_utils.h"
#include "frame/sound_control.h"
#include "screens/clip_event_handler.h"
#include "shell/inative_shell.h"

namespace screens {

// `class PopupRateGame : public Popup<PopupRateGame>` can be reached from everywhere, and there is one of it in a run. Popups that have
// more in common name the base that holds it.
template <class T, class Base = ClipEventHandler>
class Popup : public Base {
public:
    using Base::Base;
    static T& getInstance(game::CorvaneContext& context) { return context.viewMaster->popup<T>(); }
    static void show(game::CorvaneContext& context) { getInstance(context).open(); }
};

}  // namespace screens
