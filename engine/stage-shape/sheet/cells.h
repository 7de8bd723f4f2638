// Every kind of shape part with its settings. Each cell covers -50 to 50 in both directions.
#pragma once

#include <cmath>
#include <numbers>

#include "stage-shape/testing.h"

namespace stage::sheet {

// One picture on the sheet. The parts form a root list such as read_shape_tree takes, so a cell
// may hold several shapes, groups and clips.
struct Cell {
    std::string name;
    std::vector<PartNode> parts;
};
struct Section {
    std::string name;
    std::vector<Cell> cells;
};

using testing::part;

using Parts = std::vector<PartNode>;

const char* const blue_fill = "shape_fill color=#4a7dffff";
const char* const dark_line = "shape_stroke color=#203050ff width=2";

// read_shape sorts the children into sources, operators and paints, so only the order within each
// of these matters.
inline PartNode shape(Parts children) {
    return part("shape", std::move(children));
}

inline PartNode rect() {
    return part("shape_rect width=70 height=50");
}
inline PartNode star() {
    return part("shape_star points=5 outer=42 inner=18");
}
// The pairs -15,-10 and 15,10 of the middle point are opposite, so the curve runs through it
// without a corner.
inline PartNode curve() {
    return part("shape_bezier path=-40,20/0,0/10,-60;0,0/-15,-10/15,10;40,-20/-10,60/0,0");
}
// Points without handles give straight lines with two sharp corners and two open ends, which suits
// joins, caps and tapers.
inline PartNode zigzag_line() {
    return part("shape_bezier path=-40,25;-15,-25;10,25;40,-15");
}

// Filled and outlined.
inline Section sources() {
    Section section{"sources", {}};
    const auto add = [&](const char* name, PartNode source) {
        section.cells.push_back({name, {shape({std::move(source), part(blue_fill), part(dark_line)})}});
    };
    add("rect", rect());
    // The radii fit without being reduced: the left side needs 5 + 40 of 50, the bottom 20 + 40 of
    // 80.
    add("round",
        part("shape_rect width=80 height=50 corners.tl=5 corners.tr=10 corners.br=20 corners.bl=40"));
    add("smooth",
        part("shape_rect width=80 height=80 corners.tl=25 corners.tr=25 corners.br=25 corners.bl=25 "
             "smoothing=1"));
    add("smooth, unequal", part("shape_rect width=80 height=60 corners.tl=60 corners.tr=10 corners.br=30 "
                                "smoothing=0.6"));
    add("ellipse", part("shape_ellipse radius.x=42 radius.y=28"));
    add("pie", part("shape_ellipse radius.x=42 radius.y=42 arc.start=20 arc.sweep=250"));
    add("band", part("shape_ellipse radius.x=42 radius.y=32 arc.sweep=-200 arc.inner=0.6"));
    add("ring", part("shape_ellipse radius.x=42 radius.y=42 arc.inner=0.5"));
    add("polygon", part("shape_polygon points=7 radius=42 rotation=10"));
    add("star", star());
    add("bezier", part("shape_bezier path=-40,0/0,30/0,-50;20,-20/-10,-20/10,20;0,40/30,0/-20,0;z"));
    // The ID, the 64 samples and closed=true must agree with the path made in resources(), or
    // read_expression fails.
    add("expression", part("shape_expression id=wave samples=64 closed=true smooth=true"));
    // The transform is a child of the source, so it is read into that source alone and not into
    // the shape.
    add("transform",
        part("shape_rect width=50 height=50", {part("shape_transform rotation=30 skew=20 scale.x=1.2")}));
    return section;
}

inline Section operators() {
    Section section{"operators", {}};
    const auto add = [&](const char* name, PartNode source, PartNode op) {
        section.cells.push_back(
            {name, {shape({std::move(source), std::move(op), part(blue_fill), part(dark_line)})}});
    };
    // Leaves out the fill, so that open ends and nested outlines stay visible.
    const auto add_line = [&](const char* name, PartNode source, PartNode op) {
        section.cells.push_back(
            {name, {shape({std::move(source), std::move(op), part("shape_stroke width=4")})}});
    };
    // The guides narrow the band between them from 40 units to 10.
    add("slice", part("shape_rect width=80 height=60 corners.tl=15 corners.br=15"),
        part("shape_slice", {part("shape_guide axis=x source=-20 target=-5"),
                             part("shape_guide axis=x source=20 target=5")}));
    add_line("trim", star(), part("shape_trim start=0.1 end=0.6"));
    // The start lies after the end, so the kept half passes through the start of the outline: 0.8
    // to 1, then 0 to 0.3.
    add_line("trim over the start", rect(), part("shape_trim start=0.8 end=0.3"));
    add("repeat", part("shape_rect width=14 height=14 center.x=-34"),
        part("shape_repeat copies=5 position.x=15 rotation=12 end_opacity=0.2"));
    add("repeat below", part("shape_ellipse radius.x=40 radius.y=40"),
        part("shape_repeat copies=4 scale.x=0.7 scale.y=0.7"));
    add("round", star(), part("shape_round radius=8"));
    add("round figma", star(), part("shape_round radius=8 method=figma smoothing=0.6"));
    // The radius for the whole part is 0, so the child's radius of 25 shows on vertex 1 alone.
    add("round one", rect(), part("shape_round radius=0", {part("shape_round_radius vertex=1 radius=25")}));
    add("round alternating", star(), part("shape_round_alternating outer=2 inner=15"));
    add("offset", star(), part("shape_offset amount=6 join=round"));
    add("offset in", star(), part("shape_offset amount=-5"));
    add_line("offset copies", part("shape_rect width=20 height=10"),
             part("shape_offset_copies copies=5 amount=2 step=7 join=round"));
    add("pucker", part("shape_ellipse radius.x=40 radius.y=40"), part("shape_pucker amount=0.5"));
    add("bloat", part("shape_rect width=45 height=45"), part("shape_pucker amount=-0.4"));
    add("twist", part("shape_rect width=70 height=70"), part("shape_twist angle=120 radius=60"));
    add("zigzag", part("shape_ellipse radius.x=35 radius.y=35"), part("shape_zigzag size=5 ridges=6"));
    add("zigzag smooth", part("shape_ellipse radius.x=35 radius.y=35"),
        part("shape_zigzag size=5 ridges=6 corners=smooth"));
    // A fixed seed keeps the picture the same from run to run.
    add("wiggle", part("shape_rect width=70 height=50"),
        part("shape_wiggle size=8 detail=6 seed=3 corners=smooth"));
    add("wiggle transform", rect(),
        part("shape_wiggle_transform rotation=40 position.x=10 scale.x=0.5 seed=5"));
    // The ellipse spans -40 to 16 and the rectangle -7.5 to 37.5 across, so each mode has an
    // overlap and two outer regions to work on.
    for (const char* mode : {"compound", "clockwise", "union", "subtract", "intersect", "exclude"})
        section.cells.push_back(
            {std::string("merge ") + mode,
             {shape({part("shape_ellipse radius.x=28 radius.y=28 center.x=-12"),
                     part("shape_rect width=45 height=45 center.x=15 center.y=8"),
                     part(std::string("shape_merge mode=") + mode), part(blue_fill), part(dark_line)})}});
    return section;
}

inline Section strokes() {
    Section section{"strokes", {}};
    // The stroke text is added after a shared colour, and the children carry dashes, width points
    // or profiles. There is no fill, so both edges of the stroke can be seen.
    const auto add = [&](const char* name, PartNode source, const char* stroke, Parts children = {}) {
        section.cells.push_back(
            {name,
             {shape({std::move(source),
                     part(std::string("shape_stroke color=#203050ff ") + stroke, std::move(children))})}});
    };
    // Makes one shape_dash_length part for each number, taken in turn as line and gap: {14, 6}
    // draws 14 and skips 6.
    const auto dash = [](const char* settings, std::initializer_list<int> lengths) {
        Parts parts;
        for (const int length : lengths)
            parts.push_back(part("shape_dash_length length=" + std::to_string(length)));
        return part(std::string("shape_dash ") + settings, std::move(parts));
    };
    add("miter", zigzag_line(), "width=12");
    add("bevel, square", zigzag_line(), "width=12 join=bevel cap=square");
    add("round", zigzag_line(), "width=12 join=round cap=round");
    // The outline of 240 holds the period of 20 exactly twelve times, so the pattern meets at the
    // start.
    add("dashes", rect(), "width=6", {dash("offset=5", {14, 6})});
    // A line of length 0 with round caps becomes a dot 7 across; the period of 10 leaves 3 between
    // dots.
    add("dots", curve(), "width=7 cap=round", {dash("", {0, 10})});
    // A period of 21 divides neither 70 nor 50, so fitting has to change the lengths on both kinds
    // of side.
    add("fitted dashes", rect(), "width=6", {dash("fit=segment", {12, 9})});
    add("fitted, round corners", part("shape_rect width=80 height=60 corners.tl=20 corners.br=20"), "width=6",
        {dash("fit=segment", {12, 9})});
    add("fitted, other shape", star(), "width=4", {dash("fit=segment", {8, 5})});
    add("inside", star(), "width=6 align=inside color=#20305080");
    add("outside", star(), "width=6 align=outside color=#20305080");
    add("open, outside", zigzag_line(), "width=8 align=outside open_align=figma");
    add("arrow lines", curve(), "width=3 start_cap=arrow_lines end_cap=arrow_equilateral");
    add("markers", curve(), "width=3 start_cap=circle_filled end_cap=diamond_filled");
    add("triangle, round", curve(), "width=4 start_cap=round end_cap=triangle_filled");
    add("arrow, dashes", curve(), "width=3 start_cap=circle_filled end_cap=arrow_equilateral",
        {dash("", {6, 4})});
    add("sides", rect(), "sides=true width.top=12 width.right=2 width.bottom=6 width.left=0");
    add("sides, round",
        part("shape_rect width=70 height=50 corners.tl=20 corners.tr=20 corners.br=20 corners.bl=20"),
        "sides=true width.top=12 width.right=2 width.bottom=6 width.left=4");
    add("sides, smooth inside",
        part("shape_rect width=80 height=70 corners.tl=25 corners.tr=25 corners.br=25 corners.bl=25 "
             "smoothing=1"),
        "sides=true align=inside width.top=12 width.right=2 width.bottom=6 width.left=4");
    add("sides, dashes", rect(), "sides=true width.top=14 width.right=4 width.bottom=8 width.left=2",
        {dash("", {8, 5})});
    // The factors scale the width of 12 to 1.2, 18 and 2.4.
    add("width points", curve(), "width=12",
        {part("shape_width position=0 factor=0.1"), part("shape_width position=0.3 factor=1.5"),
         part("shape_width position=1 factor=0.2")});
    // Positions 0 and 1 are the same point on a closed path, so equal factors there avoid a jump
    // in width.
    add("width, closed", part("shape_ellipse radius.x=35 radius.y=35"), "width=10",
        {part("shape_width position=0 factor=0.2"), part("shape_width position=0.5 factor=2"),
         part("shape_width position=1 factor=0.2")});
    // The two tapers take half the path each and meet in the middle.
    add("taper", curve(), "width=14", {part("shape_profile start.length=0.5 end.length=0.5")});
    add("taper, ease", curve(), "width=14 cap=round",
        {part("shape_profile start.length=0.4 start.ease=1 end.length=0.4 end.ease=1 start.width=0.3")});
    // A straight line of 84 holds six waves of 14.
    add("wave", part("shape_bezier path=-42,0;42,0"), "width=14",
        {part("shape_profile amount=0.8 wavelength=14")});
    add("taper, corners", zigzag_line(), "width=14 join=round cap=round",
        {part("shape_profile start.length=1")});
    add("taper, miter", zigzag_line(), "width=14", {part("shape_profile end.length=1")});
    add("taper, dashes", curve(), "width=14", {part("shape_profile start.length=1"), dash("", {8, 5})});
    add("taper, inside", star(), "width=14 align=inside", {part("shape_profile start.length=1")});
    // share_dash copies the lengths 9 and 6 into both strokes; a dash on either stroke itself
    // would make read_shape fail. The rounding operator comes from the same shape_effects part.
    section.cells.push_back(
        {"shared dash",
         {shape({star(), part("shape_stroke width=6 color=#ffb000ff"), part("shape_stroke width=2"),
                 part("shape_effects", {dash("", {9, 6}), part("shape_round radius=6")})})}});
    return section;
}

inline Section paints() {
    Section section{"paints", {}};
    // The square spans -42 to 42, so a gradient line with these ends runs from edge to edge.
    const auto add = [&](const char* name, const char* fill, Parts children) {
        section.cells.push_back({name,
                                 {shape({part("shape_rect width=84 height=84"),
                                         part(std::string("shape_fill ") + fill, std::move(children))})}});
    };
    // The spaces at both ends let the text be joined straight onto other settings.
    const std::string stops = " gradient=0:#ff3050ff;0.5:#ffe040ff;1:#2050ffff ";
    add("solid", "", {part("shape_solid color=#30a060ff")});
    add("linear", "", {part("shape_linear start.x=-42 end.x=42" + stops)});
    add("linear, gamma", "space=gamma", {part("shape_linear start.x=-42 end.x=42" + stops)});
    add("radial", "", {part("shape_radial radius=42 focus.x=15" + stops)});
    add("highlight", "",
        {part("shape_radial radius=42 focus_mode=highlight highlight=0.7 angle=45" + stops)});
    add("conic", "", {part("shape_conic angle=30" + stops)});
    add("diamond", "", {part("shape_diamond radius=42 angle=20" + stops)});
    add("premultiplied", "", {part("shape_linear start.x=-42 end.x=42 gradient=0:#ff0000ff;1:#0000ff00")});
    // Same stops as the cell before. Halfway, premultiplied mixing gives red at half alpha, while
    // straight mixing gives purple at half alpha, as the blue of the fully transparent stop counts
    // too.
    add("straight", "interp=straight",
        {part("shape_linear start.x=-42 end.x=42 gradient=0:#ff0000ff;1:#0000ff00")});
    add("moved brush", "", {part("shape_linear end.x=20" + stops), part("shape_transform rotation=45")});
    for (const char* mode : {"repeat", "mirror", "fit", "pad"})
        add(mode, "", {part(std::string("shape_pattern image=photo mode=") + mode)});
    add("pad, transparent", "", {part("shape_pattern image=photo mode=pad outside=transparent")});
    add("fit, turned", "",
        {part("shape_pattern image=photo mode=fit outside=transparent"),
         part("shape_transform rotation=20")});
    // The thin stroke isn't feathered and marks the true outline, so the reach of the blur can be
    // judged on both sides.
    const auto feather = [&](const char* name, const char* settings) {
        section.cells.push_back(
            {name,
             {shape({star(), part(blue_fill, {part(std::string("shape_feather sigma=5 ") + settings)}),
                     part("shape_stroke width=0.5")})}});
    };
    feather("feather", "");
    feather("feather inside", "side=inside");
    feather("feather outside", "side=outside");
    feather("feather, moved", "offset.x=10 offset.y=10");
    section.cells.push_back(
        {"stroke, feather outside",
         {shape({star(), part("shape_stroke width=8", {part("shape_feather sigma=4 side=outside")})})}});
    // Listed after the fill, yet read_shape moves it to the front of the paints, so the fill
    // covers its inner part.
    section.cells.push_back(
        {"below",
         {shape({star(), part(blue_fill), part("shape_stroke width=12 color=#ffb000ff below=true")})}});
    // Points in the inner disc lie inside two outlines, an even number, so this rule leaves a hole
    // of radius 20.
    section.cells.push_back(
        {"even-odd",
         {shape({part("shape_ellipse radius.x=40 radius.y=40"), part("shape_ellipse radius.x=20 radius.y=20"),
                 part("shape_fill rule=even_odd")})}});
    return section;
}

inline Section blends() {
    Section section{"blends", {}};
    // A blend mode needs something beneath it, so the cell holds two shapes. The discs span -44 to
    // 20 and -20 to 44, which gives an overlap from -20 to 20 and a part of each alone.
    for (const char* mode : {"normal", "multiply", "screen", "overlay", "darken", "lighten", "color_dodge",
                             "color_burn", "hard_light", "soft_light", "difference", "exclusion", "hue",
                             "saturation", "color", "luminosity", "add", "erase"})
        section.cells.push_back(
            {mode,
             {shape({part("shape_ellipse radius.x=32 radius.y=32 center.x=-12"),
                     part("shape_fill color=#d06030ff")}),
              shape({part("shape_ellipse radius.x=32 radius.y=32 center.x=12"),
                     part(std::string("shape_fill color=#3090c0ff opacity=0.9 blend=") + mode)})}});
    return section;
}

inline Section groups() {
    Section section{"groups, clips, meshes, paint strokes", {}};
    const auto disc = [] { return shape({part("shape_ellipse radius.x=42 radius.y=42"), part(blue_fill)}); };
    const auto stripes = [] {
        return shape({part("shape_rect width=8 height=90 center.x=-40"),
                      part("shape_repeat copies=6 position.x=16"), part("shape_fill color=#ffb000ff")});
    };
    // Disc and stripes overlap, so it shows whether opacity acts on the group as a whole or on
    // each shape.
    section.cells.push_back(
        {"group", {part("shape_group rotation=30 opacity=0.5 scale.x=0.8", {disc(), stripes()})}});
    section.cells.push_back({"clip", {part("shape_clip", {star()}), disc(), stripes()}});
    section.cells.push_back({"inverse clip", {part("shape_clip inverse=true", {star()}), disc(), stripes()}});
    // The hole of radius 15 fits inside the star, whose inner points lie at 18.
    section.cells.push_back(
        {"two clips",
         {part("shape_clip", {star()}),
          part("shape_clip inverse=true", {part("shape_ellipse radius.x=15 radius.y=15")}), disc(),
          stripes()}});
    // The bars cross in a square of 40, which even_odd leaves out.
    section.cells.push_back({"clip, two sources",
                             {part("shape_clip rule=even_odd", {part("shape_rect width=80 height=40"),
                                                                part("shape_rect width=40 height=80")}),
                              disc()}});
    // The uv values are pixels of the 40 pixel photo. Both triangles use the corners a and c, so
    // they meet along that diagonal, and the names they give must match the vertex IDs.
    section.cells.push_back(
        {"mesh by hand",
         {part("shape_mesh image=photo",
               {part("shape_vertex id=a uv.x=0 uv.y=0 position.x=-45 position.y=-30"),
                part("shape_vertex id=b uv.x=40 uv.y=0 position.x=40 position.y=-45"),
                part("shape_vertex id=c uv.x=40 uv.y=40 position.x=30 position.y=40"),
                part("shape_vertex id=d uv.x=0 uv.y=40 position.x=-30 position.y=20"),
                part("shape_triangle a=a b=b c=c"), part("shape_triangle a=a b=c c=d")})}});
    // The slices of 10 at the ends keep their size and the middle grows from 20 to 70, making 90
    // in all; the group then moves 0 to 90 to -45 to 45.
    section.cells.push_back(
        {"mesh, slice",
         {part("shape_group position.x=-45 position.y=-45",
               {part("shape_mesh image=photo",
                     {part("shape_slice", {part("shape_guide axis=x source=10 target=10"),
                                           part("shape_guide axis=x source=30 target=80"),
                                           part("shape_guide axis=y source=10 target=10"),
                                           part("shape_guide axis=y source=30 target=80")})})})}});
    // The anchor is the middle of the photo. At scale 2 the sides lie 40 from it, and turned by 15
    // degrees the corners reach 40 * (0.97 + 0.26), about 49, just inside the cell.
    section.cells.push_back({"mesh, automatic",
                             {part("shape_group rotation=15 scale.x=2 scale.y=2 anchor.x=20 anchor.y=20",
                                   {part("shape_mesh image=photo cell=5 threshold=200")})}});
    const char* const points = " path=-35,20;-20,-20;0,15;20,-25;35,10 ";
    section.cells.push_back(
        {"freehand", {part(std::string("shape_freehand width=12 color=#d04060ff") + points)}});
    section.cells.push_back(
        {"freehand, brush",
         {part(std::string("shape_freehand width=14 opacity=0.7") + points,
               {part("shape_linear start.x=-40 end.x=40 gradient=0:#ff0000ff;1:#0000ffff")})}});
    section.cells.push_back(
        {"freehand, clone",
         {part(std::string("shape_freehand tool=clone image=photo source.x=0 source.y=30 width=18") +
               points)}});
    // The disc comes first so that there is something to erase.
    section.cells.push_back(
        {"freehand, erase", {disc(), part(std::string("shape_freehand tool=erase width=10") + points)}});
    section.cells.push_back({"freehand, dot", {part("shape_freehand width=40 path=0,0")}});
    return section;
}

inline ShapePicture photo() {
    constexpr uint32_t size = 40;
    std::vector<uint8_t> pixels;
    for (uint32_t y = 0; y < size; ++y) {
        for (uint32_t x = 0; x < size; ++x) {
            // 19.5 is the middle of pixels 0 to 39, and being a double it keeps the unsigned x and
            // y from wrapping below zero.
            const bool hole = std::hypot(x - 19.5, y - 19.5) < 7,
                       border = x < 3 || y < 3 || x >= 37 || y >= 37;
            // Integer division makes tiles of 5 pixels that alternate between 255 and 120.
            const uint8_t alpha = hole ? 0 : 255, tile = (x / 5 + y / 5) % 2 ? 255 : 120;
            // The colours are premultiplied, so in the hole they are all 0. Elsewhere inside the
            // border, red grows with x and blue with y: the pixel 20,10 gets red 127, green 120
            // and blue 63. The border is plain red.
            pixels.insert(pixels.end(), {uint8_t(border ? alpha : alpha * x / size),
                                         uint8_t(alpha * tile / 255 * (border ? 0 : 1)),
                                         uint8_t(border ? 0 : alpha * y / size), alpha});
        }
    }
    return {std::make_shared<const std::vector<uint8_t>>(std::move(pixels)), size, size};
}

inline std::vector<Section> all_sections() {
    return {sources(), operators(), strokes(), paints(), blends(), groups()};
}

// The picture "photo", and the path for the part "wave".
inline PartResources resources() {
    PartResources resources;
    resources.pictures["photo"] = photo();
    PathValue& wave = resources.expression_paths["wave"];
    wave.closed = true;
    // Ends one step before the full turn, as the closed path joins the last point to the first by
    // itself.
    for (int i = 0; i < 64; ++i) {
        // The radius swings five times between 26 and 42; at i = 0 the point is 34,0.
        const double turn = 2 * std::numbers::pi * i / 64, radius = 34 + 8 * std::sin(5 * turn);
        wave.points.push_back({{radius * std::cos(turn), radius * std::sin(turn)}, {}, {}});
    }
    return resources;
}

}  // namespace stage::sheet
