#pragma once

#include <memory>
#include <utility>

// Calls as shared values that can be kept, handed to another thread and run any number of times.
// makeThunk turns any lambda into one; closures and curries are spellings of two common lambdas.
namespace Qz::Foundation {

template <class R, class... Args>
class Thunk {
 public:
  virtual ~Thunk() = default;
  virtual R force(const Args&... args) = 0;
};

template <class R, class... Args>
using ThunkPtr = std::shared_ptr<Thunk<R, Args...>>;

// makeThunk<void>([canvas, id] { ... }), makeThunk<bool, int>([](int n) { ... })
template <class R, class... Args, class Callable>
ThunkPtr<R, Args...> makeThunk(Callable callable) {
  struct Call final : Thunk<R, Args...> {
    explicit Call(Callable from) : call(std::move(from)) {}
    R force(const Args&... args) override { return call(args...); }
    Callable call;
  };
  return std::make_shared<Call>(std::move(callable));
}

// A member function of an object that the thunk keeps alive.
template <class T, class Owner, class R, class... Params>
auto closure(std::shared_ptr<T> target, R (Owner::*member)(Params...)) {
  return makeThunk<R, std::decay_t<Params>...>(
      [target = std::move(target), member](const auto&... args) -> R {
        return ((*target).*member)(args...);
      });
}

// The thunk with a copy of a value as its first argument.
template <class R, class First, class... Rest>
ThunkPtr<R, Rest...> curry(ThunkPtr<R, First, Rest...> inner, std::type_identity_t<First> value) {
  return makeThunk<R, Rest...>(
      [inner = std::move(inner), value = std::move(value)](const Rest&... rest) -> R {
        return inner->force(value, rest...);
      });
}

// The same by the number of arguments that are left open, with the result last.
template <class R>
using Thunk0 = Thunk<R>;
template <class A1, class R>
using Thunk1 = Thunk<R, A1>;
template <class A1, class A2, class R>
using Thunk2 = Thunk<R, A1, A2>;
template <class A1, class A2, class A3, class R>
using Thunk3 = Thunk<R, A1, A2, A3>;
template <class A1, class A2, class A3, class A4, class R>
using Thunk4 = Thunk<R, A1, A2, A3, A4>;
template <class A1, class A2, class A3, class A4, class A5, class R>
using Thunk5 = Thunk<R, A1, A2, A3, A4, A5>;

template <size_t Open, class R, class... Args>
ThunkPtr<R, Args...> withArity(ThunkPtr<R, Args...> thunk) {
  static_assert(sizeof...(Args) == Open);
  return thunk;
}
template <size_t Open>
inline constexpr auto closureN =
    [](auto target, auto member) { return withArity<Open>(closure(std::move(target), member)); };
template <size_t Open>
inline constexpr auto curryN =
    [](auto inner, const auto& value) { return withArity<Open>(curry(std::move(inner), value)); };
inline constexpr auto closure0 = closureN<0>;
inline constexpr auto closure1 = closureN<1>;
inline constexpr auto closure2 = closureN<2>;
inline constexpr auto closure3 = closureN<3>;
inline constexpr auto closure4 = closureN<4>;
inline constexpr auto closure5 = closureN<5>;
inline constexpr auto curry0 = curryN<0>;
inline constexpr auto curry1 = curryN<1>;
inline constexpr auto curry2 = curryN<2>;
inline constexpr auto curry3 = curryN<3>;
inline constexpr auto curry4 = curryN<4>;

}  // namespace Qz::Foundation
