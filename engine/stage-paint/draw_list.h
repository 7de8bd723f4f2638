// Describes what to draw. Shapes, texts and layers all use this to pass vectors to the painter.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "base/result.h"
#include "curve/path.h"
#include "stage-core/value/value.h"

namespace stage {

using SharedBytes = std::shared_ptr<const std::vector<uint8_t>>;

struct PaintStop {
    float r = 0, g = 0, b = 0, a = 1;
    float offset = 0;
    float alpha_factor = 1;
    bool operator==(const PaintStop&) const = default;
};

// The geometry of a brush is in brush space.
struct LinearBrush {
    std::vector<PaintStop> stops;
    Point start, end;
};
struct RadialBrush {
    std::vector<PaintStop> stops;
    Point centre, focus;  // the focus is at offset 0, the circle around the centre at offset 1
    double radius = 0;
};
struct ConicBrush {
    std::vector<PaintStop> stops;
    Point centre;
    double angle = 0;  // degrees, where offset 0 is
};
struct DiamondBrush {
    std::vector<PaintStop> stops;
    Point centre;
    double radius = 0;  // from the centre to a corner, along an axis
    double angle = 0;
};
enum class ImageMode : uint8_t { Repeat, Reflect, Fit, Pad };  // Fit: to the path's bounding box
struct ImageBrush {
    SharedBytes pixels;  // premultiplied RGBA8 without padding
    uint32_t width = 0, height = 0;
    ImageMode mode = ImageMode::Pad;
};
using ShapeBrush = std::variant<Rgba, LinearBrush, RadialBrush, ConicBrush, DiamondBrush, ImageBrush>;

struct ShapeItem {
    Path path;
    std::optional<StrokeStyle> stroke;  // unset if filled
    ShapeBrush brush;
    Affine transform;                 // from path space to target pixels
    Affine brush_transform;           // from brush space to path space
    bool srgb_interpolation = false;  // for gradients; otherwise they are mixed in linear light
    FillRule fill_rule = FillRule::NonZero;
};

struct FontFace {
    SharedBytes bytes;  // caches identify a font by this object, not by its content
    uint32_t index = 0;
    bool operator==(const FontFace&) const = default;
};

struct DrawGlyph {
    uint32_t id = 0;
    float x = 0, y = 0;  // of the pen, in run space
    bool operator==(const DrawGlyph&) const = default;
};

struct GlyphRun {
    std::vector<int16_t> coords;  // normalised variation coordinates in 2.14 format, one for each axis
    std::vector<DrawGlyph> glyphs;
    std::optional<StrokeStyle> stroke;
    FontFace font;
    Affine transform;  // from run space to target pixels
    Rgba color;
    float size = 0;      // pixels per em
    float embolden = 0;  // how much the outlines grow
    float skew = 0;      // degrees
    float opacity = 1;
    bool hint = false;
};

struct FillItem {
    Path path;
    Affine transform;
    Rgba color;
    FillRule fill_rule = FillRule::NonZero;
};
struct StrokeItem {
    Path path;
    StrokeStyle stroke;
    Affine transform;
    Rgba color;
};

enum class PaintBlend : uint8_t {
    Erase,
    Normal,
    Multiply,
    Screen,
    Overlay,
    Darken,
    Lighten,
    ColorDodge,
    ColorBurn,
    HardLight,
    SoftLight,
    Difference,
    Exclusion,
    Hue,
    Saturation,
    Color,
    Luminosity,
    Plus,
    // Only used in colour glyphs. "Below" is what the group is drawn on.
    BelowOver,
    InBelow,
    BelowIn,
    OutsideBelow,
    AtopBelow,
    BelowAtop,
    Xor,
};

// A push opens a group, and a pop closes the innermost one.
struct PushOpacity {
    float alpha = 1;
};
struct PushBlend {
    PaintBlend mode = PaintBlend::Normal;
};
struct PushClip {
    Path path;
    Affine transform;
    FillRule fill_rule = FillRule::NonZero;
    bool inverse = false;  // clip to everything outside the path
};
struct PushBlur {
    float sigma = 0;  // standard deviation in target pixels
};
constexpr float max_blur_sigma = 256;
struct Pop {};

using DrawItem = std::variant<FillItem, StrokeItem, GlyphRun, std::shared_ptr<const ShapeItem>, PushOpacity,
                              PushBlend, PushClip, PushBlur, Pop>;
using DrawList = std::vector<DrawItem>;

// Whether no colour of an RGBA8 pixel is greater than its alpha.
bool are_pixels_premultiplied(std::span<const uint8_t> pixels);

struct PaintError {
    struct Unsupported {
        std::string reason;
    };
    struct BadSize {
        uint32_t width, height;
    };
    struct BadInput {
        std::string reason;
    };
    struct BadFont {
        std::string reason;
    };
    struct Backend {
        std::string reason;
    };
    std::variant<Unsupported, BadSize, BadInput, BadFont, Backend> what;
};
std::string fmt_paint_error(const PaintError& error);

}  // namespace stage
