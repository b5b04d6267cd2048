#pragma once
#include <memory>
#include <string>
#include <typeindex>

namespace base {

// What a Value can carry beside plain data: rows, display objects, customers, machines. Shared ownership, since a value
// that is on its way through the event bus may outlive the screen that sent it.
struct Object : std::enable_shared_from_this<Object> {
    virtual ~Object() = default;
};

// What belongs to something larger, like a machine to its kitchen: once the owner has ended, no callback reaches the part, even
// if somebody still holds it. While a part is called its owner stays alive. The owner is held by a shared pointer.
class Part : public Object {
public:
    explicit Part(const Object& owner) : owner_(&owner) {}
    std::weak_ptr<const void> ownersLife() const {
        if (life_.expired() && owner_) life_ = owner_->weak_from_this();
        if (!life_.expired()) owner_ = nullptr;  // from here on only the life is asked
        return life_;
    }

private:
    mutable const Object* owner_;
    mutable std::weak_ptr<const void> life_;
};

// The short name of an object's class, without its namespace: "PopupSettings". For log lines and error texts.
std::string className(const Object& object);
std::string className(std::type_index type);

}  // namespace base
