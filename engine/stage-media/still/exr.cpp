// Decodes OpenEXR, which stores light as floating-point numbers without an upper limit.
#include <OpenEXR/ImfChannelList.h>
#include <OpenEXR/ImfFrameBuffer.h>
#include <OpenEXR/ImfInputFile.h>
#include <OpenEXR/ImfRgbaFile.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <exception>
#include <fstream>

#include "base/parallel.h"
#include "stage-media/still/exr.h"
#include "stage-media/still/still.h"

namespace stage {
namespace {

namespace exr = OPENEXR_IMF_NAMESPACE;
using Box = IMATH_NAMESPACE::Box2i;

// Here shown is the area to display and stored the area with samples. Either may reach beyond the
// other; width and height belong to shown.
struct Windows {
    Box shown, stored;  // both include the last row and column
    uint32_t width = 0, height = 0;
};

// The library allocates memory for an attribute before reading it, even if the file is much shorter.
bool has_fitting_attributes(const std::filesystem::path& path) {
    std::ifstream in(path, std::ios::binary);
    in.seekg(0, std::ios::end);
    const std::streamoff size = in.tellg();
    in.seekg(4);
    uint32_t version = 0, length = 0;
    in.read(reinterpret_cast<char*>(&version), sizeof version);
    const bool several_parts = version & 0x1000;
    do {
        // Each attribute is a name and a type, both ending in a zero byte, then a length and the
        // value. An empty name ends a header. In a file with several parts another header follows,
        // unless the next byte is zero.
        for (std::string name, type; std::getline(in, name, '\0') && !name.empty();) {
            std::getline(in, type, '\0');
            in.read(reinterpret_cast<char*>(&length), sizeof length);
            // In a file of 100 bytes, a length of 50 read up to byte 60 exceeds the 40 bytes left
            // and is refused.
            if (!in || length > size - in.tellg()) return false;
            in.seekg(length, std::ios::cur);
        }
    } while (several_parts && in && in.peek() != 0);
    return bool(in);
}

uint32_t length(int first, int last) {
    // Both ends count, so 0 to 1919 gives 1920. A range that runs backwards gives 0, and 64 bits
    // keep the difference of two distant ends from overflowing.
    return uint32_t(std::clamp<int64_t>(int64_t(last) - first + 1, 0, UINT32_MAX));
}

MediaResult<Windows> check_windows(const Box& shown, const Box& stored) {
    Windows windows{shown, stored, length(shown.min.x, shown.max.x), length(shown.min.y, shown.max.y)};
    TRY(check_image_size(windows.width, windows.height));
    // The readers size their memory by the stored window, so it needs its own check even if the
    // shown one is small.
    TRY(check_image_size(length(stored.min.x, stored.max.x), length(stored.min.y, stored.max.y)));
    return windows;
}

// Cuts the visible part out of the stored picture.
std::vector<float> cut_out(const std::vector<float>& stored, const Windows& w) {
    // Starts as zeros, so parts of the shown window without stored samples stay transparent.
    std::vector<float> shown(size_t(w.width) * w.height * 4);
    size_t stride = length(w.stored.min.x, w.stored.max.x);
    int left = std::max(w.shown.min.x, w.stored.min.x), right = std::min(w.shown.max.x, w.stored.max.x);
    int top = std::max(w.shown.min.y, w.stored.min.y), bottom = std::min(w.shown.max.y, w.stored.max.y);
    // If shown covers columns 0 to 99 and stored 10 to 149, left is 10, right is 99 and each row
    // copies 90 pixels. Without common columns, left exceeds right, and the count below could wrap
    // to a huge number.
    for (int y = top; y <= bottom && left <= right; ++y) {
        const float* from =
            &stored[(size_t(y - w.stored.min.y) * stride + size_t(left - w.stored.min.x)) * 4];
        float* to = &shown[(size_t(y - w.shown.min.y) * w.width + size_t(left - w.shown.min.x)) * 4];
        std::copy_n(from, size_t(right - left + 1) * 4, to);
    }
    return shown;
}

std::vector<float> read_channels(exr::InputFile& file, const Windows& w) {
    size_t width = length(w.stored.min.x, w.stored.max.x);
    std::vector<float> pixels(width * length(w.stored.min.y, w.stored.max.y) * 4);
    // The library counts from the origin, which may be outside the picture.
    ptrdiff_t origin = -(ptrdiff_t(w.stored.min.y) * ptrdiff_t(width) + w.stored.min.x) * 4;
    exr::FrameBuffer buffer;
    const char* names[] = {"R", "G", "B", "A"};
    for (ptrdiff_t c = 0; c < 4; ++c) {
        // Computed as an integer, since a pointer may not leave its array. If stored starts at
        // column 10 and row 20 and is 100 wide, origin is -8040 floats. The library then adds 20 *
        // 1600 + 10 * 16 bytes, which is 8040 floats, and lands on the first sample.
        auto base = reinterpret_cast<uintptr_t>(pixels.data()) + uintptr_t((origin + c) * 4);
        // The last argument fills a channel that the file lacks: 0 for colours and 1 for alpha, so
        // a picture without alpha is opaque.
        buffer.insert(names[c],
                      exr::Slice(exr::FLOAT, reinterpret_cast<char*>(base), 16, width * 16, 1, 1, c == 3));
    }
    file.setFrameBuffer(buffer);
    file.readPixels(w.stored.min.y, w.stored.max.y);
    return pixels;
}

// Reads pictures with only brightness, or with brightness and colour differences. The library converts them
// to colours.
std::vector<float> read_brightness(const std::string& path, const Windows& w) {
    exr::RgbaInputFile file(path.c_str());
    size_t width = length(w.stored.min.x, w.stored.max.x);
    std::vector<exr::Rgba> halves(width * length(w.stored.min.y, w.stored.max.y));
    ptrdiff_t origin = -(ptrdiff_t(w.stored.min.y) * ptrdiff_t(width) + w.stored.min.x);
    auto base = reinterpret_cast<uintptr_t>(halves.data()) + uintptr_t(origin * ptrdiff_t(sizeof(exr::Rgba)));
    // Here the strides count whole pixels, not bytes as in read_channels.
    file.setFrameBuffer(reinterpret_cast<exr::Rgba*>(base), 1, width);
    file.readPixels(w.stored.min.y, w.stored.max.y);
    std::vector<float> pixels;
    pixels.reserve(halves.size() * 4);
    for (const exr::Rgba& p : halves) pixels.insert(pixels.end(), {p.r, p.g, p.b, p.a});
    return pixels;
}

uint8_t to_byte(double value) {
    return uint8_t(std::min(std::round(value * 255), 255.));
}

}  // namespace

MediaResult<DecodedImage> convert_exr_image(std::span<const float> pixels, uint32_t width, uint32_t height) {
    Pixels bytes(pixels.size());
    std::atomic<bool> finite = true;
    parallel_ranges(pixels.size() / 4, 16384, [&](size_t begin, size_t end) {
        for (size_t i = begin * 4; i < end * 4; i += 4) {
            const float* in = &pixels[i];
            if (!(std::isfinite(in[0]) && std::isfinite(in[1]) && std::isfinite(in[2]) &&
                  std::isfinite(in[3]))) {
                // Ends only this range. Others may run on, but the result is dropped after the
                // loop.
                finite = false;
                return;
            }
            double alpha = in[3];
            for (size_t c = 0; c < 3; ++c) {
                // The division comes before the curve, because sRGB isn't linear: 0.25 at alpha
                // 0.5 is a linear 0.5 and becomes 188. Light above 1 is cut off, and alpha 0 gives
                // black without dividing.
                double value = alpha > 0 ? std::clamp(in[c] / alpha, 0., 1.) : 0;
                bytes[i + c] = to_byte(linear_to_srgb(value));
            }
            bytes[i + 3] = to_byte(std::max(alpha, 0.));
        }
    });
    if (!finite) return read_failure("EXR에 유한하지 않은 값이 있다");
    return finish_rgba8_image(width, height, std::move(bytes), {}, false);
}

MediaResult<DecodedImage> decode_exr(const std::filesystem::path& path) try {
    // Must come before InputFile, whose constructor already reads the attributes.
    if (!has_fitting_attributes(path)) return read_failure("EXR header is damaged");
    exr::InputFile file(path.c_str());
    const exr::Header& header = file.header();
    Windows windows = TRY(check_windows(header.displayWindow(), header.dataWindow()));
    const exr::ChannelList& channels = header.channels();
    bool colored = channels.findChannel("R") || channels.findChannel("G") || channels.findChannel("B");
    std::vector<float> stored = colored ? read_channels(file, windows) : read_brightness(path, windows);
    return convert_exr_image(cut_out(stored, windows), windows.width, windows.height);
} catch (const std::exception& error) {
    return read_failure(error.what());
}

}  // namespace stage
