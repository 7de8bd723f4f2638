// What areas are filled with, in the form that the loops over pixels need.
#pragma once

#include <memory>

#include "stage-paint/draw_list.h"
#include "stage-paint/raster/lines.h"

namespace stage::raster {

// Premultiplied, with 8 bits before and 8 bits after the binary point.
struct Color {
    uint16_t r = 0, g = 0, b = 0, a = 0;
    static constexpr uint16_t full = 255 << 8;
};
Color premultiply(Rgba color);

// Pixels to draw into or from. The left border is a multiple of group_pixels.
struct Canvas {
    uint32_t* pixels = nullptr;  // the upper left corner
    ptrdiff_t stride = 0;        // in pixels
    Box box;

    uint32_t* row(int32_t y) const { return pixels + (y - box.top) * stride; }
};

enum class PaintKind : uint8_t { Linear, Radial, Conic, Diamond, Image, Texels, Canvas };

struct Paint {
    PaintKind kind = PaintKind::Canvas;
    // For an image.
    ImageMode mode = ImageMode::Pad;
    int32_t width = 0, height = 0;
    // Premultiplied pixels: either an image, or a gradient's colours from offset 0 to 1.
    const uint32_t* pixels = nullptr;
    int32_t last = 0;      // index of a gradient's last colour
    float color_step = 0;  // for a gradient: how many colours neighbours in a row can be apart
    float focus = 0;       // for a radial gradient: its distance from the centre, divided by the radius
    // Maps pixels to a space where the offset is easy to compute: x for a linear gradient, |(x, y)| - focus·x
    // for a radial one, the angle of (x, y) for a conic one, and |x| + |y| for a diamond. For an image, maps
    // to its pixels.
    Affine to_brush;
    Canvas canvas;
};

// A gradient's colours have this many extra pixels around them, which may be read but are never visible.
constexpr int32_t color_margin = 16;

// The colours between a gradient's stops, premultiplied and evenly spaced.
void fill_gradient_table(const std::vector<PaintStop>& stops, bool srgb_interpolation, uint32_t* colors,
                         int32_t count);

// Reduced images, kept for as long as every drawing uses them.
class ReducedImages {
  public:
    struct Reduced {
        const uint32_t* pixels;
        int32_t width, height;
    };
    // Halves the image this many times in each direction.
    Reduced get(const ImageBrush& image, int x_halvings, int y_halvings);
    void drop_unused();

  private:
    struct Entry;
    std::mutex mutex_;
    std::vector<std::shared_ptr<Entry>> entries_;
};

struct PaintContext {
    Box visible;           // where anything may be drawn, in pixels
    int64_t largest_side;  // for pictures and diamond gradients
    ReducedImages& images;
    Supply& supply;
};

// Makes the paint for a shape whose path is mapped to pixels by `to_pixels`. Returns null if the shape draws
// nothing or has a solid colour, which needs no paint.
Result<const Paint*, PaintError> make_paint(const ShapeItem& shape, const Affine& to_pixels,
                                            const PaintContext& context);

}  // namespace stage::raster
