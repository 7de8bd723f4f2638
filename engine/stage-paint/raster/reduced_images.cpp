// Reduces images: each new pixel is the average of the pixels that it covers.
#include <cmath>
#include <cstring>

#include "base/parallel.h"
#include "stage-paint/raster/paint.h"

namespace stage::raster {

namespace {

// Four floats, one per channel; arithmetic works on all of them at once.
typedef float Channels __attribute__((vector_size(16)));

Channels read(const uint32_t* pixel) {
    const uint32_t p = *pixel;
    return Channels{float(p & 255), float(p >> 8 & 255), float(p >> 16 & 255), float(p >> 24)};
}
uint32_t write(Channels c) {
    // The conversion below cuts off fractions, so adding a half rounds to nearest. Nothing is
    // clamped: the input must be an average of bytes.
    c += 0.5f;
    return uint32_t(c[0]) | uint32_t(c[1]) << 8 | uint32_t(c[2]) << 16 | uint32_t(c[3]) << 24;
}

// The old pixels that a new one covers; the first and the last may be covered only partly.
struct Cover {
    // `last` is included. Going from 5 pixels to 2, a step is 2.5: new pixel 0 takes old 0 and 1
    // whole and half of 2, new pixel 1 the other half of 2 and all of 3 and 4. The scale is 0.4,
    // so the weights add up to 1.
    int32_t first, last;
    float first_part, last_part, scale;

    Cover(int32_t i, int32_t old_count, int32_t new_count) {
        const double step = double(old_count) / new_count, from = i * step, to = (i + 1) * step;
        first = int32_t(from);
        // The limit keeps a `to` that was rounded up from reaching past the last old pixel.
        last = std::min(int32_t(std::ceil(to)), old_count) - 1;
        first_part = float(std::min(first + 1.0, to) - from);
        last_part = last > first ? float(to - last) : 0;
        scale = float(1 / step);
    }
    // `at` returns an old pixel.
    template <class At>
    Channels mean(At&& at) const {
        Channels sum = at(first) * first_part;
        for (int32_t i = first + 1; i < last; ++i) sum += at(i);
        if (last > first) sum += at(last) * last_part;
        return sum * scale;
    }
};

void reduce(const uint32_t* from, int32_t width, int32_t height, uint32_t* to, int32_t new_width,
            int32_t new_height) {
    // Each range writes only its own new rows and has its own buffer, so no lock is needed.
    parallel_ranges(size_t(new_height), 16, [&](size_t begin, size_t end) {
        std::vector<Channels> row(static_cast<size_t>(width));
        for (int32_t y = int32_t(begin); y < int32_t(end); ++y) {
            const Cover rows(y, height, new_height);
            // First averages the old rows into one row of full width, then that row sideways. It
            // stays in floats, so rounding happens only once.
            for (int32_t x = 0; x < width; ++x)
                row[size_t(x)] = rows.mean([&](int32_t i) { return read(from + ptrdiff_t(i) * width + x); });
            for (int32_t x = 0; x < new_width; ++x)
                to[ptrdiff_t(y) * new_width + x] =
                    write(Cover(x, width, new_width).mean([&](int32_t i) { return row[size_t(i)]; }));
        }
    });
}

}  // namespace

struct ReducedImages::Entry {
    // Weak, so that keeping a reduced picture doesn't keep its image alive.
    std::weak_ptr<const std::vector<uint8_t>> image;
    int32_t width = 0, height = 0;
    bool used = true;
    std::once_flag made;
    std::vector<uint32_t> pixels;
};

ReducedImages::Reduced ReducedImages::get(const ImageBrush& image, int x_halvings, int y_halvings) {
    const auto* pixels = reinterpret_cast<const uint32_t*>(image.pixels->data());
    const auto reduced = [](uint32_t side, int halvings) {
        // Halves round up: 100 halved three times is 12.5 and becomes 13. No side gets smaller
        // than 1.
        return std::max(1, int32_t(std::lround(std::ldexp(double(side), -std::min(halvings, 30)))));
    };
    const int32_t width = reduced(image.width, x_halvings), height = reduced(image.height, y_halvings);
    if (width == int32_t(image.width) && height == int32_t(image.height)) return {pixels, width, height};

    std::shared_ptr<Entry> entry;
    {
        // Held only while finding or adding the entry, so the slow reduction doesn't block
        // requests for other pictures.
        std::lock_guard lock(mutex_);
        const auto same = [&](const std::shared_ptr<Entry>& e) {
            // An expired image locks to null, so a new image at the same address is not mistaken
            // for it.
            return e->width == width && e->height == height && e->image.lock() == image.pixels;
        };
        const auto found = std::find_if(entries_.begin(), entries_.end(), same);
        if (found != entries_.end()) {
            entry = *found;
        } else {
            entry = entries_.emplace_back(std::make_shared<Entry>());
            entry->image = image.pixels;
            entry->width = width;
            entry->height = height;
        }
        entry->used = true;
    }
    // Threads that want the same picture wait here until the first one has made it.
    std::call_once(entry->made, [&] {
        entry->pixels.resize(size_t(width) * size_t(height));
        reduce(pixels, int32_t(image.width), int32_t(image.height), entry->pixels.data(), width, height);
    });
    return {entry->pixels.data(), width, height};
}

void ReducedImages::drop_unused() {
    // Keeps what was requested since the last call and clears the mark for the next. This takes no
    // lock and frees pixels that `get` has handed out, so it must not run during a drawing.
    std::erase_if(entries_, [](const std::shared_ptr<Entry>& entry) {
        return !std::exchange(entry->used, false) || entry->image.expired();
    });
}

}  // namespace stage::raster
