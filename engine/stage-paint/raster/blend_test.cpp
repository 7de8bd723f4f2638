// Compares the blend modes with their formulas.
#include <algorithm>

#include "stage-paint/raster/testing.h"

namespace stage {
namespace {

using namespace testing_pictures;

using Color = std::array<double, 3>;

double luminosity(const Color& c) {
    return 0.3 * c[0] + 0.59 * c[1] + 0.11 * c[2];
}
Color with_luminosity(Color c, double wanted) {
    const double more = wanted - luminosity(c);
    for (double& v : c) v += more;
    // Measured once before the loop, so each channel is scaled by the same numbers. At most one of
    // the two limits is crossed, because the channels of these colours differ by no more than 1.
    const double l = luminosity(c), low = std::ranges::min(c), high = std::ranges::max(c);
    for (double& v : c) {
        if (low < 0) v = l + (v - l) * l / (l - low);
        if (high > 1) v = l + (v - l) * (1 - l) / (high - l);
    }
    return c;
}
double saturation(const Color& c) {
    return std::ranges::max(c) - std::ranges::min(c);
}
Color with_saturation(Color c, double wanted) {
    const double low = std::ranges::min(c), range = saturation(c);
    for (double& v : c) v = range > 0 ? (v - low) * wanted / range : 0;
    return c;
}

double mix_channel(PaintBlend mode, double b, double s) {
    // The second argument picks the case, so Overlay is the same formula with the two colours
    // swapped.
    const auto hard = [](double b, double s) { return s <= 0.5 ? 2 * b * s : 1 - 2 * (1 - b) * (1 - s); };
    switch (mode) {
        case PaintBlend::Multiply:
            return b * s;
        case PaintBlend::Screen:
            return b + s - b * s;
        case PaintBlend::Overlay:
            return hard(s, b);
        case PaintBlend::Darken:
            return std::min(b, s);
        case PaintBlend::Lighten:
            return std::max(b, s);
        case PaintBlend::ColorDodge:
            // The order of the tests matters: black below stays black even when s is 1, and the
            // division is reached only with 1 - s above 0.
            return b == 0 ? 0 : s == 1 ? 1 : std::min(1.0, b / (1 - s));
        case PaintBlend::ColorBurn:
            // White below stays white even when s is 0, so it is tested before the case that
            // guards the division.
            return b == 1 ? 1 : s == 0 ? 0 : 1 - std::min(1.0, (1 - b) / s);
        case PaintBlend::HardLight:
            return hard(b, s);
        case PaintBlend::SoftLight: {
            const double d = b <= 0.25 ? ((16 * b - 12) * b + 4) * b : std::sqrt(b);
            return s <= 0.5 ? b - (1 - 2 * s) * b * (1 - b) : b + (2 * s - 1) * (d - b);
        }
        case PaintBlend::Difference:
            return std::abs(b - s);
        case PaintBlend::Exclusion:
            return b + s - 2 * b * s;
        // Reached by Normal, where the overlap shows the group alone.
        default:
            return s;
    }
}
Color mix(PaintBlend mode, const Color& b, const Color& s) {
    switch (mode) {
        case PaintBlend::Hue:
            return with_luminosity(with_saturation(s, saturation(b)), luminosity(b));
        case PaintBlend::Saturation:
            return with_luminosity(with_saturation(b, saturation(s)), luminosity(b));
        case PaintBlend::Color:
            return with_luminosity(s, luminosity(b));
        case PaintBlend::Luminosity:
            return with_luminosity(b, luminosity(s));
        default:
            break;
    }
    Color mixed;
    for (size_t i = 0; i < 3; ++i) mixed[i] = mix_channel(mode, b[i], s[i]);
    return mixed;
}

// For the modes that only cut: how much remains of the group, and how much of what is below.
std::pair<double, double> cut(PaintBlend mode, double ba, double sa) {
    switch (mode) {
        case PaintBlend::Erase:
            return {0, 1 - sa};
        case PaintBlend::BelowOver:
            return {1 - ba, 1};
        case PaintBlend::InBelow:
            return {ba, 0};
        case PaintBlend::BelowIn:
            return {0, sa};
        case PaintBlend::OutsideBelow:
            return {1 - ba, 0};
        case PaintBlend::AtopBelow:
            return {ba, 1 - sa};
        case PaintBlend::BelowAtop:
            return {1 - ba, sa};
        case PaintBlend::Xor:
            return {1 - ba, 1 - sa};
        default:
            return {1, 1};  // Plus
    }
}

// Returns a premultiplied colour, alpha last.
std::array<double, 4> blend(PaintBlend mode, const Color& b, double ba, const Color& s, double sa) {
    std::array<double, 4> result;
    // Relies on the order of PaintBlend: Plus and the modes after it need no mixed colour.
    if (mode == PaintBlend::Erase || mode >= PaintBlend::Plus) {
        const auto [above, below] = cut(mode, ba, sa);
        for (size_t i = 0; i < 4; ++i) {
            // Alpha is treated as a fourth channel whose straight value is 1.
            const double from = i < 3 ? s[i] * sa : sa, onto = i < 3 ? b[i] * ba : ba;
            // Only Plus can pass 1: two alphas of 1 add up to 2 and are capped, as to_byte does in
            // the loops.
            result[i] = std::min(1.0, from * above + onto * below);
        }
        return result;
    }
    const Color mixed = mix(mode, b, s);
    for (size_t i = 0; i < 3; ++i) {
        // With sa = 0.4 and ba = 1 this is 0.4 of the mixed colour and 0.6 of what is below.
        result[i] = sa * (1 - ba) * s[i] + sa * ba * mixed[i] + (1 - sa) * ba * b[i];
    }
    result[3] = sa + ba - sa * ba;
    return result;
}

TEST(Raster, BlendModesFollowTheirFormulas) {
    // Multiples of an eighth hit the exact limits between the cases of a formula.
    const Color colors[] = {{0, 0, 0}, {1, 1, 1}, {1, 0.5, 0.25}, {0.125, 0.75, 0.5}, {0.5, 0.5, 0.5}};
    // Alpha 0 reaches the guarded divisions of the loops, and 0.4 brings in the parts that one
    // layer covers alone.
    const float alphas[] = {0, 0.4f, 1};
    constexpr int cell = 16;
    // Visits the modes by number, so a mode placed after Xor would not be tested.
    for (int m = 0; m <= int(PaintBlend::Xor); ++m) {
        DrawList below, above;
        std::vector<std::array<double, 4>> wanted;
        for (const Color& b : colors)
            for (const float ba : alphas)
                for (const Color& s : colors)
                    for (const float sa : alphas) {
                        // The size of wanted is the number of the current pair, so the square has
                        // to be made before the result is appended. The 5 * 3 * 5 * 3 = 225 pairs
                        // fill a strip of 3600 by 4 pixels.
                        const Path square = rectangle(double(cell * wanted.size()), 0, cell, 4);
                        below.push_back(FillItem{square, {}, {float(b[0]), float(b[1]), float(b[2]), ba}});
                        above.push_back(FillItem{square, {}, {float(s[0]), float(s[1]), float(s[2]), sa}});
                        wanted.push_back(blend(PaintBlend(m), b, ba, s, sa));
                    }
        DrawList list = below;
        list.push_back(PushBlend{PaintBlend(m)});
        list.insert(list.end(), above.begin(), above.end());
        list.push_back(Pop{});
        const Image image = draw(list, int(wanted.size()) * cell, 4);
        for (size_t i = 0; i < wanted.size(); ++i) {
            // Column 3 and row 2 lie inside the cell, away from its sides, so neighbours do not
            // mix in.
            const Pixel pixel = image.at(int(i) * cell + 3, 2);
            const int channels[] = {pixel.r, pixel.g, pixel.b, pixel.a};
            // The tolerance of 3 steps in 255 leaves room for colours being rounded to bytes
            // before and after blending.
            for (size_t c = 0; c < 4; ++c)
                ASSERT_NEAR(channels[c], 255 * wanted[i][c], 3)
                    << "mode " << m << ", pair " << i << ", channel " << c;
        }
    }
}

}  // namespace
}  // namespace stage
