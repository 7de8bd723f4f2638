/*
 * Checks a list of drawing commands before it is rendered and stops at the first item that is
 * refused. check_draw_list sends the items in order through one Checker, which carries the number
 * of open groups and the estimated dash pieces from item to item; finish then reports groups left
 * open. Brushes are judged by BrushCheck, gradient stops by check_gradient_stops. Scanning a
 * pattern's pixels is costly, so CheckedPictures, which the caller owns, remembers those that
 * passed.
 */
#include "stage-paint/check.h"

#include "base/message.h"
#include "curve/measure.h"
#include "curve/stroke/dash.h"
#include "stage-core/limits.h"

namespace stage {

namespace {

using Checked = Result<void, PaintError>;

constexpr int max_open_groups = 64;
// Limit for normalized font coordinates. In OpenType's 2.14 fixed point, 16384 stands for 1.
constexpr int max_coord = 16384;

auto bad_input(std::string reason) {
    return fail(PaintError{PaintError::BadInput{std::move(reason)}});
}
// Used for well-formed input beyond a limit: blur that is too wide and groups nested too deeply.
// Other refusals made here, including too many dashes, are bad input.
auto unsupported(std::string reason) {
    return fail(PaintError{PaintError::Unsupported{std::move(reason)}});
}

template <class... Numbers>
bool all_finite(Numbers... numbers) {
    return (std::isfinite(numbers) && ...);
}

// Multiplying by 0 turns infinity and NaN into NaN, which then stays in the sum and isn't equal to
// 0. An empty path passes. Compiler options that assume finite numbers would break this.
bool is_path_finite(const Path& path) {
    double sum = 0;  // a sum of zeros, or else NaN
    for (const Point p : path.points) sum += p.x * 0 + p.y * 0;
    return sum == 0;
}

// Computes the factors of the inverse instead of comparing the determinant with 0. This also
// refuses a determinant so small that dividing by it overflows.
bool is_invertible(const Affine& m) {
    const double det = m.determinant();
    return all_finite(1 / det, m.d / det, -m.b / det, -m.c / det, m.a / det);
}

// An empty dash list means a solid line. Otherwise at least one dash must be longer than 0,
// because count_dashes divides by their sum: {0, 0} is refused, {0, 4} passes.
Checked check_stroke(const StrokeStyle& s) {
    const auto is_length = [](double value) { return std::isfinite(value) && value >= 0; };
    const bool dashes = s.dashes.empty() || std::ranges::any_of(s.dashes, [](double d) { return d != 0; });
    if (is_length(s.width) && is_length(s.miter_limit) && std::isfinite(s.dash_offset) &&
        std::ranges::all_of(s.dashes, is_length) && dashes)
        return {};
    return bad_input("잘못된 선 굵기, 마이터 한계 또는 점선");
}

// Checks whether a brush can be drawn, except for its stops.
struct BrushCheck {
    CheckedPictures& pictures;

    static bool is_radius(double radius) { return std::isfinite(radius) && radius > 1e-6; }

    bool operator()(const Rgba& c) const { return all_finite(c.r, c.g, c.b, c.a); }
    bool operator()(const LinearBrush& brush) const {
        const Point way = brush.end - brush.start;
        // The ends must be more than about 0.0000014 apart, or the gradient would have no
        // direction.
        return is_finite(brush.start) && is_finite(brush.end) && dot(way, way) > 2e-12;
    }
    bool operator()(const RadialBrush& brush) const {
        const Point aside = brush.centre - brush.focus;
        // The focus must lie strictly inside the circle; on the rim it is refused. The radius must
        // also fit into a float, so 1e39 fails.
        return is_finite(brush.centre) && is_finite(brush.focus) && is_radius(brush.radius) &&
               std::isfinite(float(brush.radius)) && dot(aside, aside) < brush.radius * brush.radius;
    }
    bool operator()(const ConicBrush& brush) const {
        return is_finite(brush.centre) && std::isfinite(brush.angle);
    }
    bool operator()(const DiamondBrush& brush) const {
        return is_finite(brush.centre) && std::isfinite(brush.angle) && is_radius(brush.radius);
    }
    bool operator()(const ImageBrush& brush) const {
        const auto is_side = [](uint32_t side) { return side >= 1 && side <= max_drawing_side; };
        // The order matters: the pointer is tested before its size is read, and the scan of all
        // pixels comes last. The product is computed in 64 bits; 2 by 3 pixels need 24 bytes.
        return is_side(brush.width) && is_side(brush.height) && brush.pixels &&
               brush.pixels->size() == uint64_t(brush.width) * brush.height * 4 &&
               pictures.check(brush.pixels);
    }
};

// Must be one object for the whole list, since its counters span the items.
class Checker {
  public:
    Checker(FontCache& fonts, CheckedPictures& pictures) : fonts_(fonts), pictures_(pictures) {}

