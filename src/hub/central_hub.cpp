#include "hub/central_hub.h"

#include <stdexcept>

namespace hub {

CentralHub::CentralHub(const Build& build, CentralHub* parent) : build_(build), parent_(parent) {
    if (parent && parent->getInstance<ILogWriter>()) return;
    writer_ = std::make_unique<TraceLogWriter>();
    register_<ILogWriter>(writer_.get());
}

CentralHub& CentralHub::instance(const Build& build) {
    static CentralHub social(socialBuild), device(deviceBuild);
    return &build == &socialBuild ? social : device;
}

// The same logger as before writes through the new writer.
void CentralHub::makeLogger() {
    if (!logger_) logger_ = std::make_unique<FormattedLogger>(build_.logLevel);
    logger_->logWriter = getInstance<ILogWriter>();
    register_(logger_.get());
}

void* CentralHub::find(std::type_index type) const {
    const auto own = instances_.find(type);
    if (own != instances_.end() && own->second) return own->second;
    return parent_ ? parent_->find(type) : nullptr;
}

void CentralHub::injectInto(Injected& target) const {
    Fields wanted;
    target.inject(wanted);
    for (const Fields::Field& field : wanted.fields) {
        void* const instance = find(field.type);
        if (!instance)
            throw std::logic_error("No rule for injecting " + base::className(field.type) + " into " + base::className(typeid(target)) +
                                   "!");
        field.set(instance);
    }
    if (!wanted.fields.empty()) target.postInject();
}

void CentralHub::injectIntoAndAssertLogWriter(Injected& target) const {
    if (!getInstance<ILogWriter>())
        throw std::logic_error(
            sprintf("ILogWriter is not available to be injected into %s. Make sure one is registered with the CentralHub.",
                    {base::className(typeid(target))}));
    injectInto(target);
}

}  // namespace hub
