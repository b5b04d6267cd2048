#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeindex>
#include <vector>

#include "hub/formatted_logger.h"

namespace hub {

class CentralHub;

// The two libraries that bring a hub of their own with them, and in what they differ.
struct Build {
    unsigned logLevel;
    bool alwaysTellsEnd;       // also of contexts that have no type
    bool opensBeforeInjected;  // when `onPostInitialize` is called
};
inline constexpr Build socialBuild{FormattedLogger::LOGLEVEL_WARN, false, true};
inline constexpr Build deviceBuild{FormattedLogger::LOGLEVEL_INFO, true, false};

// Fields that a hub is to fill: `fields.add(log)`.
class Fields {
public:
    struct Field {
        std::type_index type;
        std::function<void(void*)> set;
    };
    template <class T>
    Fields& add(T*& field) {
        fields.push_back({typeid(T), [&field](void* instance) { field = static_cast<T*>(instance); }});
        return *this;
    }
    std::vector<Field> fields;
};

// An object that gets what it needs from a hub. Once all of its fields are filled, `postInject` is called; an object that wants
// nothing isn't called at all.
class Injected {
public:
    virtual ~Injected() = default;
    virtual void inject(Fields& fields) = 0;
    virtual void postInject() {}
};

// Hears when it is entered in a hub, and when it is taken out again.
class ICentralComponent {
public:
    virtual ~ICentralComponent() = default;
    virtual void onRegister(CentralHub& hub) = 0;
    virtual void onUnRegister() = 0;
};

// The one instance of each type, for the native extensions. Hubs form a tree: what one hasn't, its parent may have. Types count
// exactly: what is entered as an interface isn't found by its class. Instances belong to whoever has entered them.
class CentralHub {
public:
    explicit CentralHub(const Build& build, CentralHub* parent = nullptr);
    CentralHub(const CentralHub&) = delete;
    CentralHub& operator=(const CentralHub&) = delete;

    static CentralHub& instance(const Build& build);  // the root of this library

    template <class T>
    void register_(T* instance) {
        instances_[typeid(T)] = instance;
        if constexpr (std::is_polymorphic_v<T>) {
            if (auto* const target = dynamic_cast<Injected*>(instance)) injectInto(*target);
            if (auto* const component = dynamic_cast<ICentralComponent*>(instance)) component->onRegister(*this);
        }
        if constexpr (std::is_same_v<T, ILogWriter>) makeLogger();
    }
    template <class T>
    void unregister() {
        const auto entry = instances_.extract(typeid(T));
        if constexpr (std::is_polymorphic_v<T>)
            if (entry && entry.mapped())
                if (auto* const component = dynamic_cast<ICentralComponent*>(static_cast<T*>(entry.mapped()))) component->onUnRegister();
    }
    template <class T>
    T* getInstance() const {  // null when no hub on the way to the root has one
        return static_cast<T*>(find(typeid(T)));
    }

    // Throws std::logic_error when a field wants something that nobody has; those before it are filled by then.
    void injectInto(Injected& target) const;
    void injectIntoAndAssertLogWriter(Injected& target) const;

    FormattedLogger* log() const { return getInstance<FormattedLogger>(); }

private:
    void* find(std::type_index type) const;
    void makeLogger();

    const Build& build_;
    CentralHub* const parent_;
    std::map<std::type_index, void*> instances_;
    std::unique_ptr<ILogWriter> writer_;
    std::unique_ptr<FormattedLogger> logger_;
};

}  // namespace hub