    Checked finish() const {
        if (depth_ > 0) return bad_input("닫지 않은 그리기 묶음");
        return {};
    }

    Checked operator()(const FillItem&) { return {}; }  // the renderer checks its numbers anyway

    Checked operator()(const StrokeItem& item) {
        if (!is_path_finite(item.path)) return bad_input("유한하지 않은 선 경로");
        if (!is_finite(item.transform)) return bad_input("잘못된 선 굵기, 마이터 한계 또는 점선");
        TRY(check_stroke(item.stroke));
        return count_dashes(item.stroke, item.path, item.transform);
    }

    Checked operator()(const GlyphRun& run) {
        CheckedFont& font = *TRY(fonts_.find_checked_font(run.font));
        const auto is_placed = [](const DrawGlyph& glyph) { return all_finite(glyph.x, glyph.y); };
        if (!(all_finite(run.size, run.embolden, run.skew, run.opacity) && run.size > 0 &&
              run.embolden >= 0 && std::ranges::all_of(run.glyphs, is_placed)))
            return bad_input("잘못된 글꼴 크기, 굵기, 기울임, 불투명도 또는 위치");
        // Glyph numbers are checked before the font is asked to classify or measure the run.
        for (const DrawGlyph& glyph : run.glyphs)
            if (glyph.id >= font.face().glyph_count)
                return bad_input(fill("글꼴 범위를 벗어난 글리프 ID {}", glyph.id));
        const auto is_coord = [](int coord) { return coord >= -max_coord && coord <= max_coord; };
        // Fewer coordinates than the font has axes are accepted, more are not.
        if (run.coords.size() > font.face().axis_count || !std::ranges::all_of(run.coords, is_coord))
            return bad_input("글꼴의 축 수 또는 정규화 좌표 범위를 벗어났다");
        TRY(font.classify_run_glyphs(run));
        if (!run.stroke) return {};

        const Affine& t = run.transform;
        if (!all_finite(t.a, t.b, t.c, t.d)) return bad_input("잘못된 선 굵기, 마이터 한계 또는 점선");
        TRY(check_stroke(*run.stroke));
        if (run.stroke->dashes.empty()) return {};
        return count_dashes(*run.stroke, TRY(font.measure_run_outlines(run)), t);
    }

    Checked operator()(const std::shared_ptr<const ShapeItem>& item) {
        const ShapeItem& shape = *item;
        // A plain colour looks the same under every transform, so only other brushes need one that
        // can be inverted.
        const bool solid = std::holds_alternative<Rgba>(shape.brush);
        if (!is_path_finite(shape.path) || !is_finite(shape.transform) || !is_finite(shape.brush_transform) ||
            !(solid || is_invertible(shape.brush_transform)))
            return bad_input("잘못된 도형 경로나 붓 변형");
        if (shape.stroke) {
            TRY(check_stroke(*shape.stroke));
            TRY(count_dashes(*shape.stroke, shape.path, shape.transform));
        }
        if (!std::visit(BrushCheck{pictures_}, shape.brush))
            return bad_input("단색, 그러데이션의 위치·반경 또는 미리 곱한 무늬 픽셀이 잘못됐다");
        // Stops are checked separately so that they get their own message. Brushes without stops
        // pass.
        return std::visit(
            [](const auto& brush) -> Checked {
                if constexpr (requires { brush.stops; }) return check_gradient_stops(brush.stops);
                return {};
            },
            shape.brush);
    }

