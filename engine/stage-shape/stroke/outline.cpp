/*
 * Turns a stroke into an area, or into a dash-free path with a style that the painter can still
 * stroke itself. build_stroke_outline checks the input and picks a route: unequal side widths
 * become a border shape, everything else goes through uniform_outline. There a PieceCutter cuts
 * each subpath into StrokePieces, which collects one shared path, the caps of its pieces and the
 * end markers. Only if the painter can't draw that result are the pieces stroked to polygons,
 * joined by the markers and handed to align_outline. Checks run first, because later steps divide
 * by lengths and read the source without testing them again.
 */
#include "stage-shape/stroke/outline.h"

#include <algorithm>
#include <functional>
#include <numeric>

#include "curve/stroke/stroker.h"
#include "stage-shape/ops/flat_size.h"
#include "stage-shape/stroke/dashes.h"
#include "stage-shape/stroke/markers.h"
#include "stage-shape/stroke/sides.h"

namespace stage {

namespace {

constexpr size_t max_piece_elements = 1'000'000;    // for all dashes of a stroke
constexpr size_t max_outline_elements = 1'000'000;  // for a stroke

// The table is indexed by the value of StrokeCap, so it depends on the order of that enum. A
// marker gets a flat cap here, because its shape is added separately and a round or square cap
// would stick out under it.
Cap plain_cap(StrokeCap cap, Cap same) {
    constexpr Cap caps[] = {Cap::Butt, Cap::Butt, Cap::Round, Cap::Square};
    if (cap == StrokeCap::Same) return same;
    return is_marker(cap) ? Cap::Butt : caps[size_t(cap)];
}

// Pieces of the path that are stroked separately, each with its own caps.
struct StrokePieces {
    struct Piece {
        // Ends are cumulative, so a piece starts where the one before it ends, and the first
        // starts at 0.
        size_t verbs, points;  // where it ends in the path
        StrokeCaps caps;
    };
    Path path;
    std::vector<Piece> pieces;
    std::vector<StrokeMarker> markers;

    Result<void, ShapeError> end_piece(StrokeCaps caps) {
        // A cut that added no verbs makes no piece. Without this test, an empty piece would reach
        // stroke_path. The limit counts verbs and pieces together, over all subpaths.
        const size_t before = pieces.empty() ? 0 : pieces.back().verbs;
        if (path.verbs.size() == before) return {};
        pieces.push_back({path.verbs.size(), path.points.size(), caps});
        if (path.verbs.size() + pieces.size() > max_piece_elements) return fail("점선 조각 경로 크기 초과");
        return {};
    }
};

class PieceCutter {
  public:
    // Keeps references to the stroke, the context and the output, so all three must outlive the
    // cutter.
    PieceCutter(const StrokeSpec& stroke, double width, const StrokeContext& context, StrokePieces& out)
        : stroke_(stroke), width_(width), context_(context), out_(out) {}

    Result<void, ShapeError> cut(PathView subpath) {
        const MeasuredSubpath measured = measure_subpath(subpath, 1e-6);
        const bool closed = subpath.closed();
        // The part of the subpath that is left between the markers. It is the whole length unless
        // add_markers shortens it, which needs an open subpath with some length, since otherwise
        // there is no end or no direction to point a marker in.
        Stretch drawn{0, measured.length};
        if (!closed && measured.length > 0) add_markers(measured, drawn);
        if (stroke_.style.dashes.empty()) return add_whole(measured, drawn);

        std::vector<double> anchors;
        if (stroke_.extras.fit_dashes) anchors = find_dash_anchors(measured, context_.single_source);
        // The pattern is laid along the full length and clipped to the drawn part afterwards, so a
        // marker hides dashes but doesn't shift them.
        const std::vector<Stretch> dashes =
            TRY(lay_dashes(stroke_.style, measured.length, closed, anchors, context_.dash_piece_total));
        for (const Stretch& dash : dashes) {
            if (closed)
                TRY(add_over_start(measured, dash));
            else
                TRY(add_open(measured, {std::max(dash.from, drawn.from), std::min(dash.to, drawn.to)},
                             drawn));
        }
        return {};
    }

