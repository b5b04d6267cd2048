#pragma once
#include "base/value.h"
#include "social/soma/soma_enums.h"

namespace social {

// Values on their way between the game and the social SDK. There each is a record whose "type" names its class; here a "SOMADictionary"
// is a record, a "SOMAArray" a list, and a "SOMAUser" or "SOMARequest" an object. Everything else is the same on both sides.
base::Value fromSDK(const base::Value& value);
base::Value toSDK(const base::Value& value);

// What one network answers to a call.
struct SOMAResult {
    SOMAStatus status;
    base::Value payload{};  // a record, a list of users, the bytes of a photo
};
// The SDK answers with one value for all networks that were asked: {"type": "SOMAResult", "status": {"SN_FACEBOOK": 0}, "dictionary":
// {…}}, or with a status and a value. Of what isn't there nothing is known: NO_DATA_AVAILABLE.
SOMAResult readResult(const base::Value::List& results, SOMASocialNetwork network);
SOMAStatus readStatus(const base::Value& value, SOMASocialNetwork network);  // 18, or {"SN_FACEBOOK": 18}
SOMAStatus worstStatus(const base::Value& all);                              // the first that is no success

}  // namespace social
