/*
 * Turns the glyphs of a font file into paths with FreeType. A reader holds one face opened from
 * memory. For an outline, State sets the size, loads the glyph and lets FreeType walk its
 * contours, while Tracer turns the points into units of an em with y pointing down. The size is a
 * state of the face that all reads share, so State remembers the last one and sets it again only
 * if it differs. Coordinates of a variable font stay in the face as well and have to be set before
 * the glyphs are read.
 */
#include "stage-paint/glyphs.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MULTIPLE_MASTERS_H
#include FT_OUTLINE_H

#include <algorithm>

#include "base/message.h"

namespace stage {

namespace {

#undef FTERRORS_H_
// The header of errors was already read through the first include, so its guard is removed to read
// it again. With these macros, each of its entries becomes a row of the table below.
#define FT_ERRORDEF(error, value, text) {value, text},
#define FT_ERROR_START_LIST
#define FT_ERROR_END_LIST
constexpr struct {
    int code;
    const char* text;
} error_texts[] = {
#include FT_ERRORS_H
};

std::string error_text(FT_Error error) {
    for (const auto& known : error_texts)
        if (known.code == FT_ERROR_BASE(error)) return known.text;
    // Codes that the table lacks are still told apart by their number.
    return fill("error {}", error);
}

// The scaler rounds to 1/64 pixel, so outlines are read at a size where that doesn't show. Some fonts can't
// be scaled beyond 2,000.
double reading_size(FT_UShort units_per_em) {
    // Halving keeps font units on the grid of 1/64 pixel: 2048 units are read at 1024 pixels,
    // where one unit is 32/64. Even 65535 units are halved just six times, which leaves 1/64 pixel
    // for each.
    double size = units_per_em;
    while (size > 2000) size /= 2;
    return size;
}

// Collects contours as closed subpaths.
struct Tracer {
    Path path;
    // From 1/64 pixel to ems: at 1000 pixels per em it is 1/64000, so a coordinate of 32000
    // becomes 0.5.
    double scale;

    Point point(const FT_Vector* p) const { return {double(p->x) * scale, -double(p->y) * scale}; }
    // FreeType doesn't report the end of a contour. The start of the next one closes it, and
    // outline() closes the last. Before the first contour there is nothing to close.
    void end_contour() {
        if (!path.empty()) path.close();
    }

    // `user` is the pointer that outline() passes to FT_Outline_Decompose. The callbacks return 0
    // because any other value would stop the walk.
    static Tracer& self(void* user) { return *static_cast<Tracer*>(user); }
    static int move(const FT_Vector* to, void* user) {
        self(user).end_contour();
        self(user).path.move_to(self(user).point(to));
        return 0;
    }
    static int line(const FT_Vector* to, void* user) {
        self(user).path.line_to(self(user).point(to));
        return 0;
    }
    static int quad(const FT_Vector* c, const FT_Vector* to, void* user) {
        self(user).path.quad_to(self(user).point(c), self(user).point(to));
        return 0;
    }
    static int cubic(const FT_Vector* c1, const FT_Vector* c2, const FT_Vector* to, void* user) {
        self(user).path.cubic_to(self(user).point(c1), self(user).point(c2), self(user).point(to));
        return 0;
    }
};

}  // namespace

// Each reader has its own library object, so readers share nothing and need no lock.
struct GlyphReader::State {
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    // It is 0 when the size of the face isn't known, so that the next set_size() doesn't skip its
    // work.
    double size = 0;  // pixels per em; negative for a bitmap strike

    ~State() {
        // The face must go first, since closing the library also frees its faces. Either pointer
        // is null if open() failed before it was set.
        if (face) FT_Done_Face(face);
        if (library) FT_Done_FreeType(library);
    }

    FT_Error set_size(double wanted) {
        if (size == wanted) return 0;
        // Sizes are in 1/64 point, and at 72 dpi a point is a pixel: 12.3 becomes 787. A width of
        // 0 means the same as the height.
        const FT_Error error = FT_Set_Char_Size(face, 0, FT_F26Dot6(wanted * 64 + 0.5), 72, 72);
        size = error ? 0 : wanted;
        return error;
    }

