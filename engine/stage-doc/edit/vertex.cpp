/*
 * Edits one path value at a time and returns the changed copy or an error with a text to show.
 * apply_vertex_edit copies the path and picks the edit_path overload for the kind of edit. Insert
 * and Bend first get their segment from find_segment, which checks the path, the index and the
 * parameter. Handles are offsets from their vertex, so the curve maths adds the position first and
 * subtracts it again when storing.
 */
#include "stage-doc/edit/vertex.h"

#include <algorithm>

#include "base/match.h"
#include "base/message.h"
#include "curve/flatten.h"

namespace stage {
namespace {

using Points = std::vector<PathPoint>;
using Edited = Result<void, std::string>;  // the error is the text to show

auto refuse(std::string_view what) {
    return fail(fill("도형 입력 오류: {}", what));
}

bool is_finite_vertex(const PathPoint& point) {
    return is_finite(point.pos) && is_finite(point.handle_in) && is_finite(point.handle_out);
}

Edited check_points(const Points& points) {
    if (points.size() >= 2 && points.size() <= max_path_elements &&
        std::ranges::all_of(points, is_finite_vertex))
        return {};
    return refuse("편집할 경로의 정점 수 또는 좌표");
}

// The segment between two neighbouring vertices.
struct Segment {
    PathPoint &from, &to;
    // Only the two handles that face each other shape this segment. The outer handles belong to
    // the neighbouring segments.
    bool is_straight() const { return from.handle_out == Point() && to.handle_in == Point(); }
};
Result<Segment, std::string> find_segment(PathValue& path, uint64_t index, double t) {
    Points& points = path.points;
    TRY(check_points(points));
    // The last vertex starts a segment only in a closed path. With 4 vertices, index 3 joins
    // vertex 3 to vertex 0 if the path is closed and is refused if it is open.
    if (index >= points.size() || (index + 1 == points.size() && !path.closed))
        return refuse("경로 구간 번호");
    // Written as a negation so that NaN is refused too. Bend divides by t * (1 - t), which would
    // be 0 at either end.
    if (!(t > 0 && t < 1)) return refuse("구간 내부의 매개변수가 필요하다");
    return Segment{points[index], points[(index + 1) % points.size()]};
}

Edited edit_path(PathValue& path, const vertex_edit::Insert& edit) {
    auto [from, to] = TRY(find_segment(path, edit.index, edit.t));
    if (path.points.size() == max_path_elements) return refuse("정점 수 초과");
    PathPoint made;
    if (Segment{from, to}.is_straight()) {
        made.pos = lerp(from.pos, to.pos, edit.t);
    } else {
        // De Casteljau's construction splits the cubic without changing its shape. With t = 0.5
        // and control points (0,0), (0,4), (4,4), (4,0), `before` is (1,3), `after` is (3,3) and
        // the new vertex lies at (2,3) with handles (-1,0) and (1,0).
        Point out = from.pos + from.handle_out, in = to.pos + to.handle_in;
        Point middle = lerp(out, in, edit.t);
        Point first = lerp(from.pos, out, edit.t), last = lerp(in, to.pos, edit.t);
        Point before = lerp(first, middle, edit.t), after = lerp(middle, last, edit.t);
        made.pos = lerp(before, after, edit.t);
        made.handle_in = before - made.pos;
        made.handle_out = after - made.pos;
        from.handle_out = first - from.pos;
        to.handle_in = last - to.pos;
    }
    // `from` and `to` refer to elements of this vector, and inserting may move them, so their
    // handles are updated before this.
    path.points.insert(path.points.begin() + ptrdiff_t(edit.index) + 1, made);
    return check_points(path.points);
}

Edited edit_path(PathValue& path, const vertex_edit::Remove& edit) {
    TRY(check_points(path.points));
    // At least 3 vertices are needed so that 2 remain, the minimum that check_points accepts.
    if (path.points.size() < 3 || edit.index >= path.points.size()) {
        return refuse("삭제할 정점 번호 또는 남는 정점 수");
    }
    path.points.erase(path.points.begin() + ptrdiff_t(edit.index));
    return {};
}

Edited edit_path(PathValue& path, const vertex_edit::Move& edit) {
    if (edit.index >= path.points.size()) return fail(std::string("없는 정점 번호"));
    path.points[edit.index].pos = edit.pos;
    return {};
}

// Makes the segment pass through a point by moving both its handles by the same amount.
Edited edit_path(PathValue& path, const vertex_edit::Bend& edit) {
    auto [from, to] = TRY(find_segment(path, edit.index, edit.t));
    double t = edit.t, s = 1 - t;
    Point out = from.pos + from.handle_out, in = to.pos + to.handle_in;
    if (Segment{from, to}.is_straight()) {
        // Control points at the thirds draw the same straight line at an even pace, so t = 0.5 is
        // its middle and the bend starts from there.
        out = from.pos + (to.pos - from.pos) * (1.0 / 3);
        in = from.pos + (to.pos - from.pos) * (2.0 / 3);
    }
    Point passed =
        from.pos * (s * s * s) + out * (3 * s * s * t) + in * (3 * s * t * t) + to.pos * (t * t * t);
    // Moving both control points by d moves the curve at t by 3 * t * s * d, because s + t is 1.
    // At t = 0.5 that is 0.75 * d, so a point that is 3 units off needs a shift of 4.
    Point shift = (edit.pos - passed) * (1 / (3 * t * s));
    from.handle_out = out + shift - from.pos;
    to.handle_in = in + shift - to.pos;
    return check_points(path.points);
}

}  // namespace

Result<PropValue, EditError> apply_vertex_edit(const VertexEdit& edit, const std::string& target,
                                               const PropValue& value) {
    auto refused = [&](std::string reason) { return fail(edit_error::Invalid{target, std::move(reason)}); };
    const PathValue* old_path = std::get_if<PathValue>(&value);
    if (!old_path) return refused("경로 속성이 필요하다");
    // The edit changes this copy, so the caller's value stays as it was if the edit is refused.
    PropValue edited = *old_path;
    Edited result =
        std::visit([&](const auto& e) { return edit_path(std::get<PathValue>(edited), e); }, edit);
    if (!result) return refused(std::move(result).error());
    bool is_move = std::holds_alternative<vertex_edit::Move>(edit);
    // The overload for Move stores the position without testing it, so the coordinates are tested
    // here.
    if (is_move && !prop_value_points_in_range(edited)) return refused("정점 좌표가 범위를 벗어난다");
    return edited;
}

}  // namespace stage
