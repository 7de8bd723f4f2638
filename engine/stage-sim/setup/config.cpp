/*
 * Compares, creates and validates particle configs. check_sim_config runs one small check per
 * aspect of the config in a fixed order and turns the first complaint into an error. The checks
 * share range helpers written so that NaN fails, and they read the config without changing it.
 * Code that receives a checked config can rely on a non-empty lifetime curve with rising offsets
 * and on colour arrays that fit their grid.
 */
#include "stage-sim/setup/config.h"

#include <algorithm>

#include "base/match.h"
#include "stage-sim/step.h"
#include "stage-sim/vec.h"

namespace stage {

// Equal contents count even in separate arrays. The pointers are compared first, which settles
// shared arrays cheaply and makes two null ones equal; a null and a non-null differ.
bool FlowMap::operator==(const FlowMap& other) const {
    bool same_cells = cells == other.cells || (cells && other.cells && *cells == *other.cells);
    return same_cells && columns == other.columns && rows == other.rows;
}

ParticleSystemConfig new_sim_config() {
    return {};
}

namespace {

using Config = ParticleSystemConfig;

// Every test is written so that it fails for NaN.
bool finite(auto... values) {
    return (std::isfinite(values) && ...);
}
bool unit(auto... values) {
    return ((values >= 0 && values <= 1) && ...);
}
bool positive(double value) {
    return value > 0 && std::isfinite(value);
}
bool not_negative(double value) {
    return value >= 0 && std::isfinite(value);
}
bool unit_color(Rgba c) {
    return unit(c.r, c.g, c.b, c.a);
}
bool grid_side(uint32_t count) {
    return count >= 1 && count <= max_grid_side;
}
// Any length but zero will do, so axes and normals need not be unit vectors. The squared length
// must be finite too, so a component of 1e200 fails.
bool direction(Vec3 v) {
    return is_finite(v) && positive(dot(v, v));
}

bool valid_shape(const EmitterShape& shape) {
    return match(
        shape,  //
        [](const PointEmitter&) { return true; }, [](const LineEmitter& line) { return is_finite(line.end); },
        [](const BoxEmitter& box) {
            return not_negative(box.extent.x) && not_negative(box.extent.y) && not_negative(box.extent.z);
        },
        [](const SphereEmitter& sphere) { return positive(sphere.radius); },
        [](const PathEmitter& path) {
            return path.points.size() >= 2 &&
                   std::ranges::all_of(path.points, [](Vec3 p) { return is_finite(p); });
        },
        [](const GridEmitter& grid) {
            // Colours are optional, but if given there must be exactly one per cell.
            return grid_side(grid.columns) && grid_side(grid.rows) && positive(grid.width) &&
                   positive(grid.height) &&
                   (grid.colors.empty() || grid.colors.size() == size_t(grid.columns) * grid.rows) &&
                   std::ranges::all_of(grid.colors, unit_color);
        });
}

// Strengths may be zero or negative, as long as they are finite.
bool valid_force(const ForceField& force) {
    return match(
        force,  //
        [](const Turbulence& f) { return positive(f.wavelength) && finite(f.strength); },
        [](const Attractor& f) { return is_finite(f.center) && finite(f.strength); },
        [](const Vortex& f) { return is_finite(f.center) && direction(f.axis) && finite(f.strength); });
}

bool valid_curve(const std::vector<LifetimeKey>& curve) {
    for (size_t i = 0; i < curve.size(); ++i) {
        const LifetimeKey& key = curve[i];
        // Negated so that a NaN offset fails. Offsets rise strictly, so 0.5 followed by 0.5 is
        // refused.
        if (i > 0 && !(key.offset > curve[i - 1].offset)) return false;
        if (!unit_color(key.color) || !unit(key.offset, key.opacity)) return false;
        if (!finite(key.rotation) || !not_negative(key.size)) return false;
    }
    // An empty curve skips the loop, so it has to fail here.
    return !curve.empty();
}

// Each check returns what is wrong, or nothing.
constexpr std::string_view fine;

std::string_view check_shape_motion(const Config& c) {
    return match(
        c.shape_motion, [](std::monostate) { return fine; },
        [](const WaveMotion& m) {
            bool valid = finite(m.amplitude, m.frequency) && positive(m.wavelength);
            return valid ? fine : "형태 파동 범위 오류";
        },
        [](const StarPulse& m) { return finite(m.frequency, m.phase) ? fine : "별 위상 범위 오류"; });
}

std::string_view check_display(const Config& c) {
    bool valid = unit(c.size_variation) && finite(c.spin, c.twist, c.wobble) && not_negative(c.scatter) &&
                 not_negative(c.wobble_frequency);
    return valid ? fine : "입자 표시 편차 오류";
}

std::string_view check_flow_map(const Config& c) {
    if (!c.flow_map) return fine;
    const auto& [cells, columns, rows] = *c.flow_map;
    // The null test must come before the size is read. The 64-bit product keeps large sides from
    // wrapping to a small count that the array could match.
    bool valid = columns > 0 && rows > 0 && cells && cells->size() == uint64_t(columns) * rows &&
                 std::ranges::all_of(*cells, [](Point cell) { return is_finite(cell); });
    return valid ? fine : "흐름 지도 오류";
}

std::string_view check_emitter(const Config& c) {
    const Emitter& e = c.emitter;
    // A rate of 0 is allowed, which leaves emission to the bursts, but a lifetime of 0 is not.
    bool valid = is_finite(e.position) && e.rate >= 0 && e.rate <= max_particles && positive(e.lifetime) &&
                 finite(e.direction, e.elevation) && e.spread >= 0 && e.spread <= 180 &&
                 not_negative(e.speed) && unit(e.speed_variation);
    return valid ? fine : "방출기 위치·수명·방출률·방향·속도 범위 오류";
}

std::string_view check_bursts(const Config& c) {
    // Each burst is tested alone: neither their order nor their sum matters here.
    for (const Burst& burst : c.bursts) {
        if (!(burst.time >= 0 && burst.time <= max_sim_time)) return "시각이 고정 간격 범위를 벗어났다";
        if (burst.count > max_particles) return "폭발 개수 초과";
    }
    return fine;
}

std::string_view check_emitter_shape(const Config& c) {
    return valid_shape(c.emitter.shape) ? fine : "방출기 모양 또는 격자 색 배열 오류";
}

std::string_view check_acceleration(const Config& c) {
    bool valid = is_finite(c.gravity) && is_finite(c.wind) && not_negative(c.drag);
    return valid ? fine : "가속도 또는 저항 오류";
}

std::string_view check_forces(const Config& c) {
    return std::ranges::all_of(c.forces, valid_force) ? fine : "힘의 중심·축·세기·파장 오류";
}

std::string_view check_planes(const Config& c) {
    auto valid = [](const CollisionPlane& plane) {
        return is_finite(plane.point) && direction(plane.normal) && unit(plane.bounce, plane.slide);
    };
    return std::ranges::all_of(c.planes, valid) ? fine : "충돌 평면 또는 반발·미끄럼 계수 오류";
}

std::string_view check_curve(const Config& c) {
    return valid_curve(c.lifetime_curve) ? fine : "수명 곡선 범위 또는 순서 오류";
}

std::string_view check_look(const Config& c) {
    using enum ParticleLook::Kind;
    // The trail is tested only for Streak, and columns and rows only for Fragment, so other looks
    // pass whatever these hold.
    if (c.look.kind == Streak && !not_negative(c.look.trail)) return "줄무늬 길이 오류";
    bool valid = c.look.kind != Fragment || (grid_side(c.look.columns) && grid_side(c.look.rows));
    return valid ? fine : "조각 격자 오류";
}

}  // namespace

Result<void, SimError> check_sim_config(const ParticleSystemConfig& config) {
    // The order decides which message is reported when several things are wrong. The checks need
    // the same signature, since the list holds one type of function pointer.
    for (auto check :
         {check_shape_motion, check_display, check_flow_map, check_emitter, check_bursts, check_emitter_shape,
          check_acceleration, check_forces, check_planes, check_curve, check_look}) {
        if (std::string_view message = check(config); !message.empty()) return sim_fail(message);
    }
    return {};
}

}  // namespace stage
