#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "base/log.h"
#include "hub/central_hub.h"

namespace hub {

// Makes objects by the names of their types, as far as somebody has said how.
class TypeUtility {
public:
    using Instantiator = std::function<std::shared_ptr<base::Object>()>;

    static void registerInstantiator(const std::string& typeName, Instantiator instantiator) {
        if (table().contains(typeName))
            log().warn("TypeUtility.registerInstantiator", "An instantiator for %s has already been registered. It will be replaced.",
                       typeName);
        table()[typeName] = std::move(instantiator);
    }

    // Null when that fails.
    static std::shared_ptr<base::Object> instantiate(const std::string& typeName, bool suppressError = false) {
        try {
            return table().at(typeName)();
        } catch (const std::exception&) {
            if (suppressError) return nullptr;
            log().warn("Instantiate", "Failed to instantiate %s due to %s", typeName, base::exceptionText());
            log().warn("Instantiate", "Is %s a part of this build? If it is, register it by its name.", typeName);
            return nullptr;
        }
    }

    static std::string getObjectClassName(const base::Object& object) { return base::className(object); }

private:
    static std::map<std::string, Instantiator>& table() {
        static std::map<std::string, Instantiator> known;
        return known;
    }
    static FormattedLogger& log() { return *CentralHub::instance(deviceBuild).log(); }
};

}  // namespace hub