    Result<Path, std::string> outline(uint32_t glyph, double at_size, FT_Int32 flags) {
        if (!FT_IS_SCALABLE(face)) return fail(std::string());
        FT_Error error = set_size(at_size);
        // Without this flag, a font with embedded bitmaps could give one of them instead of the
        // outline.
        if (!error) error = FT_Load_Glyph(face, glyph, flags | FT_LOAD_NO_BITMAP);
        if (error) return fail(error_text(error));
        if (face->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return fail(std::string());

        const FT_Outline_Funcs functions{Tracer::move, Tracer::line, Tracer::quad, Tracer::cubic, 0, 0};
        Tracer tracer{{}, 1 / (64 * at_size)};
        error = FT_Outline_Decompose(&face->glyph->outline, &functions, &tracer);
        if (error) return fail(error_text(error));
        tracer.end_contour();
        // A member of a local variable would be copied without the move.
        return std::move(tracer.path);
    }
};

// These are defined here because the unique_ptr can only delete State where the type is complete.
GlyphReader::GlyphReader(std::unique_ptr<State> state) : state_(std::move(state)) {}
GlyphReader::GlyphReader(GlyphReader&&) noexcept = default;
GlyphReader& GlyphReader::operator=(GlyphReader&&) noexcept = default;
GlyphReader::~GlyphReader() = default;

Result<GlyphReader, std::string> GlyphReader::open(std::span<const uint8_t> file, uint32_t face) {
    auto state = std::make_unique<State>();
    FT_Error error = FT_Init_FreeType(&state->library);
    // FreeType takes the upper half of the index as the number of a named instance, so only the
    // lower 16 bits are passed. It doesn't copy the bytes. If this fails, ~State() frees the
    // library.
    if (!error)
        error = FT_New_Memory_Face(state->library, file.data(), FT_Long(file.size()), FT_Long(face & 0xffff),
                                   &state->face);
    if (error) return fail(error_text(error));
    return GlyphReader(std::move(state));
}

void GlyphReader::set_coords(std::span<const int16_t> coords) {
    if (!FT_HAS_MULTIPLE_MASTERS(state_->face)) return;
    std::vector<FT_Fixed> values;
    // From 2.14 to 16.16 fixed point: 16384, which is 1.0, becomes 65536.
    for (const int16_t coord : coords) values.push_back(FT_Fixed(coord) * 4);
    // If given no values, the library draws the default but remembers the last ones, and would then ignore
    // these as unchanged.
    if (values.empty()) values.push_back(0);
    FT_Set_Var_Blend_Coordinates(state_->face, FT_UInt(values.size()), values.data());
}

Result<Path, std::string> GlyphReader::outline(uint32_t glyph) {
    return state_->outline(glyph, reading_size(state_->face->units_per_EM), FT_LOAD_NO_HINTING);
}

Result<Path, std::string> GlyphReader::hinted_outline(uint32_t glyph, double size) {
    // Hints only the height, so that glyphs keep their widths and distances.
    return state_->outline(glyph, size, FT_LOAD_TARGET_LIGHT);
}

bool GlyphReader::has_bitmap(uint32_t glyph) {
    for (int strike = 0; strike < state_->face->num_fixed_sizes; ++strike) {
        // FT_Select_Size changes the size of the face without set_size(), so the remembered size
        // no longer holds.
        state_->size = 0;
        if (FT_Select_Size(state_->face, strike)) continue;
        // The metrics are enough to know that a bitmap exists, so its pixels aren't decoded. If a
        // strike lacks the glyph, a scalable font may load the outline instead, which is why the
        // format is checked too.
        const FT_Int32 flags = FT_LOAD_BITMAP_METRICS_ONLY | FT_LOAD_COLOR | FT_LOAD_NO_HINTING;
        if (!FT_Load_Glyph(state_->face, glyph, flags) &&
            state_->face->glyph->format == FT_GLYPH_FORMAT_BITMAP)
            return true;
    }
    return false;
}

std::optional<Path> glyph_outline_path(const GlyphRun& run, uint32_t glyph) {
    auto reader = GlyphReader::open(*run.font.bytes, run.font.index);
    if (!reader) return {};
    reader->set_coords(run.coords);
    auto path = run.hint ? reader->hinted_outline(glyph, run.size) : reader->outline(glyph);
    if (!path) return {};
    // From ems to pixels: at size 20, a point at 0.5 moves to 10. A hinted outline is in ems too,
    // so both need this.
    path->transform(Affine::scale(run.size, run.size));
    return *std::move(path);
}

}  // namespace stage
