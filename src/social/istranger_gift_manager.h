#pragma once
#include "base/value.h"

namespace social {

// Requests for gifts from people whom the player doesn't know. Each is a record with a "requestID". Where there are none, nothing
// happens here.
class IStrangerGiftManager {
public:
    virtual ~IStrangerGiftManager() = default;

    // What the game server tells of them.
    virtual void setCurrentRequests(const base::Value& /*requests*/) {}
    virtual void setPendingRequests(const base::Value& /*requests*/) {}
    virtual void addCurrentRequest(const base::Value& /*request*/) {}
    virtual void addPendingRequest(const base::Value& /*request*/) {}
    virtual void removeCurrentRequest(const base::Value& /*request*/) {}
    virtual void removePendingRequest(const base::Value& /*request*/) {}
    virtual void awardPendingRequestComplete() {}
};

}  // namespace social
