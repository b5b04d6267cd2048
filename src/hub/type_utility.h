#pragma once
#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/log.h"
#include "hub/central_hub.h"

namespace hub {

// What can be asked about a type by its name, as far as somebody has told it: nothing reads that off a class.
struct TypeDescription {
    struct Field {
        std::string name, type;
        std::string typeHint{};    // of what is in a list
        base::Value editorData{};  // for tools
    };
    std::function<std::shared_ptr<base::Object>()> make{};
    std::vector<Field> fields{};
    bool isDynamic = false;  // its objects may have more fields than these
};

class TypeUtility {
public:
    using Instantiator = std::function<std::shared_ptr<base::Object>()>;

    static void describe(const std::string& typeName, TypeDescription description) { table()[typeName] = std::move(description); }
    static void registerInstantiator(const std::string& typeName, Instantiator instantiator) {
        TypeDescription& type = table()[typeName];
        if (type.make)
            log().warn("TypeUtility.registerInstantiator", "An instantiator for %s has already been registered. It will be replaced.",
                       typeName);
        type.make = std::move(instantiator);
    }

    // Null when that fails.
    static std::shared_ptr<base::Object> instantiate(const std::string& typeName, bool suppressError = false) {
        try {
            return table().at(typeName).make();
        } catch (const std::exception&) {
            if (suppressError) return nullptr;
            log().warn("Instantiate", "Failed to instantiate %s due to %s", typeName, base::exceptionText());
            log().warn("Instantiate", "Is %s a part of this build? If it is, register it by its name.", typeName);
            return nullptr;
        }
    }

    // Null when nobody has described it.
    static const TypeDescription* getClassDescription(const std::string& typeName) {
        const auto found = table().find(typeName);
        return found == table().end() ? nullptr : &found->second;
    }
    static const TypeDescription* getTypeDescription(const base::Object& object) { return getClassDescription(getObjectClassName(object)); }
    static std::string getObjectClassName(const base::Object& object) { return base::className(object); }

    static bool isDynamic(const base::Object& object) {
        const TypeDescription* const type = getTypeDescription(object);
        return type && type->isDynamic;
    }
    // The other answers are empty when there is no such field.
    static std::string getFieldType(const base::Object& object, std::string_view field) { return find(object, field).type; }
    static std::string getTypeHint(const base::Object& object, std::string_view field) { return find(object, field).typeHint; }
    static base::Value getEditorData(const base::Object& object, std::string_view field) { return find(object, field).editorData; }
    static std::vector<std::string> getListOfPublicFields(const base::Object& object) {
        std::vector<std::string> names;
        if (const auto* const type = getTypeDescription(object))
            for (const TypeDescription::Field& field : type->fields) names.push_back(field.name);
        return names;
    }

private:
    static TypeDescription::Field find(const base::Object& object, std::string_view name) {
        const TypeDescription* const type = getTypeDescription(object);
        if (!type) return {};
        const auto found = std::ranges::find(type->fields, name, &TypeDescription::Field::name);
        return found == type->fields.end() ? TypeDescription::Field() : *found;
    }
    static std::map<std::string, TypeDescription>& table() {
        static std::map<std::string, TypeDescription> known;
        return known;
    }
    static FormattedLogger& log() { return *CentralHub::instance(deviceBuild).log(); }
};

}  // namespace hub
