// The fonts that a painter uses, along with their glyphs. Each font is checked once.
#pragma once

#include <mutex>

#include "stage-paint/fonts/glyph_set.h"

namespace stage {

// A single face. Its glyphs are read on all cores, but only one thread may use it at a time.
class CheckedFont {
  public:
    CheckedFont(const FontFace& font, const FaceInfo& face);

    const FaceInfo& face() const { return face_; }
    // Checks whether the glyphs of a run can be drawn as requested.
    Result<void, PaintError> classify_run_glyphs(const GlyphRun& run);
    // The total length of all outlines in the run, in run space.
    Result<double, PaintError> measure_run_outlines(const GlyphRun& run);
    // Glyphs entirely outside `visible` may be left out. If it is missing, all of them may be visible.
    Result<RunShapes, PaintError> shape_run(const GlyphRun& run, const std::optional<Box>& visible);

  private:
    struct Reader {
        GlyphReader reader;
        std::vector<int16_t> coords;
    };

    std::vector<DrawGlyph> visible_glyphs(const GlyphRun& run, const Box& visible);
    std::shared_ptr<GlyphSet> take_set(const GlyphStyle& style);
    Result<void, PaintError> read_missing(GlyphSet& set, std::span<const DrawGlyph> glyphs, Rgba text_color);
    Result<std::unique_ptr<Reader>, std::string> take_reader(const std::vector<int16_t>& coords);
    void give_reader(std::unique_ptr<Reader> reader);
    Result<GlyphShape, std::string> recolor(const GlyphRun& run, const GlyphStyle& style, uint32_t id);

    const std::span<const uint8_t> file_;
    const uint32_t index_;
    const FaceInfo face_;
    std::vector<std::shared_ptr<GlyphSet>> sets_;  // the oldest first
    std::mutex readers_mutex_;
    std::vector<std::unique_ptr<Reader>> readers_;
};

// Identifies a font by the object that holds its bytes, and never keeps that object alive.
class FontCache {
  public:
    // Call this before each drawing. Forgets fonts with at most one holder left, as those to be drawn have
    // more.
    void drop_unused();
    Result<CheckedFont*, PaintError> find_checked_font(const FontFace& font);

  private:
    struct Entry {
        std::weak_ptr<const std::vector<uint8_t>> bytes;
        const std::vector<uint8_t>* key;
        uint32_t index;
        std::unique_ptr<CheckedFont> font;
    };
    std::vector<Entry> entries_;
};

}  // namespace stage
