#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/callback.h"
#include "base/value.h"

namespace frame {
class KeyDispatcher;
}

namespace commands {

// All of the player's own values: currencies, energy, stars, flags, texts. Numbers and texts share one set of keys. Every write
// raises "scalar_updated" with {uid, delta}, also when the value stays the same; a text has no delta.
class IPlayerDataPersistence {
public:
    virtual ~IPlayerDataPersistence() = default;

    virtual double getPlayerScalar(std::string_view key) const = 0;  // 0 when missing
    virtual std::string getPlayerString(std::string_view key) const = 0;
    // `persist` tells the server at once. Without it the change holds all the same: the server hears of it with the next command.
    // Only the triggers of tutorials, "tut_…", end with the run, unless they have a row in the content.
    virtual void setPlayerScalar(std::string_view key, double value, bool persist = false) = 0;
    virtual void setPlayerString(std::string_view key, std::string_view value, bool persist = false) = 0;
    virtual base::Value getAllPlayerData() const = 0;  // a record of its own

    virtual void clearAll() = 0;
    virtual void resetLocalScalars() = 0;
    virtual void setPatchlist(const std::vector<std::string>&) {}
    virtual void resetPatchlist() {}
    virtual void executeQueuedCommandsNow() {}

    // The server may hold a value once for each device, as "ps_hardCash|device7". Which ones, the content tells: once it is read,
    // this device's own take the plain names. Before that they can't be read; `whenFiltered` waits for it if it must.
    virtual void filterDeviceSpecificValues() {}
    virtual bool deviceSpecificValuesFiltered() const { return true; }
    virtual void whenFiltered(base::Callback<void()> task) { task(); }
    static std::string getNormalizedScalarKey(std::string_view key);  // "ps_hardCash"
};

// Only in memory, for tests and for whatever runs before the real store is there. The real ones begin here.
class PlayerValues : public IPlayerDataPersistence {
public:
    explicit PlayerValues(frame::KeyDispatcher& dispatcher) : dispatcher_(dispatcher) {}

    double getPlayerScalar(std::string_view key) const override { return values_[key].number(); }
    std::string getPlayerString(std::string_view key) const override { return values_[key].text(); }
    void setPlayerScalar(std::string_view key, double value, bool persist = false) final;
    void setPlayerString(std::string_view key, std::string_view value, bool persist = false) final;
    base::Value getAllPlayerData() const override { return values_.copy(); }
    void clearAll() override { values_ = base::Value::record(); }
    void resetLocalScalars() override { clearAll(); }

protected:
    virtual void store(std::string_view key, const base::Value& value, bool /*persist*/) { values_.set(key, value); }

    frame::KeyDispatcher& dispatcher_;
    base::Value values_ = base::Value::record();
};

}  // namespace commands
