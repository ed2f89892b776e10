#pragma once

#include <expected>
#include <type_traits>
#include <utility>

namespace foundation {

/// A value, or the error that says why there is none. Each module names its own error type.
template <class T, class E>
using Result = std::expected<T, E>;

/// `return Err(MyError{...});` from a function that returns a Result.
template <class E>
[[nodiscard]] constexpr std::unexpected<std::decay_t<E>> Err(E&& error) {
  return std::unexpected<std::decay_t<E>>(std::forward<E>(error));
}

namespace detail {
template <class R>
constexpr decltype(auto) take_value(R&& result) {
  if constexpr (std::is_void_v<typename std::decay_t<R>::value_type>)
    return;
  else
    return typename std::decay_t<R>::value_type(std::move(*result));
}
}  // namespace detail

}  // namespace foundation

using foundation::Err;
using foundation::Result;

/// Takes the value out of a Result, or returns its error from this function:
///   auto page = TRY(document.page(3));
#define TRY(...)                                                  \
  ({                                                              \
    auto&& try_result = (__VA_ARGS__);                            \
    if (!try_result) return ::Err(std::move(try_result).error()); \
    ::foundation::detail::take_value(std::move(try_result));      \
  })

/// TRY for coroutines.
#define CO_TRY(...)                                                  \
  ({                                                                 \
    auto&& try_result = (__VA_ARGS__);                               \
    if (!try_result) co_return ::Err(std::move(try_result).error()); \
    ::foundation::detail::take_value(std::move(try_result));         \
  })
