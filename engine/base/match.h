// A switch over the alternatives of a variant.
#pragma once

#include <utility>
#include <variant>

namespace stage {

template <class... Cases>
struct Overloaded : Cases... {
    using Cases::operator()...;
};
template <class... Cases>
Overloaded(Cases...) -> Overloaded<Cases...>;

// match(value, [](double x) {…}, [](const auto&) {…}) calls the case that fits the held alternative best.
template <class Variant, class... Cases>
decltype(auto) match(Variant&& value, Cases&&... cases) {
    return std::visit(Overloaded{std::forward<Cases>(cases)...}, std::forward<Variant>(value));
}

}  // namespace stage
