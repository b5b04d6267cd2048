#pragma once
#include <limits>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/callback.h"
#include "base/hold.h"
#include "base/object.h"
#include "base/ordered_map.h"

namespace base {
class Random;
}
namespace content {
class MetaData;
}
namespace reel {
class AnimList;
}

namespace kitchen {

// A number that lies on a thing of the kitchen for a while: "patience" of 2 on a guest. A key with an "@" only marks what it lies on.
struct Modifier {
    std::string modifierKey;
    double modifierValue = 1;
    std::string modifierAnimID;                  // a clip that shows on the targets meanwhile; "" for none
    std::string target;                          // whom it means: "any", "self", "rand", a uid, a tag, a key that lies on them …
    const base::Object* callerObject = nullptr;  // who asked for it: the level, a machine or a guest. Null when it is gone meanwhile
};

// The numbers on one thing: a dish, a machine, a button, a guest. Several of one key come to one value, as the sheet "ModifierRule" says.
class ModifierList : public base::Object {
public:
    static constexpr double noValue = std::numeric_limits<double>::max();
    using Changed = base::Callback<void(const std::string& modifierKey)>;

    explicit ModifierList(const content::MetaData& metaData, Changed activated = {}, Changed deactivated = {});

    // The effect shows for as long as this holds it: until the last amount of the key has gone.
    void addModifier(const std::string& modifierKey, double value, base::Hold effect = {});
    void removeModifier(const std::string& modifierKey, double value = noValue);  // one such amount; without a value all of the key

    bool hasModifier(std::string_view modifierKey) const { return !getModifierValueList(modifierKey).empty(); }
    const std::vector<double>& getModifierValueList(std::string_view modifierKey) const;  // in the order in which they came
    // What they come to; the default when there are none. Where amounts multiply, a single one multiplies the default.
    double getModifierValue(std::string_view modifierKey, double defaultValue = noValue) const;

private:
    struct Amounts {
        std::vector<double> values;
        base::Hold effect;
    };
    const content::MetaData& metaData_;
    const Changed activated_, deactivated_;
    base::OrderedMap<Amounts> amounts_;
};

// What a listener keeps from a modifier's beginning to its end: the lists that it has put the amount on. Those that are gone by then
// are left out.
struct ModifierData {
    std::vector<std::weak_ptr<ModifierList>> extraData;

    void add(const std::shared_ptr<ModifierList>& list, const Modifier& modifier, base::Hold effect = {});
    void removeFromAll(const Modifier& modifier);
};

// Knows the things that some keys mean, and puts the amounts on them.
class IModifierListener {
public:
    virtual ~IModifierListener() = default;
    // Once for each target. The end hands the same data back.
    virtual void modifierActivated(const Modifier& modifier, ModifierData& modifierExtraData) = 0;
    virtual void modifierDeactivated(const Modifier& modifier, ModifierData& modifierExtraData) = 0;
};

// Begins and ends modifiers for all who know what they mean. One for each level, held by a shared pointer.
class ModifierController : public base::Object {
public:
    // The steps of the level run in the list: a pause delays the end of a modifier.
    ModifierController(reel::AnimList& animList, base::Random& random) : animList_(animList), random_(random) {}

    // Whoever registered last hears first. All keys with an "@" go to those who registered for "@". Who ends before the level does takes
    // himself off.
    void registerModifierListener(const std::string& modifierKey, IModifierListener* listener);
    void unregisterModifierListener(const std::string& modifierKey, IModifierListener* listener);
    void registerModifierListeners(const std::vector<std::string>& modifierKeys, IModifierListener* listener);
    void unregisterModifierListeners(const std::vector<std::string>& modifierKeys, IModifierListener* listener);

    // Begins "0.5*customer_heart", or "instant_burn", which is 1 of it. Ends it after so many seconds: 0 is at once, less is never.
    // "rand(a,b)" among the targets is one of them. Only the first of several effects shows the clip. Throws when an effect is no such
    // text.
    void modifyObject(const std::vector<std::string>& modifierEffects, double modifierDuration,
                      const std::vector<std::string>& targets = {}, const std::string& modifierAnimID = {},
                      const std::shared_ptr<const base::Object>& callerObject = {});

private:
    using Listeners = std::vector<IModifierListener*>;
    using Happened = void (IModifierListener::*)(const Modifier&, ModifierData&);
    // A modifier from its beginning to its end.
    struct Running {
        Modifier modifier;
        std::vector<std::string> targets;
        std::weak_ptr<const base::Object> caller;
        std::map<std::pair<IModifierListener*, std::size_t>, ModifierData> data{};  // by the place of the target
    };
    void tell(Running& running, Happened happened);

    reel::AnimList& animList_;
    base::Random& random_;
    std::map<std::string, Listeners, std::less<>> listeners_;
};

}  // namespace kitchen
