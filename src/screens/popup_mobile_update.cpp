#include "screens/popup_mobile_update.h"

#include "base/text.h"
#include "content/meta_data.h"
#include "screens/popup_notice.h"

namespace screens::PopupMobileUpdate {

void show(game::CorvaneContext& context, Type type, const std::string& title, const std::string& body, const std::string& storeAddress) {
    constexpr struct {
        const char* button;
        bool leadsToStore, canClose;
    } types[] = {
        {"s_update_popup_button", true, false},
        {"s_update_popup_button", true, true},
        {"s_downtime_popup_button", false, false},
        {"", false, false},
    };
    const auto& kind = types[type];
    // An offer without its text says nothing; a message at least shows which one it is.
    const auto textOf = [&](const std::string& key) {
        return kind.leadsToStore && base::startsWith(key, "s_") ? context.metaData->getStringValue(key) : key;
    };
    PopupNotice::show(context, {.title = textOf(title),
                                .body = textOf(body),
                                .button = kind.button,
                                .address = kind.leadsToStore ? storeAddress : "",
                                .canClose = kind.canClose,
                                .isForcedUpdate = type == FORCED_UPDATE});
}

}  // namespace screens::PopupMobileUpdate