  private:
    // The length of the subpath must be above 0, so that both searches find a segment. Segments
    // without length are skipped because they have no tangent.
    void add_markers(const MeasuredSubpath& subpath, Stretch& drawn) {
        const auto has_length = [](const MeasuredSegment& segment) { return segment.length() > 0; };
        const PathSegment& first = std::ranges::find_if(subpath.segments, has_length)->segment();
        const PathSegment& last =
            std::find_if(subpath.segments.rbegin(), subpath.segments.rend(), has_length)->segment();
        const auto [start, end] = std::pair(stroke_.extras.start_cap, stroke_.extras.end_cap);
        // The tangent at the start points into the line, so it is negated to make both markers
        // point outwards.
        if (is_marker(start)) out_.markers.push_back({first.start(), -segment_tangent(first, 0), start});
        if (is_marker(end)) out_.markers.push_back({last.end(), segment_tangent(last, 1), end});
        // Both ends are clamped so that drawn.from never exceeds drawn.to. If the markers need
        // more than the whole length, the range becomes empty and add_open draws no line between
        // them.
        drawn.from = std::min(marker_reach(start) * width_, subpath.length);
        drawn.to = std::max(subpath.length - marker_reach(end) * width_, drawn.from);
    }

    Result<void, ShapeError> add_whole(const MeasuredSubpath& subpath, const Stretch& drawn) {
        // An undashed subpath is copied as it is, which keeps a closed one closed. Only if a
        // marker took some length does it have to be cut.
        if (drawn.from > 0 || drawn.to < subpath.length) return add_open(subpath, drawn, drawn);
        out_.path.append(subpath.path);
        return out_.end_piece(end_caps());
    }

    Result<void, ShapeError> add_open(const MeasuredSubpath& subpath, const Stretch& dash,
                                      const Stretch& drawn) {
        // Clipping to the drawn part can leave nothing of a dash, or even turn it around.
        if (dash.from >= dash.to) return {};
        cut_path_range(subpath, dash.from, dash.to, out_.path);
        const Cap same = stroke_.style.cap;
        const StrokeCaps ends = end_caps();
        // Only a dash that reaches an end of the drawn part gets the cap of that end. On a line of
        // length 10 with dashes at 0 to 2, 4 to 7 and 9 to 10, the first gets the start cap, the
        // last the end cap, and all other ends the cap of the style.
        return out_.end_piece(
            {dash.from <= drawn.from ? ends.start : same, dash.to >= drawn.to ? ends.end : same});
    }

    Result<void, ShapeError> add_over_start(const MeasuredSubpath& subpath, Stretch dash) {
        const double length = subpath.length;
        // Dashes of a closed subpath may run past its length. One that starts there is moved back
        // by a full turn. One that only ends there is cut in two parts: with a length of 400, a
        // dash from 300 to 450 becomes 300 to 400 and then 0 to 50.
        if (dash.from >= length) dash = {dash.from - length, dash.to - length};
        const size_t before = out_.path.verbs.size();
        cut_path_range(subpath, dash.from, std::min(dash.to, length), out_.path);
        if (dash.to > length) {
            Path rest;
            cut_path_range(subpath, 0, dash.to - length, rest);
            // If there is a first part, the rest continues it, so its Move is left out.
            const size_t move = !rest.empty() && out_.path.verbs.size() > before ? 1 : 0;
            out_.path.append(
                PathView(std::span(rest.verbs).subspan(move), std::span(rest.points).subspan(move)));
        }
        return out_.end_piece({stroke_.style.cap, stroke_.style.cap});
    }

    StrokeCaps end_caps() const {
        const Cap same = stroke_.style.cap;
        return {plain_cap(stroke_.extras.start_cap, same), plain_cap(stroke_.extras.end_cap, same)};
    }

