// What areas are filled with, in the form that the loops over pixels read.
#pragma once

#include <memory>

#include "stage-paint/draw_list.h"
#include "stage-paint/raster/lines.h"

namespace stage::raster {

// Premultiplied: 8 bits before the point, 8 behind it.
struct Color {
    uint16_t r = 0, g = 0, b = 0, a = 0;
    static constexpr uint16_t full = 255 << 8;
};
Color premultiply(Rgba color);

// Pixels that are drawn into or from. The left border is a multiple of group_pixels.
struct Canvas {
    uint32_t* pixels = nullptr;  // of the upper left corner
    ptrdiff_t stride = 0;        // in pixels
    Box box;

    uint32_t* row(int32_t y) const { return pixels + (y - box.top) * stride; }
};

enum class PaintKind : uint8_t { Linear, Radial, Conic, Diamond, Image, Texels, Canvas };

struct Paint {
    PaintKind kind = PaintKind::Canvas;
    // Of an image.
    ImageMode mode = ImageMode::Pad;
    int32_t width = 0, height = 0;
    // Premultiplied pixels: a gradient's colours from offset 0 to 1, or an image.
    const uint32_t* pixels = nullptr;
    int32_t last = 0;      // colour of a gradient
    float color_step = 0;  // of a gradient: by how many colours two neighbours in a row differ at most
    float focus = 0;       // of a radial gradient: how far from the centre, as a part of the radius
    // Pixels to where the offset is easily told: a linear gradient's is x, a radial one's |(x, y)| - focus·x,
    // a conic one's the angle of (x, y), a diamond's |x| + |y|. For an image, to its pixels.
    Affine to_brush;
    Canvas canvas;
};

// Around a gradient's colours lie so many pixels that may be read, but are never seen.
constexpr int32_t color_margin = 16;

// The colours between a gradient's stops, premultiplied and evenly spaced.
void fill_gradient_table(const std::vector<PaintStop>& stops, bool srgb_interpolation, uint32_t* colors,
                         int32_t count);

// Images made smaller, kept while each drawing uses them again.
class ReducedImages {
  public:
    struct Reduced {
        const uint32_t* pixels;
        int32_t width, height;
    };
    // Halved so many times in each direction.
    Reduced get(const ImageBrush& image, int x_halvings, int y_halvings);
    void drop_unused();

  private:
    struct Entry;
    std::mutex mutex_;
    std::vector<std::shared_ptr<Entry>> entries_;
};

struct PaintContext {
    Box visible;           // where anything may be drawn, in pixels
    int64_t largest_side;  // of pictures and diamond gradients
    ReducedImages& images;
    Supply& supply;
};

// The paint of a shape whose path is mapped to pixels by `to_pixels`. Nothing if the shape draws nothing.
// Solid colours aren't paints.
Result<const Paint*, PaintError> make_paint(const ShapeItem& shape, const Affine& to_pixels,
                                            const PaintContext& context);

}  // namespace stage::raster
