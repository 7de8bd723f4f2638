// The parts of a shape layer, checked and converted to types.
#pragma once

#include "stage-shape/ops/path_op.h"
#include "stage-shape/resources.h"

namespace stage {

// ---- Sources of paths

struct CornerRadii {
    double tl = 0, tr = 0, br = 0, bl = 0;
};

namespace source {
struct Rect {
    Point center;
    double width = 0, height = 0;
    CornerRadii corners = {};
    double smoothing = 0;
};
struct Ellipse {
    Point center, radius;
    double start = 0, sweep = 360;  // degrees, clockwise from the top
    double inner = 0;               // radius of the hole, relative to the outer radius
    bool whole() const { return start == 0 && sweep == 360 && inner == 0; }
};
struct Polygon {
    Point center;
    uint32_t points = 0;
    double radius = 0;
    std::optional<double> inner = {};  // radius of every second corner, which makes a star
    double rotation = 0;               // degrees
};
}  // namespace source

struct PathSource {
    std::variant<source::Rect, source::Ellipse, source::Polygon, PathValue> geometry;
    Affine transform = {};
    bool reverse = false;
};

// ---- How paths are painted

enum class StrokeAlign : uint8_t { Center, Inside, Outside };
// The markers must be last.
enum class StrokeCap : uint8_t {
    Same,
    Butt,
    Round,
    Square,
    ArrowLines,
    ArrowEquilateral,
    TriangleFilled,
    CircleFilled,
    DiamondFilled,
};

struct WidthPoint {
    double position = 0;  // along the path, from 0 to 1
    double factor = 1;
};
struct Taper {
    double length = 0;  // relative to the length of the path
    double width = 0;   // at the end, as a factor
    double ease = 0;
};
struct TaperProfile {
    Taper start, end;
    double amount = 0, wavelength = 100, phase = 0;  // of the wave; an amount of 0 means that there is none
};
struct SideWidths {
    double top = 1, right = 1, bottom = 1, left = 1;
};

// Features that need an outline, since the painter's own strokes don't support them.
struct StrokeExtras {
    std::optional<SideWidths> sides = {};
    bool fit_dashes = false;  // fit a whole number of periods to each side of the path
    bool close_open = false;  // align open paths as if they were closed
    StrokeCap start_cap = StrokeCap::Same, end_cap = StrokeCap::Same;

    bool any() const {
        return sides || fit_dashes || close_open || start_cap != StrokeCap::Same ||
               end_cap != StrokeCap::Same;
    }
};

struct StrokeSpec {
    StrokeStyle style;
    StrokeAlign align = StrokeAlign::Center;
    FillRule region = FillRule::NonZero;  // decides what is inside the path
    std::vector<WidthPoint> widths = {};
    std::optional<TaperProfile> profile = {};
    StrokeExtras extras = {};
};

struct Feather {
    double sigma = 0;
    Point offset;
    bool local = true;  // both are in units of the shape instead of the output
    enum Side : uint8_t { Both, Inside, Outside } side = Both;
};

struct PaintSpec {
    std::optional<StrokeSpec> stroke = {};  // unset if filled
    FillRule rule = FillRule::NonZero;
    ShapeBrush brush;
    Affine brush_transform = {};
    bool clear_outside = false;  // draw nothing outside the picture of an image brush
    float opacity = 1;
    PaintBlend blend = PaintBlend::Normal;
    bool srgb_interpolation = false;
    std::optional<Feather> feather = {};
};

// ---- The tree

struct ShapeSpec {
    std::vector<PathSource> sources;
    std::vector<PathOp> ops;
    std::vector<PaintSpec> paints;  // from bottom to top
};

struct MeshSpec {
    struct Vertex {
        Point uv;  // in pixels of the picture
        Point position;
    };
    ShapePicture picture;
    std::vector<Vertex> vertices;
    std::vector<std::array<uint32_t, 3>> triangles;
};

namespace freehand {
struct Brush {
    ShapeBrush brush;
    bool srgb_interpolation = false;
};
struct Clone {
    ShapePicture picture;
    Point source;  // the point in the picture that is drawn at the first point
};
struct Erase {};
}  // namespace freehand

struct FreehandSpec {
    std::vector<Point> points;
    std::variant<freehand::Brush, freehand::Clone, freehand::Erase> tool;
    double opacity = 1, width = 8;
};

struct ClipSpec {
    std::vector<PathSource> sources;
    FillRule rule = FillRule::NonZero;
    bool inverse = false;
};

struct ShapeTree;
using ShapeTreeItem = std::variant<ShapeSpec, MeshSpec, FreehandSpec, ShapeTree>;

// One level of the tree: the parts of a layer or of a group.
struct ShapeTree {
    std::vector<ShapeTreeItem> items;  // from bottom to top
    std::vector<ClipSpec> clips;       // for all items
    Affine transform;
    float opacity = 1;
};

// ---- Reading
//
// Callers first run check_shape_part_tree on every enabled part of a layer, and then read_shape_tree
// on all of them. shape_parts_to_draw_list (geometry.h) does both and more.

// Checks that kinds are known, all properties exist and are valid, and children are allowed. The layer's own
// parts have depth 1.
Result<void, ShapeError> check_shape_part_tree(const PartNode& part, unsigned depth = 1);

Result<ShapeTree, ShapeError> read_shape_tree(const PartResources& resources,
                                              std::span<const PartNode> parts);

// The transform described by the properties position, rotation, skew, scale and anchor.
Result<Affine, ShapeError> read_part_transform(const PartNode& part);

struct ExpressionPathSettings {
    std::string_view x, y;  // of the part
    uint32_t samples = 0;
    bool closed = false, smooth = false;
};
// May be called before the tree is checked.
Result<ExpressionPathSettings, ShapeError> read_expression_path(const PartNode& part);

}  // namespace stage
