#pragma once
#include <string_view>

#include "base/object.h"

namespace social {

// Codes that bring something to whoever enters them: `context.nativeShell->redeemManager`, null where there are none.
class AbstractRedeemManager : public base::Object {
public:
    virtual void showIncentivizedInvitesSharePopup(std::string_view redeemUid) = 0;  // for the friends whom the player invites
};

}  // namespace social
