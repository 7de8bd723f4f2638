/*
 * Turns runs of glyphs into shapes and keeps what was read for later runs. FontCache finds the
 * CheckedFont of a face, which has one GlyphSet per style: take_set picks the set, read_missing
 * fills its gaps with pooled readers, on several threads if there are many, and shape_run hands
 * out pointers into it. Any call of take_set may drop older sets, so whoever uses glyphs must hold
 * on to their set.
 */
#include "stage-paint/fonts/font_cache.h"

#include <deque>
#include <numbers>

#include "base/message.h"
#include "base/parallel.h"
#include "stage-paint/fonts/color_glyph.h"

namespace stage {

namespace {

constexpr size_t max_sets = 32;
constexpr size_t max_bytes = 33'554'432;  // for the outlines of one face
constexpr size_t worth_all_cores = 32;    // when this many glyphs are to be read
constexpr size_t max_readers = 8;
constexpr double max_embolden = 100;            // em; more would only give a solid block
constexpr double length_accuracy = 1 / 2048.0;  // em

auto bad_font(std::string reason) {
    return fail(PaintError{PaintError::BadFont{std::move(reason)}});
}
auto unsupported(std::string reason) {
    return fail(PaintError{PaintError::Unsupported{std::move(reason)}});
}

// Zeros at the end change nothing, so {16384, 0} and {16384} share one set.
std::vector<int16_t> used_coords(const GlyphRun& run) {
    std::vector<int16_t> coords = run.coords;
    while (!coords.empty() && coords.back() == 0) coords.pop_back();
    return coords;
}

// True for most texts: neither rotated nor scaled. Their strokes are worth keeping, unless the glyphs are so
// large that the renderer should leave out whatever can't be seen.
bool is_simple_stroked(const GlyphRun& run) {
    const Affine& t = run.transform;
    return run.stroke && run.size <= 2000 && !run.hint && run.embolden == 0 && run.skew == 0 && t.a == 1 &&
           t.b == 0 && t.c == 0 && t.d == 1;
}

// Hinting only makes sense for upright glyphs that are neither tiny nor huge.
bool is_fitted(const GlyphRun& run) {
    const Affine& t = run.transform;
    // The lower limit also rules out a scale of 0 or less, so shape_pen can divide by it.
    const double pixels = double(run.size) * t.a;
    return run.hint && t.b == 0 && t.c == 0 && t.a == t.d && pixels >= 4 && pixels <= 400;
}

// The style of the run's outlines without its stroke.
GlyphStyle outline_style(const GlyphRun& run) {
    GlyphStyle style{.coords = used_coords(run), .stroke = {}};
    if (is_fitted(run)) style.hinted_size = double(run.size) * run.transform.a;
    if (run.embolden > 0) {
        // Relative to the size, so 2 at size 10 is 0.2 em. Tiny sizes would make this enormous
        // without the limit.
        style.embolden = std::min(double(run.embolden) / run.size, max_embolden);
        const double pixels = run.size * largest_scale(run.transform);
        // Rounds the pixels per em up to a power of two, 40 to 64 for instance, so that zooming a
        // little keeps the same style and set.
        style.detail = std::exp2(std::ceil(std::log2(std::clamp(pixels, 16.0, 16384.0))));
    }
    return style;
}
GlyphStyle drawn_style(const GlyphRun& run) {
    GlyphStyle style = outline_style(run);
    if (is_simple_stroked(run)) {
        // Stroke widths are in run space, so these outlines are made at the run's size instead of
        // in em, and shape_place must not scale them again.
        style.stroke_size = run.size;
        style.stroke = *run.stroke;
    }
    return style;
}

Affine shape_place(const GlyphRun& run, const GlyphStyle& style) {
    if (style.stroke_size > 0) return {};
    // With y pointing down, the negative tangent moves what is above the baseline to the right: at
    // 45 degrees, a point 7 above it moves by 7.
    const Affine slant{1, 0, run.skew == 0 ? 0 : -std::tan(run.skew * std::numbers::pi / 180), 1, 0, 0};
    return slant * Affine::scale(run.size, run.size);
}

// Hinted glyphs must stand on a whole pixel.
Point shape_pen(const GlyphRun& run, const DrawGlyph& glyph) {
    if (!is_fitted(run)) return {glyph.x, glyph.y};
    const double scale = run.transform.d, start = run.transform.f;
    // Rounds in pixels, then goes back to run space because the transform still follows: with y
    // 20, scale 1 and start 0.4, 20.4 becomes 20 and the pen 19.6.
    return {glyph.x, (std::round(glyph.y * scale + start) - start) / scale};
}

// Keeps a run's glyphs alive while they are drawn.
struct Owner {
    std::shared_ptr<GlyphSet> set;
    // A deque, because RunShapes points to its elements and a vector would move them when it
    // grows.
    std::deque<GlyphShape> recolored;
};

}  // namespace

CheckedFont::CheckedFont(const FontFace& font, const FaceInfo& face)
    : file_(*font.bytes), index_(font.index), face_(face) {}

std::shared_ptr<GlyphSet> CheckedFont::take_set(const GlyphStyle& style) {
    const auto same = [&](const std::shared_ptr<GlyphSet>& set) { return set->style == style; };
    const auto found = std::ranges::find_if(sets_, same);
    std::shared_ptr<GlyphSet> set;
    if (found != sets_.end()) {
        set = *found;
        sets_.erase(found);
    }
    // A set that has grown too large is replaced by an empty one. Runs that still hold the old one
    // keep it alive.
    if (!set || set->bytes > max_bytes) set = std::make_shared<GlyphSet>(style);
    size_t bytes = set->bytes;
    for (const auto& other : sets_) bytes += other->bytes;
    // Makes room first, so at most 32 sets remain afterwards. The chosen set counts towards the
    // bytes but isn't in the list now, so it can't be dropped itself.
    while (!sets_.empty() && (sets_.size() >= max_sets || bytes > max_bytes)) {
        bytes -= sets_.front()->bytes;
        sets_.erase(sets_.begin());
    }
    sets_.push_back(set);
    return set;
}

// Takes the reader out of the pool, so no two threads share one. Prefers one that already has
// these coordinates, then the one that has waited longest, and opens a new one if the pool is
// empty.
Result<std::unique_ptr<CheckedFont::Reader>, std::string> CheckedFont::take_reader(
    const std::vector<int16_t>& coords) {
    std::unique_ptr<Reader> reader;
    {
        std::lock_guard lock(readers_mutex_);
        const auto same = [&](const std::unique_ptr<Reader>& r) { return r->coords == coords; };
        auto found = std::ranges::find_if(readers_, same);
        if (found == readers_.end()) found = readers_.begin();
        if (found != readers_.end()) {
            reader = std::move(*found);
            readers_.erase(found);
        }
    }
    if (!reader) reader = std::make_unique<Reader>(Reader{TRY(GlyphReader::open(file_, index_)), {}});
    if (reader->coords != coords) {
        reader->reader.set_coords(coords);
        reader->coords = coords;
    }
    return reader;
}

void CheckedFont::give_reader(std::unique_ptr<Reader> reader) {
    std::lock_guard lock(readers_mutex_);
    // More threads than this may have opened readers; the surplus ones end here.
    if (readers_.size() < max_readers) readers_.push_back(std::move(reader));
}

// After success every glyph in `glyphs` is in the set, so callers may use the result of find
// unchecked. Glyphs that can't be read are kept too, as Bad.
Result<void, PaintError> CheckedFont::read_missing(GlyphSet& set, std::span<const DrawGlyph> glyphs,
                                                   Rgba text_color) {
    std::vector<uint32_t> missing;
    for (const DrawGlyph& glyph : glyphs)
        if (!set.find(glyph.id)) missing.push_back(glyph.id);
    if (missing.empty()) return {};
    // Texts repeat their glyphs. Without duplicates, each is read once and has its own slot.
    std::ranges::sort(missing);
    missing.erase(std::ranges::unique(missing).begin(), missing.end());

    std::vector<std::unique_ptr<Glyph>> found(missing.size());
    std::optional<std::string> failure;
    // May run on several threads: each writes only its own slots, and the set stays unchanged
    // until all have finished.
    const auto read = [&](size_t begin, size_t end) {
        auto reader = take_reader(set.style.coords);
        if (!reader) {
            std::lock_guard lock(readers_mutex_);
            failure = reader.error();
            return;
        }
        for (size_t i = begin; i < end; ++i)
            found[i] = read_glyph((*reader)->reader, face_, set.style, missing[i], text_color);
        give_reader(*std::move(reader));
    };
    if (missing.size() < worth_all_cores)
        read(0, missing.size());
    else
        parallel_ranges(missing.size(), worth_all_cores / 4, read);
    // Nothing has been kept yet, so a later call tries all of these glyphs again.
    if (failure) return bad_font(*std::move(failure));
    for (size_t i = 0; i < missing.size(); ++i) set.keep(missing[i], std::move(found[i]));
    return {};
}

Result<void, PaintError> CheckedFont::classify_run_glyphs(const GlyphRun& run) {
    // For a simple stroked run, this is also the set whose boxes visible_glyphs looks up.
    const auto set = take_set({.coords = used_coords(run), .stroke = {}});
    TRY(read_missing(*set, run.glyphs, run.color));
    for (const DrawGlyph& drawn : run.glyphs) {
        const Glyph& glyph = *set->find(drawn.id);
        if (glyph.kind == Glyph::Kind::Bad) return bad_font(glyph.error);
        if (glyph.kind == Glyph::Kind::Bitmap) return unsupported("윤곽선 없는 비트맵 글리프");
        if (glyph.kind == Glyph::Kind::Color && (run.stroke || run.embolden != 0))
            return unsupported("색 글리프의 윤곽선과 가짜 굵게");
    }
    return {};
}

Result<double, PaintError> CheckedFont::measure_run_outlines(const GlyphRun& run) {
    const auto set = take_set(outline_style(run));
    TRY(read_missing(*set, run.glyphs, run.color));
    double sum = 0;
    for (const DrawGlyph& drawn : run.glyphs) {
        Glyph& glyph = *set->find(drawn.id);
        // Below 0 means not measured yet. The length is in em and scaled for each run: a box of
        // 0.5 by 0.7 em has 2.4, which is 24 at size 10.
        if (glyph.length < 0) glyph.length = arc_length(glyph.shape.outline, length_accuracy);
        sum += glyph.length * run.size;
    }
    return sum;
}

// A set holds one version of each glyph, in the colour it was first read with. Other colours are
// read afresh and belong to the run's owner.
Result<GlyphShape, std::string> CheckedFont::recolor(const GlyphRun& run, const GlyphStyle& style,
                                                     uint32_t id) {
    auto reader = TRY(take_reader(style.coords));
    const auto glyph = read_glyph(reader->reader, face_, style, id, run.color);
    // Comes before the check, so that a bad glyph doesn't cost the pool a reader.
    give_reader(std::move(reader));
    if (glyph->kind == Glyph::Kind::Bad) return fail(glyph->error);
    return std::move(glyph->shape);
}

Result<RunShapes, PaintError> CheckedFont::shape_run(const GlyphRun& run, const std::optional<Box>& visible) {
    const GlyphStyle style = drawn_style(run);
    std::vector<DrawGlyph> kept;
    if (style.stroke_size > 0 && visible) kept = visible_glyphs(run, *visible);
    const std::span<const DrawGlyph> glyphs = style.stroke_size > 0 && visible ? kept : run.glyphs;

    // Holding the set keeps the pointers below valid even if take_set drops it for a later run.
    const auto owner = std::make_shared<Owner>(take_set(style));
    TRY(read_missing(*owner->set, glyphs, run.color));
    RunShapes shapes{.place = shape_place(run, style), .stroked = style.stroke_size > 0, .owner = owner};
    shapes.glyphs.reserve(glyphs.size());
    for (const DrawGlyph& drawn : glyphs) {
        const Glyph& glyph = *owner->set->find(drawn.id);
        const GlyphShape* shape = &glyph.shape;
        if (glyph.kind != Glyph::Kind::Outline && glyph.kind != Glyph::Kind::Color)
            return unsupported(fill("글리프를 그릴 수 없다 ({})", glyph.error));
        if (glyph.uses_text_color && !(glyph.text_color == run.color)) {
            auto recolored = recolor(run, style, drawn.id);
            if (!recolored) return unsupported(fill("글리프를 그릴 수 없다 ({})", recolored.error()));
            shape = &owner->recolored.emplace_back(*std::move(recolored));
        }
        shapes.glyphs.push_back({shape, shape_pen(run, drawn)});
    }
    return shapes;
}

// The glyphs of a simple stroked run that reach into the area, including their stroke.
std::vector<DrawGlyph> CheckedFont::visible_glyphs(const GlyphRun& run, const Box& visible) {
    const auto set = take_set(outline_style(run));
    // How far the stroke may stick out at mitred corners, and 2 more: width 2 with a limit of 4
    // gives 10.
    const double reach = run.stroke->width * std::max(run.stroke->miter_limit, 2.0) + 2;
    const Point start{run.transform.e, run.transform.f};
    std::vector<DrawGlyph> kept;
    for (const DrawGlyph& drawn : run.glyphs) {
        // A glyph not read yet has no known box, so it stays in.
        const Glyph* glyph = set->find(drawn.id);
        if (glyph && glyph->box.empty()) continue;
        // The transform only shifts such runs, so adding its offset is enough.
        const Point pen = start + Point{drawn.x, drawn.y};
        const auto outside = [&](const Box& box) {
            const Point min = pen + box.min * run.size, max = pen + box.max * run.size;
            return max.x + reach < visible.min.x || max.y + reach < visible.min.y ||
                   min.x - reach > visible.max.x || min.y - reach > visible.max.y;
        };
        if (!glyph || !outside(glyph->box)) kept.push_back(drawn);
    }
    return kept;
}

void FontCache::drop_unused() {
    // A CheckedFont only refers to the bytes, so it must go before they do; new bytes could also
    // get the same address.
    std::erase_if(entries_, [](const Entry& entry) { return entry.bytes.use_count() <= 1; });
}

Result<CheckedFont*, PaintError> FontCache::find_checked_font(const FontFace& font) {
    // Null matches no entry, because entries are only added after the check below.
    for (const Entry& entry : entries_)
        if (entry.key == font.bytes.get() && entry.index == font.index) return entry.font.get();
    if (!font.bytes) return bad_font("글꼴 파일이 없다");
    const FaceInfo face = TRY(check_face(font));
    // The font is allocated on its own, so pointers to it survive when the list grows, until
    // drop_unused removes the entry.
    entries_.push_back({font.bytes, font.bytes.get(), font.index, std::make_unique<CheckedFont>(font, face)});
    return entries_.back().font.get();
}

}  // namespace stage
