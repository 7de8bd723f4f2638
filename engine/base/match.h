// A switch over the alternatives of a variant.
#pragma once

#include <array>
#include <cstddef>
#include <type_traits>
#include <utility>
#include <variant>

namespace stage {

template <class... Cases>
struct Overloaded : Cases... {
    using Cases::operator()...;
};
template <class... Cases>
Overloaded(Cases...) -> Overloaded<Cases...>;

// match(value, [](double x) {…}, [](const auto&) {…}) calls the case that best fits the alternative held.
template <class Variant, class... Cases>
decltype(auto) match(Variant&& value, Cases&&... cases) {
    return std::visit(Overloaded{std::forward<Cases>(cases)...}, std::forward<Variant>(value));
}

// The position of a type among the alternatives of a variant.
template <class Variant, class T>
constexpr size_t place_among = []<size_t... i>(std::index_sequence<i...>) {
    static_assert((std::is_same_v<std::variant_alternative_t<i, Variant>, T> + ...) == 1);
    return ((std::is_same_v<std::variant_alternative_t<i, Variant>, T> ? i : 0) + ...);
}
(std::make_index_sequence<std::variant_size_v<Variant>>());

// Sorts the rows of a table by the alternative of a variant that each belongs to, which is the row's `place`.
// Doesn't compile if a row is missing or repeated.
template <class Variant, class Row, size_t count>
consteval std::array<const Row*, count> rows_by_place(const Row (&rows)[count]) {
    static_assert(count == std::variant_size_v<Variant>, "each alternative of the variant needs a row");
    std::array<const Row*, count> sorted = {};
    for (const Row& row : rows) {
        if (sorted[row.place]) throw "there is another row for this type";
        sorted[row.place] = &row;
    }
    return sorted;
}

}  // namespace stage
