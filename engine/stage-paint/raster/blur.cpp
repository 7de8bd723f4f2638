#include "stage-paint/raster/blur.h"

#include <cmath>
#include <cstring>
#include <numbers>
#include <numeric>

#include "base/parallel.h"
#include "base/simd.h"

#define SIMD_FILE "stage-paint/raster/blur_loops.h"
#include "base/simd_sets.inc"

namespace stage::raster {

namespace {

// A wide blur is drawn small: halving a picture and enlarging it again blurs it as well, and the rest is done
// where there are fewer pixels. Below this standard deviation one would notice the small picture.
constexpr double least_small_sigma = 2.5;

// Halving adds a variance of 1/4 pixel and enlarging one of 3/4, both measured in pixels of the larger
// picture. The weights add 1/6.
double small_sigma(double sigma, int halvings) {
    const double scale = std::ldexp(1.0, 2 * halvings);
    return std::sqrt(std::max(0.0, (sigma * sigma - (scale - 1) / 3) / scale - 1.0 / 6));
}
int count_halvings(double sigma) {
    int halvings = 0;
    while (small_sigma(sigma, halvings + 1) >= least_small_sigma) ++halvings;
    return halvings;
}

// How much each pixel adds to a pixel of the blurred picture: the Gaussian averaged over the area of both,
// which is the second difference of its second integral.
std::vector<uint16_t> gaussian_weights(double sigma) {
    const auto integral = [&](double x) {
        const double at = x / sigma, under = std::erfc(-at / std::numbers::sqrt2) / 2;
        return x * under + sigma * std::exp(-at * at / 2) / std::sqrt(2 * std::numbers::pi);
    };
    const int radius = int(std::ceil(3 * sigma));
    std::vector<double> weights;
    for (int i = -radius; i <= radius; ++i)
        weights.push_back(integral(i - 1) - 2 * integral(i) + integral(i + 1));
    const double sum = std::accumulate(weights.begin(), weights.end(), 0.0);
    std::vector<uint16_t> result;
    int rest = 65535;
    for (const double weight : weights) rest -= result.emplace_back(uint16_t(weight / sum * 65535));
    result[size_t(radius)] = uint16_t(result[size_t(radius)] + rest);
    return result;
}

// Has a border of transparent pixels on all sides, and room for whole vectors after each row.
struct Picture {
    static constexpr int32_t room = 64;
    int32_t width, height, border;
    ptrdiff_t stride;
    uint16_t* pixels;

    Picture(int32_t w, int32_t h, int32_t b, std::vector<uint16_t>& memory)
        : width(w), height(h), border(b), stride(4 * ptrdiff_t(w + 2 * b + room)) {
        memory.resize(std::max(memory.size(), size_t(stride) * size_t(h + 2 * b) + 4 * room));
        pixels = memory.data() + stride * border + 4 * border;
        std::memset(memory.data(), 0, size_t(stride) * size_t(border) * 2);
        std::memset(row(height) - 4 * border, 0, size_t(stride) * size_t(border) * 2);
    }
    uint16_t* row(int32_t y) const { return pixels + y * stride; }
    // Whole vectors write beyond the row, so its border is cleared again.
    void clear_sides(int32_t y) const {
        std::fill_n(row(y) - 4 * border, 4 * border, uint16_t(0));
        std::fill_n(row(y) + 4 * width, 4 * (border + room), uint16_t(0));
    }
};

template <class Body>
void for_rows(int32_t height, Body&& body) {
    parallel_ranges(size_t(height), 8, [&](size_t begin, size_t end) {
        for (int32_t y = int32_t(begin); y < int32_t(end); ++y) body(y);
    });
}

// One row of the source, placed in a larger area, with as much room around it as the rows of a picture have.
struct SourceRow {
    std::vector<uint16_t> memory;
    int32_t border;
    uint16_t* pixels;

    SourceRow(int32_t width, int32_t b)
        : memory(4 * size_t(width + 2 * b + Picture::room)), border(b), pixels(memory.data() + 4 * b) {}
    void read(const Canvas& source, const Box& area, int32_t y) {
        if (y < source.box.top || y >= source.box.bottom) {
            std::ranges::fill(memory, 0);
            return;
        }
        const int32_t x = source.box.left - area.left, width = source.box.width();
        SIMD_CHOOSE(widen)(source.row(y), pixels + 4 * x, width);
        std::fill_n(pixels + 4 * (x + width), 4 * 16, uint16_t(0));
    }
};

struct Blur {
    const Canvas &source, &target;
    const int32_t halvings;
    const Box area;  // covers source and target
    std::vector<uint16_t> weights;
    int32_t radius;
    std::vector<Picture> pictures;  // each half the size of the one before; the last two are alike

