#include "stage-3d/generate.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <numbers>

#include "base/message.h"
#include "base/parallel.h"

namespace stage {
namespace {

constexpr double pi = std::numbers::pi;
constexpr double max_points = 1'000'000;  // so that a single cloud can't take all memory

// Shared by all points of one generator.
struct CloudStyle {
    Rgba point_color, line_color;
    double size = 0, brightness = 0, width = 0;
    size_t columns = 1, rows = 1;
};

// The generator's own numbers, in the order of its table.
using Numbers = std::span<const double>;
using Placed = Result<Vec3, ThreeDError>;

// ---- Surfaces: u runs along the columns and v along the rows, both from 0 to 1

Placed sphere(Numbers n, double u, double v) {
    const double radius = n[0], phi = pi * v, theta = 2 * pi * u;
    return Vec3{radius * std::sin(phi) * std::cos(theta), radius * std::cos(phi),
                radius * std::sin(phi) * std::sin(theta)};
}

Placed torus(Numbers n, double u, double v) {
    const double radius = n[0], tube = n[1], psi = 2 * pi * v, theta = 2 * pi * u;
    const double reach = radius + tube * std::cos(psi);
    return Vec3{reach * std::cos(theta), reach * std::sin(theta), tube * std::sin(psi)};
}

Placed rose(Numbers n, double u, double v) {
    const double radius = n[0], petals = n[1], twist = n[2], height = n[3];
    const double theta = 2 * pi * u, turn = (1 - v) * twist * pi / 180;
    const double petal = std::abs(std::cos(petals * theta / 2));
    const double reach = radius * petal * (0.35 + 0.65 * v);
    return Vec3{reach * std::cos(theta + turn), reach * std::sin(theta + turn),
                height * (v * v * petal + 0.7 * std::sin(pi * v) - 0.65 * petal)};
}

Placed terrain(Numbers n, double u, double v) {
    const double span = n[0], height = n[1], wave = 2 * pi * n[2], t = n[3];
    return Vec3{span * (u - 0.5), height * std::sin(wave * u + t) * std::cos(wave * v - t), span * (v - 0.5)};
}

Placed surface(Numbers n, const SurfaceFormulas& formulas, double u, double v) {
    double at[3];
    const SurfaceExpr* exprs[] = {&formulas.x, &formulas.y, &formulas.z};
    for (int i = 0; i < 3; ++i) {
        const auto value = eval_surface_expression(*exprs[i], u, v, n[0]);
        if (!value) return three_d_fail(fmt_surface_expr_error(value.error()));
        at[i] = *value;
    }
    return Vec3{at[0], at[1], at[2]};
}

// ---- Points in their order, on all cores

// Keeps the error of the first faulty point, whichever thread reports first.
class FirstFault {
  public:
    void note(size_t index, ThreeDError error) {
        std::lock_guard guard(lock_);
        if (!error_ || index < index_) index_ = index, error_ = std::move(error);
    }
    Result<void, ThreeDError> result() {
        if (error_) return fail(*std::move(error_));
        return {};
    }

  private:
    std::mutex lock_;
    size_t index_ = 0;
    std::optional<ThreeDError> error_;
};

// The places in the scene that belong to one generator.
struct Target {
    CloudScenePoint* points;
    CloudSceneSegment* segments;
    const CloudStyle& style;

    Result<Vec3, ThreeDError> set_point(size_t i, const Placed& placed) const {
        const Vec3 at = TRY(placed);
        if (!std::isfinite(at.x) || !std::isfinite(at.y) || !std::isfinite(at.z))
            return three_d_fail("생성한 좌표가 유한하지 않다");
        points[i] = {style.point_color, at, style.size, style.brightness};
        return at;
    }
    void join(size_t segment, size_t from, size_t to) const {
        segments[segment] = {style.line_color, points[from].position, points[to].position, style.width};
    }
};

// `place` returns the point at an index and must depend on nothing else.
template <class Place>
Result<void, ThreeDError> place_points(const Target& target, size_t count, const Place& place) {
    FirstFault fault;
    parallel_ranges(count, 4096, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (auto set = target.set_point(i, place(i)); !set) return fault.note(i, set.error());
    });
    return fault.result();
}

// Joins each point to its left neighbour and then to the one above. Opposite borders aren't joined, even if
// they meet in space.
void join_grid(const Target& target) {
    const size_t columns = target.style.columns;
    parallel_for(target.style.rows, [&](size_t row) {
        size_t segment = row == 0 ? 0 : columns - 1 + (row - 1) * (2 * columns - 1);
        for (size_t column = 0; column < columns; ++column) {
            const size_t i = row * columns + column;
            if (column > 0) target.join(segment++, i - 1, i);
            if (row > 0) target.join(segment++, i - columns, i);
        }
    });
}

template <class Place>
Result<void, ThreeDError> fill_grid(const Target& target, const Place& place) {
    const size_t columns = target.style.columns, rows = target.style.rows;
    const double last_column = double(std::max<size_t>(columns - 1, 1)),
                 last_row = double(std::max<size_t>(rows - 1, 1));
    TRY(place_points(target, columns * rows, [&](size_t i) {
        return place(double(i % columns) / last_column, double(i / columns) / last_row);
    }));
    if (target.style.width > 0) join_grid(target);
    return {};
}

Result<void, ThreeDError> fill_helix(const Target& target, Numbers n) {
    const double radius = n[0], turns = n[2], height = n[3];
    const size_t count = size_t(std::round(n[1]));
    TRY(place_points(target, count, [&](size_t i) -> Placed {
        const double s = double(i) / double(std::max<size_t>(count - 1, 1)), angle = 2 * pi * turns * s;
        return Vec3{radius * std::cos(angle), height * (s - 0.5), radius * std::sin(angle)};
    }));
    if (target.style.width > 0)
        parallel_ranges(count - 1, 4096, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) target.join(i, i, i + 1);
        });
    return {};
}

