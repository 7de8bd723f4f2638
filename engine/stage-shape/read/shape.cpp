// Reads one shape: its paths, the operators that change them, and its paints.
#include <numeric>

#include "stage-shape/read/reader.h"

namespace stage {

namespace {

constexpr size_t max_shared_dashes = 1'000'000;  // copied lengths, counted over all strokes

// The limit is on lengths times strokes, since each stroke gets its own copy: 1,000 lengths on
// 1,000 strokes pass, on 1,001 they fail.
Result<void, ShapeError> check_shared_dash(const DashSpec& dash, size_t strokes) {
    // An empty list sums to 0 and is turned down by the test for a sum above zero.
    const double sum = std::accumulate(dash.lengths.begin(), dash.lengths.end(), 0.0);
    // Written as !(length >= 0) so that NaN counts as negative too; single zeros pass.
    const bool negative = std::ranges::any_of(dash.lengths, [](double length) { return !(length >= 0); });
    if (!std::isfinite(dash.offset) || !std::isfinite(sum) || !(sum > 0) || negative)
        return fail("공유 점선의 길이 또는 시작 위치");
    if (strokes == 0) return fail("공유 점선을 적용할 선이 없다");
    if (strokes * dash.lengths.size() > max_shared_dashes) return fail("공유 점선 길이 목록 한도 초과");
    return {};
}

// A clash found halfway leaves earlier strokes changed, so the caller must drop the paints on an
// error, as read_shape does.
Result<void, ShapeError> share_dash(const DashSpec& dash, std::vector<PaintSpec>& paints) {
    TRY(check_shared_dash(dash, size_t(std::ranges::count_if(paints, [](const PaintSpec& paint) {
                              return paint.stroke.has_value();
                          }))));
    for (PaintSpec& paint : paints) {
        if (!paint.stroke) continue;
        if (!paint.stroke->style.dashes.empty()) return fail("공유 점선과 개별 점선이 겹친다");
        paint.stroke->style.dashes = dash.lengths;
        paint.stroke->style.dash_offset = dash.offset;
        // A stroke that already asks for fitting keeps it.
        paint.stroke->extras.fit_dashes |= dash.fit_segments;
    }
    return {};
}

// The operators, and the dash pattern shared by all strokes.
struct Effects {
    std::vector<PathOp> ops;
    std::optional<DashSpec> dash;

    // The dash stays set between calls, so a second shape_dash fails even in another shape_effects
    // part of the same shape.
    Result<void, ShapeError> read(const PartNode& part) {
        for (const PartNode& child : enabled_children(part)) {
            if (child.kind != "shape_dash") {
                ops.push_back(TRY(read_path_op(child)));
            } else if (dash) {
                return fail(fmt_part_issue(child, "공유 점선 중복"));
            } else {
                dash = TRY(read_dash(child));
            }
        }
        return {};
    }
};

}  // namespace

Result<ShapeSpec, ShapeError> read_shape(const PartResources& resources, const PartNode& shape) {
    ShapeSpec spec;
    Effects effects;
    // Points into shape.children, which the filter view passes on by reference.
    std::vector<const PartNode*> paints;
    for (const PartNode& child : enabled_children(shape)) {
        if (is_path_source(child.kind)) {
            spec.sources.push_back(TRY(read_path_source(resources, child)));
        } else if (child.kind == "shape_fill" || child.kind == "shape_stroke") {
            paints.push_back(&child);
        } else if (child.kind == "shape_effects") {
            TRY(effects.read(child));
        } else {
            // Shares one list with the operators inside shape_effects, so the order of the
            // document is kept across both.
            effects.ops.push_back(TRY(read_path_op(child)));
        }
    }
    spec.ops = std::move(effects.ops);
    std::vector<PaintSpec> below;  // the last one is at the bottom
    for (const PartNode* part : paints) {
        ReadPaint read = TRY(read_paint(resources, *part));
        (read.below ? below : spec.paints).push_back(std::move(read.paint));
    }
    // Paints A, B below, C, D below end up as D, B, A, C.
    spec.paints.insert(spec.paints.begin(), std::move_iterator(below.rbegin()),
                       std::move_iterator(below.rend()));
    // Comes after the merge so that strokes drawn below get the dashes too.
    if (effects.dash) TRY(share_dash(*effects.dash, spec.paints));
    return spec;
}

}  // namespace stage
