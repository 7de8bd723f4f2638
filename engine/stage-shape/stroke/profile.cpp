// Tapers and waves, which change a stroke's width along the path.
#include <algorithm>
#include <numbers>

#include "stage-shape/stroke/width.h"

namespace stage {

namespace {

constexpr int samples = 32;  // for each taper and each wave
constexpr double max_waves = 2048;

// NaN fails both comparisons, so it counts as outside.
bool in_unit(double value) {
    return value >= 0 && value <= 1;
}

bool is_valid(const Taper& taper) {
    return in_unit(taper.length) && in_unit(taper.ease) && taper.width >= 0 && std::isfinite(taper.width);
}

// `at` is the distance from the tapered end.
double taper_factor(const Taper& taper, double at) {
    // This also handles a length of 0, which would otherwise be divided by below.
    if (at >= taper.length) return 1;
    // The ease blends a straight ramp with a smooth one. With length 0.5, width 0.2 and no ease, a
    // distance of 0.125 gives e = 0.25 and a factor of 0.2 + 0.8 * 0.25 = 0.4.
    const double e = at / taper.length, eased = e * e * (3 - 2 * e);
    return taper.width + (1 - taper.width) * (e + (eased - e) * taper.ease);
}

}  // namespace

bool keys_strictly_increasing(std::span<const WidthPoint> points) {
    for (size_t i = 1; i < points.size(); ++i)
        if (!(points[i - 1].position < points[i].position)) return false;
    return true;
}

Result<std::vector<WidthPoint>, ShapeError> build_taper_profile(const TaperProfile& profile, double length) {
    const auto& [start, end, amount, wavelength, phase] = profile;
    if (!(length > 0) || !std::isfinite(length)) return fail("선 길이");
    if (!is_valid(start) || !is_valid(end)) return fail("테이퍼 길이, 완화 또는 굵기");
    const bool waves = amount != 0;
    if (waves && (!in_unit(amount) || !std::isfinite(phase) || !(wavelength > 0) ||
                  !std::isfinite(wavelength) || !(length / wavelength <= max_waves)))
        return fail("물결 크기, 위상 또는 파장");

    // Both ends are included, so there are at least two points. A taper of length 0 only repeats
    // them, and the repeats are removed below.
    std::vector<double> positions{0, 1};
    for (int k = 1; k <= samples; ++k) {
        positions.push_back(start.length * k / samples);
        positions.push_back(1 - end.length * k / samples);
    }
    // A length of 100 with a wavelength of 10 gives 320 steps, so 319 positions between the ends.
    const double wave_samples = waves ? std::ceil(length / wavelength * samples) : 0;
    for (double i = 1; i < wave_samples; ++i) positions.push_back(i / wave_samples);
    std::ranges::sort(positions);
    // Positions must differ, because widths are interpolated by dividing by their distance.
    const auto repeated = std::ranges::unique(positions);
    positions.erase(repeated.begin(), repeated.end());

    std::vector<WidthPoint> points;
    points.reserve(positions.size());
    for (const double t : positions) {
        // The phase is in degrees. Without waves the wavelength is unchecked, so this value may be
        // unusable, but then it isn't used.
        const double turn = phase * std::numbers::pi / 180 + 2 * std::numbers::pi * length * t / wavelength;
        const double wave = waves ? 1 + amount * std::sin(turn) : 1;
        points.push_back({t, wave * taper_factor(start, t) * taper_factor(end, 1 - t)});
    }
    return points;
}

}  // namespace stage