// A linear congruential generator, written out because the points must never change.
Result<void, ThreeDError> fill_scatter(const Target& target, Numbers n) {
    const double radius = n[0];
    uint32_t state = uint32_t(std::round(n[2]));
    auto draw = [&] {
        state = state * 1664525 + 1013904223;
        return (state / 0x1p31 - 1) * radius;
    };
    const size_t count = size_t(std::round(n[1]));
    for (size_t i = 0; i < count; ++i) {
        const double x = draw(), y = draw(), z = draw();
        TRY(target.set_point(i, Vec3{x, y, z}));
    }
    return {};
}

// ---- The numbers of a call

Result<std::vector<double>, ThreeDError> read_numbers(const CloudGeneratorDef& generator,
                                                      std::span<const GeneratorNumber> given) {
    std::vector<double> values;
    for (const PropDef& def : generator.params) values.push_back(std::get<double>(def.default_value));
    std::vector<bool> seen(values.size());
    for (const auto& [name, value] : given) {
        const auto def = std::ranges::find(generator.params, name, &PropDef::name);
        const size_t i = size_t(def - generator.params.begin());
        if (i == values.size())
            return fail(ThreeDError::Detail{fill("{}에 {} 속성이 없다", generator.name, name)});
        if (seen[i]) return fail(ThreeDError::Detail{fill("{} 중복", name)});
        if (auto checked = check_prop_value(*def, value); !checked)
            return fail(ThreeDError::Detail{fmt_value_error(checked.error())});
        seen[i] = true;
        values[i] = value;
    }
    return values;
}

struct Counts {
    size_t points, segments;
};
Counts count_records(GeneratorLayout layout, const CloudStyle& style, Numbers own) {
    const bool lines = style.width > 0;
    if (layout == GeneratorLayout::Grid) {
        const auto [columns, rows] = std::pair(style.columns, style.rows);
        return {columns * rows, lines ? (columns - 1) * rows + columns * (rows - 1) : 0};
    }
    const size_t count = size_t(std::round(own[1]));  // for the helix and for scattered points
    return {count, lines ? count - 1 : 0};
}

Result<void, ThreeDError> fill_points(std::string_view name, const Target& target, Numbers own,
                                      const SurfaceFormulas* formulas) {
    if (name == "helix") return fill_helix(target, own);
    if (name == "scatter") return fill_scatter(target, own);
    if (name == "surface")
        return fill_grid(target, [&](double u, double v) { return surface(own, *formulas, u, v); });
    auto* place = name == "sphere" ? sphere : name == "torus" ? torus : name == "rose" ? rose : terrain;
    return fill_grid(target, [&](double u, double v) { return place(own, u, v); });
}

}  // namespace

Result<void, ThreeDError> generate_cloud(std::string_view name, std::span<const GeneratorNumber> numbers,
                                         Rgba point_color, Rgba line_color, const SurfaceFormulas* formulas,
                                         CloudScene& scene) {
    const auto found = find_cloud_generator(name);
    if (!found) return fail(ThreeDError::Detail{found.error()});
    const CloudGeneratorDef& generator = **found;
    if ((formulas != nullptr) != (name == "surface"))
        return three_d_fail("surface에서만 x,y,z 식 세 개를 지정해야 한다");
    const std::vector<double> values = TRY(read_numbers(generator, numbers));

    // The first numbers are for the layout: size, brightness, width, columns, rows.
    CloudStyle style{point_color, line_color, values[0], values[1]};
    size_t own = 2;
    if (generator.layout != GeneratorLayout::Points) style.width = values[own++];
    if (generator.layout == GeneratorLayout::Grid) {
        style.columns = size_t(std::round(values[own++]));
        style.rows = size_t(std::round(values[own++]));
    }
    if (style.columns * style.rows > max_points) return three_d_fail("생성기는 점 100만 개까지 만들 수 있다");

    const Numbers rest = Numbers(values).subspan(own);
    const Counts counts = count_records(generator.layout, style, rest);
    const size_t points = scene.points.size(), segments = scene.segments.size();
    if (points + segments + counts.points + counts.segments > max_cloud_records)
        return three_d_fail("점·선 개수가 GPU 버퍼 한도를 넘었다");
    scene.points.resize(points + counts.points);
    scene.segments.resize(segments + counts.segments);
    return fill_points(name, {scene.points.data() + points, scene.segments.data() + segments, style}, rest,
                       formulas);
}

}  // namespace stage