    const StrokeSpec& stroke_;
    // The width that is really stroked, which is doubled for strokes that are cut to one side.
    double width_;
    const StrokeContext& context_;
    StrokePieces& out_;
};

Result<Polylines, ShapeError> stroke_pieces(const StrokePieces& pieces, const StrokeStyle& style,
                                            double tolerance) {
    Polylines outline;
    // Both indices move along the shared path with the pieces. The size is checked after each
    // piece, so a stroke with many dashes stops early.
    size_t verb = 0, point = 0;
    for (const auto& [verbs, points, caps] : pieces.pieces) {
        const PathView piece(std::span(pieces.path.verbs).subspan(verb, verbs - verb),
                             std::span(pieces.path.points).subspan(point, points - point));
        stroke_path(piece, style, caps, {}, tolerance, outline);
        if (outline.points.size() + outline.size() > max_outline_elements) return fail("선 윤곽 크기 초과");
        verb = verbs;
        point = points;
    }
    for (const StrokeMarker& marker : pieces.markers) append_marker(marker, style.width, tolerance, outline);
    return outline;
}

// Strokes the path with the same width everywhere.
Result<StrokeOutline, ShapeError> uniform_outline(const Path& path, const StrokeSpec& stroke,
                                                  const StrokeContext& context) {
    StrokeStyle style = stroke.style;
    // The cutter reads the dashes from `stroke`, while this copy is for stroking the finished
    // pieces. If it kept them, the dashes would be dashed again.
    style.dashes.clear();
    style.dash_offset = 0;
    // Half of a stroke lies on each side of the path, and the cut removes one half. A width of 4
    // is stroked as 8, which leaves 4 on the wanted side.
    if (stroke.align != StrokeAlign::Center) style.width *= 2;
    StrokePieces pieces;
    const std::vector<PathView> subpaths = split_subpaths(path);
    StrokeContext own = context;
    // The source describes a single outline, so it can't supply dash anchors for several subpaths.
    // The copied context still refers to the same dash total.
    if (subpaths.size() != 1) own.single_source = nullptr;
    PieceCutter cutter(stroke, style.width, own, pieces);
    for (const PathView& subpath : subpaths) TRY(cutter.cut(subpath));

    // The painter gets one style for the whole path, so it can take over only if each piece has
    // the cap of that style at both ends.
    const bool same_caps = std::ranges::all_of(pieces.pieces, [&](const StrokePieces::Piece& piece) {
        return piece.caps.start == style.cap && piece.caps.end == style.cap;
    });
    if (pieces.markers.empty() && !context.needs_outline && same_caps)
        return StrokeOutline{std::move(pieces.path), FillRule::NonZero, std::move(style), stroke.align};
    TRY(check_outline_size(path, style.width, context.tolerance));
    const Polylines outline = TRY(stroke_pieces(pieces, style, context.tolerance));
    return align_outline(outline, path, stroke, context);
}

Result<void, ShapeError> check_side_widths(const SideWidths& widths) {
    // The comparison is negated so that NaN fails too. A width of 0 is allowed.
    for (const double width : {widths.top, widths.right, widths.bottom, widths.left})
        if (!(width >= 0 && width <= max_stroke_width)) return fail("면별 굵기");
    return {};
}

// To get dashes, the border is intersected with a dashed stroke wide enough to cover it.
Result<StrokeOutline, ShapeError> sides_outline(const Path& path, const StrokeSpec& stroke,
                                                const source::Rect& rect, const StrokeContext& context) {
    const SideWidths& widths = *stroke.extras.sides;
    // build_stroke_outline has already made sure that there is a single source.
    const Affine& transform = context.single_source->transform;
    StrokeOutline border{TRY(side_border(rect, transform, widths, stroke.align, path, context.tolerance))};
    if (stroke.style.dashes.empty()) return border;

    StrokeSpec band;
    band.style = stroke.style;
    band.style.cap = Cap::Butt;
    // With sides of 1, 2, 3 and 4 at scale 1, the band is 10 wide. Half of that is 5, more than
    // the 4 that the border can reach from the path. The border is transformed, so the band grows
    // with the scale.
    band.style.width = (std::max({widths.top, widths.right, widths.bottom, widths.left}) * 2 + 2) *
                       std::max(largest_scale(transform), 1.0);
    band.extras.fit_dashes = stroke.extras.fit_dashes;
    StrokeContext nested = context;
    // The intersection needs an area, not a path that is still to be stroked.
    nested.needs_outline = true;
    const StrokeOutline dashes = TRY(uniform_outline(path, band, nested));
    border.path = TRY(boolean_paths(border.path, dashes.path, OverlayRule::Intersect, FillRule::NonZero,
                                    context.tolerance));
    return border;
}

}  // namespace

Result<void, ShapeError> check_stroke_style(const StrokeStyle& style) {
    // NaN fails the first comparison. The dash offset may be negative, but the lengths may not.
    const auto is_length = [](double value) { return value >= 0 && std::isfinite(value); };
    if (!(style.width >= 0 && style.width <= max_stroke_width) || !is_length(style.miter_limit) ||
        !std::isfinite(style.dash_offset) || !std::ranges::all_of(style.dashes, is_length))
        return fail("선 굵기, 이음 또는 점선");
    return {};
}

Result<double, ShapeError> estimate_dashes(const StrokeStyle& style, PathView path) {
    if (style.dashes.empty()) return 0;
    const double period = std::accumulate(style.dashes.begin(), style.dashes.end(), 0.0);
    // Half of the lengths are dashes. A path of 400 with dashes of 150 and 50 gives 400 / 200 * 2
    // * 0.5 = 2. A single length of 4 on a path of 10 gives 1.25, since it also serves as the gap.
    const double pieces = arc_length(path, 0.01) / period * double(style.dashes.size()) * 0.5;
    // If all lengths are 0, the division above gives infinity or NaN, and the test of the period
    // rejects it here.
    if (!(period > 0) || !std::isfinite(period) || !(pieces <= max_dash_pieces))
        return fail("점선 조각 수 또는 주기");
    return pieces;
}

Result<StrokeOutline, ShapeError> build_stroke_outline(const Path& path, const StrokeSpec& stroke,
                                                       const StrokeContext& context) {
    TRY(check_stroke_style(stroke.style));
    if (!stroke.widths.empty()) return fail("피그마 선 옵션은 굵기 조절점과 함께 쓸 수 없다");
    // Only the check matters here. It stops a stroke with too many dashes before any path is cut.
    TRY(estimate_dashes(stroke.style, path));
    StrokeSpec uniform = stroke;
    if (const std::optional<SideWidths>& sides = stroke.extras.sides) {
        TRY(check_side_widths(*sides));
        const source::Rect rect = TRY(rect_source_for_sides(context.single_source));
        // Four equal sides are an ordinary stroke with that width, which replaces the width of the
        // style. The source must be a rectangle even then.
        if (sides->top != sides->right || sides->top != sides->bottom || sides->top != sides->left)
            return sides_outline(path, stroke, rect, context);
        uniform.style.width = sides->top;
    }
    // An open subpath has no inside to align to, unless the stroke allows it to count as closed.
    const bool open = std::ranges::any_of(split_subpaths(path), std::not_fn(&PathView::closed));
    if (stroke.align != StrokeAlign::Center && !stroke.extras.close_open && open)
        return fail("열린 선의 안팎 정렬");
    return uniform_outline(path, uniform, context);
}

Result<StrokeOutline, ShapeError> align_outline(const Polylines& outline, PathView path,
                                                const StrokeSpec& stroke, const StrokeContext& context) {
    // For a stroke on one side, `outline` must have been stroked at double width. If it isn't cut
    // here, the returned alignment tells the painter which side to keep.
    if (stroke.align == StrokeAlign::Center || !context.needs_outline)
        return StrokeOutline{contours_to_path(outline), FillRule::NonZero, {}, stroke.align};
    const Polylines region = overlay_contours(TRY(path_to_contours(path, context.tolerance)), stroke.region);
    const bool inside = stroke.align == StrokeAlign::Inside;
    return StrokeOutline{contours_to_path(overlay_contours(
        outline, region, inside ? OverlayRule::Intersect : OverlayRule::Difference, FillRule::NonZero))};
}

}  // namespace stage
