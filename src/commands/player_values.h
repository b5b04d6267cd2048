#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/value.h"

namespace frame {
class KeyDispatcher;
}

namespace commands {

// All of the player's own values: currencies, energy, stars, flags, texts.
// Numbers and texts share one set of keys. Every write raises "scalar_updated"
// with {uid, delta}, also when the value stays the same; a text has no delta.
class IPlayerDataPersistence {
public:
    virtual ~IPlayerDataPersistence() = default;

    virtual double getPlayerScalar(std::string_view key) const = 0;  // 0 when missing
    virtual std::string getPlayerString(std::string_view key) const = 0;
    virtual void setPlayerScalar(std::string_view key, double value, bool persist = false) = 0;
    virtual void setPlayerString(std::string_view key, std::string_view value, bool persist = false) = 0;
    virtual base::Value getAllPlayerData() const = 0;  // a record of its own

    virtual void clearAll() = 0;
    virtual void resetLocalScalars() = 0;
    virtual void setPatchlist(const std::vector<std::string>&) {}
    virtual void resetPatchlist() {}
    virtual void executeQueuedCommandsNow() {}
    virtual void filterDeviceSpecificValues() {}
    virtual bool deviceSpecificValuesFiltered() const { return true; }
    // "ps_hardCash|device7" is "ps_hardCash".
    static std::string getNormalizedScalarKey(std::string_view key);
};

// Only in memory, for tests and for whatever runs before the real store is
// there.
class PlayerValues : public IPlayerDataPersistence {
public:
    explicit PlayerValues(frame::KeyDispatcher& dispatcher) : dispatcher_(dispatcher) {}

    double getPlayerScalar(std::string_view key) const override;
    std::string getPlayerString(std::string_view key) const override;
    void setPlayerScalar(std::string_view key, double value, bool persist = false) override;
    void setPlayerString(std::string_view key, std::string_view value, bool persist = false) override;
    base::Value getAllPlayerData() const override { return values_.copy(); }
    void clearAll() override { values_ = base::Value::record(); }
    void resetLocalScalars() override { clearAll(); }

protected:
    frame::KeyDispatcher& dispatcher_;
    base::Value values_ = base::Value::record();
};

}  // namespace commands
