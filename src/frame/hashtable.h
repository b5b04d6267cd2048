#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/value.h"
#include "frame/key_dispatcher.h"

namespace frame {

// Reads settings. The default comes back for whatever is missing or empty.
class ISettings {
public:
    virtual ~ISettings() = default;
    virtual base::Value getObject(std::string_view key, base::Value fallback = {}) const = 0;  // 0 and false count as empty, too
    virtual std::string getString(std::string_view key, std::string_view fallback = {}) const = 0;
    virtual bool getBoolean(std::string_view key, bool fallback = false) const = 0;  // only "true" is true
    virtual std::int32_t getInt(std::string_view key, std::int32_t fallback = 0) const = 0;
    virtual double getNumber(std::string_view key, double fallback = 0) const = 0;
};

// A table whose typed setters all store text, so that a value reads the same whichever way it came: from code, a scene script or
// the console.
class Hashtable : public ISettings {
public:
    Hashtable() { reset(); }
    explicit Hashtable(base::Value content) { reset(std::move(content)); }

    base::Value getObject(std::string_view key, base::Value fallback = {}) const override;
    std::string getString(std::string_view key, std::string_view fallback = {}) const override;
    bool getBoolean(std::string_view key, bool fallback = false) const override;
    std::int32_t getInt(std::string_view key, std::int32_t fallback = 0) const override;
    double getNumber(std::string_view key, double fallback = 0) const override;

    virtual void setObject(std::string_view key, const base::Value& value);  // as it is
    void setString(std::string_view key, std::string_view text) { setObject(key, text); }
    void setBoolean(std::string_view key, bool flag) { setObject(key, flag ? "true" : "false"); }
    void setInt(std::string_view key, std::int32_t number);
    void setNumber(std::string_view key, double number);
    double incValue(std::string_view key, double increment, double minimum = -999999);  // gives the new value

    void reset(base::Value content = {});  // the table works on this record itself from now on; without one it is empty
    std::vector<std::string> getKeys() const;
    void removeItem(std::string_view key) { content_.erase(key); }
    Hashtable clone() const;

private:
    std::string stored(std::string_view key) const { return content_[key].text(); }

    base::Value content_;
};

// Tells everybody who listens to a key, on a bus of its own, each time that the key is set.
class SubscribableHashtable : public Hashtable {
public:
    explicit SubscribableHashtable(std::string name = "noname") : dispatcher_(std::move(name)) {}

    void setObject(std::string_view key, const base::Value& value) override;
    void addKeyListener(std::string_view key, KeyDispatcher::Listener listener) { dispatcher_.addKeyListener(key, std::move(listener)); }
    void removeKeyListener(std::string_view key, const KeyDispatcher::Listener& listener) { dispatcher_.removeKeyListener(key, listener); }

private:
    KeyDispatcher dispatcher_;
};

// Settings in a plain record. For numbers and texts 0 and "" count as missing.
std::int32_t getIntParm(const base::Value& table, std::string_view key, std::int32_t fallback = 0);
std::string getStringParm(const base::Value& table, std::string_view key, std::string_view fallback = {});
bool getBooleanParm(const base::Value& table, std::string_view key, bool fallback = false);

}  // namespace frame