    Blur(const Canvas& s, const Canvas& t, double sigma, BlurMemory& memory)
        : source(s), target(t), halvings(count_halvings(sigma)), area(s.box.joined(with_border(t.box))) {
        weights = gaussian_weights(halvings > 0 ? small_sigma(sigma, halvings) : sigma);
        radius = int32_t(weights.size() / 2);
        memory.pictures.resize(std::max(memory.pictures.size(), size_t(halvings) + 1));
        int32_t width = area.width(), height = area.height();
        for (int32_t i = 0; i < halvings; ++i) {
            width = (width + 1) / 2;
            height = (height + 1) / 2;
            pictures.emplace_back(width, height, radius + 1, memory.pictures[size_t(i)]);
        }
        pictures.emplace_back(width, height, radius + 1, memory.pictures[size_t(halvings)]);
    }

    // Enlarging needs one pixel more on each side than it produces.
    Box with_border(Box box) const {
        const int32_t border = halvings > 0 ? std::max(2 << halvings, group_pixels) : 0;
        return {box.left - border, box.top - border, box.right + border, box.bottom + border};
    }

    void run() {
        if (halvings == 0) {
            weigh_source();
            weigh_to_target();
            return;
        }
        halve_source();
        for (int32_t i = 1; i < halvings; ++i) halve(pictures[size_t(i) - 1], pictures[size_t(i)]);
        weigh_small();
        for (int32_t i = halvings - 1; i > 0; --i) stretch(pictures[size_t(i)], pictures[size_t(i) - 1]);
        stretch_to_target();
    }

    void halve_source() {
        const Picture& to = pictures[0];
        parallel_ranges(size_t(to.height), 8, [&](size_t begin, size_t end) {
            SourceRow above(area.width(), 1), below(area.width(), 1);
            for (int32_t y = int32_t(begin); y < int32_t(end); ++y) {
                above.read(source, area, area.top + 2 * y);
                below.read(source, area, area.top + 2 * y + 1);
                SIMD_CHOOSE(halve)(above.pixels, below.pixels, to.row(y), to.width);
                to.clear_sides(y);
            }
        });
    }
    static void halve(const Picture& from, const Picture& to) {
        for_rows(to.height, [&](int32_t y) {
            SIMD_CHOOSE(halve)(from.row(2 * y), from.row(2 * y + 1), to.row(y), to.width);
            to.clear_sides(y);
        });
    }

    // Applies the Gaussian itself, first along the rows and then along the columns.
    void weigh_row(const uint16_t* from, uint16_t* to) const {
        SIMD_CHOOSE(weigh)
        (from - 4 * radius, 4, weights.data(), int32_t(weights.size()), to, pictures.back().width);
    }
    void weigh_column(const Picture& from, int32_t y, uint16_t* to) const {
        SIMD_CHOOSE(weigh)
        (from.row(y - radius), from.stride, weights.data(), int32_t(weights.size()), to, from.width);
    }
    void weigh_small() {
        const Picture &small = pictures[size_t(halvings) - 1], &rows = pictures.back();
        for_rows(small.height, [&](int32_t y) { weigh_row(small.row(y), rows.row(y)); });
        for_rows(small.height, [&](int32_t y) {
            weigh_column(rows, y, small.row(y));
            small.clear_sides(y);
        });
    }
    void weigh_source() {
        const Picture& rows = pictures.back();
        parallel_ranges(size_t(rows.height), 8, [&](size_t begin, size_t end) {
            SourceRow row(rows.width, radius);
            for (int32_t y = int32_t(begin); y < int32_t(end); ++y) {
                row.read(source, area, area.top + y);
                weigh_row(row.pixels, rows.row(y));
            }
        });
    }
    void weigh_to_target() {
        draw_target([&](int32_t y, uint16_t* to) { weigh_column(pictures.back(), y, to); });
    }

    // `make` produces one row of the area.
    template <class Make>
    void draw_target(Make&& make) {
        parallel_ranges(size_t(target.box.height()), 8, [&](size_t begin, size_t end) {
            SourceRow row(area.width(), 0);
            for (int32_t y = target.box.top + int32_t(begin); y < target.box.top + int32_t(end); ++y) {
                make(y - area.top, row.pixels);
                SIMD_CHOOSE(narrow)
                (row.pixels + 4 * (target.box.left - area.left), target.row(y), target.box.width());
            }
        });
    }

    // The old row closest to the new one, and the one on its other side.
    static const uint16_t* near_row(const Picture& from, int32_t y) { return from.row(y / 2); }
    static const uint16_t* far_row(const Picture& from, int32_t y) {
        return from.row(y / 2 + (y % 2 ? 1 : -1));
    }

    static void stretch(const Picture& from, const Picture& to) {
        for_rows(to.height, [&](int32_t y) {
            SIMD_CHOOSE(stretch)(near_row(from, y), far_row(from, y), to.row(y), (to.width + 1) / 2);
            to.clear_sides(y);
        });
    }
    void stretch_to_target() {
        const Picture& from = pictures[0];
        draw_target([&](int32_t y, uint16_t* to) {
            SIMD_CHOOSE(stretch)(near_row(from, y), far_row(from, y), to, from.width);
        });
    }
};

}  // namespace

void blur_canvas(const Canvas& source, const Canvas& target, float sigma, BlurMemory& memory) {
    Blur(source, target, sigma, memory).run();
}

int32_t blur_reach(float sigma) {
    return int32_t(std::ceil(3 * sigma)) + 2;
}

}  // namespace stage::raster
