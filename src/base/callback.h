#pragma once
#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

// Callbacks that can be compared. A listener is an object and a method, `on<&T::method>(object)`, so that adding it twice
// counts once and the same expression removes it again. A closure is equal only to copies of itself.
//
// A callback never reaches an object that is gone, and its object stays alive until the callback returns, wherever the
// object is held by shared pointers. Objects held otherwise (the members of a context) must outlive their callbacks. A `Part`
// (base/object.h) is reached only as long as its owner lives, too, however it is held.
namespace base {

template <class Signature>
class Callback;

template <class>
struct MemberFunction;
template <class R, class T, class... A>
struct MemberFunction<R (T::*)(A...)> {
    using Owner = T;
};
template <class R, class T, class... A>
struct MemberFunction<R (T::*)(A...) const> {
    using Owner = const T;
};

// An object and one of its methods, before it is known what the callback is called with.
template <auto method, class T>
struct Bound {
    T* object;
};

template <auto method, class T>
Bound<method, T> on(T* object) {
    return {object};
}
template <auto method, class T>
Bound<method, T> on(const std::shared_ptr<T>& object) {
    return {object.get()};
}

// A closure that is skipped once `owner` is gone. Give it an object that shared pointers hold.
template <class F>
struct Guarded {
    std::weak_ptr<const void> owner;
    F function;
};

template <class T, class F>
Guarded<std::decay_t<F>> guarded(const T* owner, F&& function) {
    return {owner->weak_from_this(), std::forward<F>(function)};
}

namespace detail {

// One address for each method, the virtual ones too, whose pointers can't be compared.
template <auto method>
inline constexpr char methodTag = 0;

template <class T>
std::weak_ptr<const void> lifeOf(T* object) {
    if constexpr (requires { object->weak_from_this(); })
        return object->weak_from_this();
    else
        return {};
}

// Whose end silences a part; nobody for all others.
template <class T>
std::weak_ptr<const void> ownersLifeOf(T* object) {
    if constexpr (requires { object->ownersLife(); })
        return object->ownersLife();
    else
        return {};
}

inline bool sameLife(const std::weak_ptr<const void>& a, const std::weak_ptr<const void>& b) {
    return !a.owner_before(b) && !b.owner_before(a);
}
inline bool hasOwner(const std::weak_ptr<const void>& life) { return !sameLife(life, {}); }

template <class F, class... A>
concept answersNothing = std::is_invocable_v<F, A...> && std::is_void_v<std::invoke_result_t<F, A...>>;

// Where yes or no is asked, a number or a pointer is no answer: a task that gives the count of something would repeat for ever.
template <class R, class Answer>
concept fitsQuestion = !std::is_same_v<R, bool> || std::is_same_v<std::remove_cvref_t<Answer>, bool>;

// Calls with as many of the arguments as the function takes: a listener that doesn't look at the event needs no parameter.
// Where an answer is wanted, a function without one answers no, none or zero.
template <class R, class F, class... A>
R callWithPrefix(F& function, A&&... arguments) {
    if constexpr (!std::is_void_v<R> && answersNothing<F&, A...>)
        return std::invoke(function, std::forward<A>(arguments)...), R();
    else if constexpr (std::is_invocable_v<F&, A...>) {
        static_assert(fitsQuestion<R, std::invoke_result_t<F&, A...>>, "the callback is asked yes or no, and the function answers neither");
        return static_cast<R>(std::invoke(function, std::forward<A>(arguments)...));
    } else if constexpr (sizeof...(A) > 0)
        return [&]<std::size_t... I>(std::index_sequence<I...>, auto&& all) -> R {
            return callWithPrefix<R>(function, std::get<I>(std::forward<decltype(all)>(all))...);
        }(std::make_index_sequence<sizeof...(A) - 1>(), std::forward_as_tuple(std::forward<A>(arguments)...));
    else
        static_assert(std::is_invocable_v<F&>, "the function takes other arguments than the callback is called with");
}

}  // namespace detail

template <class R, class... A>
class Callback<R(A...)> {
public:
    Callback() = default;
    Callback(std::nullptr_t) {}

    template <auto method, class T>
    Callback(Bound<method, T> bound)
        : call_([object = bound.object](A... arguments) -> R {
              auto function = [object](auto&&... taken) -> decltype((object->*method)(std::forward<decltype(taken)>(taken)...)) {
                  return (object->*method)(std::forward<decltype(taken)>(taken)...);
              };
              return detail::callWithPrefix<R>(function, std::forward<A>(arguments)...);
          }),
          owner_(bound.object), tag_(&detail::methodTag<method>), life_(detail::lifeOf(bound.object)),
          ownersLife_(detail::ownersLifeOf(bound.object)), tracked_(detail::hasOwner(life_)), owned_(detail::hasOwner(ownersLife_)) {}

    template <class F>
    Callback(Guarded<F> guarded) : Callback(std::move(guarded.function)) {
        life_ = std::move(guarded.owner);
        tracked_ = true;
    }

    template <class F>
        requires(!std::is_same_v<std::remove_cvref_t<F>, Callback> && !std::is_same_v<std::remove_cvref_t<F>, std::nullptr_t>)
    Callback(F&& closure) {
        if constexpr (requires { closure.alive(); })  // a callback of another signature: an empty one stays empty
            if (!closure) return;
        auto shared = std::make_shared<std::decay_t<F>>(std::forward<F>(closure));
        owner_ = shared.get();
        call_ = [shared](A... arguments) -> R { return detail::callWithPrefix<R>(*shared, std::forward<A>(arguments)...); };
    }

    explicit operator bool() const { return static_cast<bool>(call_); }

    // False once the object is gone: the callback will never do anything again.
    bool alive() const { return call_ && (!tracked_ || !life_.expired()) && (!owned_ || !ownersLife_.expired()); }
    const void* owner() const { return owner_; }

    R operator()(A... arguments) const {
        const std::shared_ptr<const void> owner = ownersLife_.lock(), hold = life_.lock();  // the part goes before its owner
        if (!call_ || (tracked_ && !hold) || (owned_ && !owner)) return R();
        return call_(std::forward<A>(arguments)...);
    }

    // An object that is made where another one has ended has its address, but a life of its own.
    friend bool operator==(const Callback& a, const Callback& b) {
        return a.owner_ == b.owner_ && a.tag_ == b.tag_ && (!a.tracked_ || !b.tracked_ || detail::sameLife(a.life_, b.life_));
    }

private:
    std::function<R(A...)> call_;
    const void* owner_ = nullptr;
    const void* tag_ = nullptr;
    std::weak_ptr<const void> life_, ownersLife_;
    bool tracked_ = false, owned_ = false;
};

// A callback for one answer: it is taken out before it is called, so that the call may store the next one.
template <class... A>
class Once {
public:
    Once& operator=(Callback<void(A...)> callback) {
        callback_ = std::move(callback);
        return *this;
    }
    explicit operator bool() const { return static_cast<bool>(callback_); }
    void clear() { callback_ = nullptr; }
    void operator()(A... arguments) {
        const auto callback = std::exchange(callback_, nullptr);
        if (callback) callback(std::forward<A>(arguments)...);
    }

private:
    Callback<void(A...)> callback_;
};

}  // namespace base
