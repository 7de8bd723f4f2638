// The fonts of a registry in the form that the shaping library needs.
#pragma once

#include <hb.h>

#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "stage-text/fonts/fonts.h"
#include "stage-text/layout/layout.h"

namespace stage {

struct DestroyShaping {
    void operator()(hb_blob_t* blob) const { hb_blob_destroy(blob); }
    void operator()(hb_face_t* face) const { hb_face_destroy(face); }
    void operator()(hb_font_t* font) const { hb_font_destroy(font); }
    void operator()(hb_set_t* set) const { hb_set_destroy(set); }
    void operator()(hb_buffer_t* buffer) const { hb_buffer_destroy(buffer); }
};
template <class T>
using ShapingPtr = std::unique_ptr<T, DestroyShaping>;

// What is the same at all positions on a face's variation axes, and what distinguishes the faces of a family.
struct ShapingFace {
    ShapingPtr<hb_face_t> face;
    uint32_t glyph_count = 0;
    float width = 100;  // percent
    float min_weight = 400, max_weight = 400;
    bool italic = false;
};

// A face at a position on its axes. Never changes, so many threads may use it at once.
struct ShapingFont {
    ShapingPtr<hb_font_t> font;
    FontFace face;
    std::string family;
    std::vector<int16_t> coords;
    double em = 1000;                             // in the font's own units
    float ascent = 0, descent = 0, line_gap = 0;  // in font sizes
    uint32_t glyph_count = 0;
    bool has_colors = false;
    bool embolden = false, slant = false;  // to be done for the face, which has no such style itself
};
using SharedFont = std::shared_ptr<const ShapingFont>;

// Keeps the fonts of a registry, so that texts can find them again.
class ShapingFonts {
  public:
    // The face of each family that best matches the style, in the order of the families. Others supply the
    // letters that the first one lacks, so they get its weight: a font may be bold whatever the style says.
    std::vector<SharedFont> choose(const std::vector<FontFaceInfo>& faces,
                                   const std::vector<std::string>& families, const LayoutStyleRun& style);
    void clear();

  private:
    SharedFont open(const FontFaceInfo& face, const LayoutStyleRun& style);

    struct Key {
        const ShapingFace* face;
        std::vector<std::pair<FontTag, float>> axes;
        bool embolden, slant;
        auto operator<=>(const Key&) const = default;
    };
    std::mutex mutex_;
    std::map<Key, SharedFont> fonts_;
};

}  // namespace stage