    Checked operator()(const PushOpacity& push) { return open(std::isfinite(push.alpha)); }
    Checked operator()(const PushBlend&) { return open(true); }
    Checked operator()(const PushClip& push) {
        return open(is_path_finite(push.path) && is_finite(push.transform));
    }
    Checked operator()(const PushBlur& push) {
        // Only a finite excess is unsupported. Infinity, NaN, 0 and negative values fall through
        // to bad input.
        if (push.sigma > max_blur_sigma && std::isfinite(push.sigma))
            return unsupported("표준편차 256px 초과 흐림");
        return open(std::isfinite(push.sigma) && push.sigma > 0);
    }
    Checked operator()(const Pop&) {
        // Refusing this keeps the depth from going below 0, where a later push would hide the
        // mistake.
        if (depth_ == 0) return bad_input("열지 않은 묶음을 닫았다");
        --depth_;
        return {};
    }

  private:
    Checked open(bool good) {
        if (!good) return bad_input("잘못된 클립, 흐림 또는 불투명도");
        // Counts first and compares then: the 64th open group passes, the 65th is refused.
        if (++depth_ > max_open_groups) return unsupported("그리기 묶음 64단계 초과");
        return {};
    }

    Checked count_dashes(const StrokeStyle& stroke, const Path& path, const Affine& transform) {
        if (stroke.dashes.empty()) return {};
        return count_dashes(stroke, arc_length(path, 0.1), transform);
    }
    // Estimates how many pieces the dashes of a path have, so that nobody can ask for millions.
    Checked count_dashes(const StrokeStyle& stroke, double length, const Affine& transform) {
        double sum = 0;
        for (const double dash : stroke.dashes) sum += dash;
        const double scale = std::max(largest_scale(transform), 1.0);
        // Half the entries are drawn, the others are gaps. A length of 100 at scale 2 with dashes
        // {3, 1} repeats 200 / 4 = 50 times, and 50 * 2 * 0.5 gives 50 pieces. Scales below 1
        // count as 1.
        const double pieces = length * scale / sum * double(stroke.dashes.size()) * 0.5;
        // The sum needs its own test, as an infinite one would make the estimate 0. The negated
        // comparison also catches NaN.
        if (!std::isfinite(sum) || !(pieces <= max_dash_pieces))
            return bad_input("항목의 점선 예상 조각 수가 131,072개를 넘거나 유한하지 않다");
        // Can't overflow: each item is limited above, and the first total beyond the limit ends
        // the check.
        dashes_ += uint32_t(std::ceil(pieces));
        if (dashes_ > max_dash_piece_total)
            return bad_input("한 번 그리는 점선 예상 조각 수가 262,144개를 넘는다");
        return {};
    }

    FontCache& fonts_;
    CheckedPictures& pictures_;
    int depth_ = 0;
    uint32_t dashes_ = 0;
};

}  // namespace

// The list holds weak references, so it doesn't keep pixels alive, but its dead entries stay until
// this is called.
void CheckedPictures::drop_unused() {
    std::erase_if(known_, [](const auto& pixels) { return pixels.expired(); });
}

bool CheckedPictures::check(const SharedBytes& pixels) {
    // Compares owners, not addresses, so a new buffer at the address of a freed one isn't taken
    // for known. Pixels must not change after passing, because they aren't scanned again.
    const auto same = [&](const auto& known) {
        return !known.owner_before(pixels) && !pixels.owner_before(known);
    };
    if (std::ranges::any_of(known_, same)) return true;
    // A failure isn't remembered, so the same picture is scanned again next time.
    if (!are_pixels_premultiplied(*pixels)) return false;
    known_.push_back(pixels);
    return true;
}

Result<void, PaintError> check_draw_list(const DrawList& list, FontCache& fonts, CheckedPictures& pictures) {
    Checker checker(fonts, pictures);
    for (const DrawItem& item : list) TRY(std::visit(checker, item));
    return checker.finish();
}

Result<void, PaintError> check_gradient_stops(const std::vector<PaintStop>& stops) {
    bool good = stops.size() >= 2;
    float before = 0;
    for (const PaintStop& s : stops) {
        // Starting from 0, offsets may stay equal or rise up to 1: 0, 0.5, 0.5, 1 passes and makes
        // a hard edge, while 0.6, 0.4 fails. Fewer than two stops are refused.
        good = good && all_finite(s.r, s.g, s.b, s.a, s.offset, s.alpha_factor) && s.offset >= before &&
               s.offset <= 1;
        before = s.offset;
    }
    if (!good) return bad_input("그러데이션 멈춤의 개수, 위치 또는 색이 잘못됐다");
    return {};
}

}  // namespace stage
