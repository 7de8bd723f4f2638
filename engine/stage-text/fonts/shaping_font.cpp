/*
 * Picks a face for each font family of a style and turns it into an immutable HarfBuzz font,
 * shared through a cache. choose ranks the faces with find_face and hands each winner to open,
 * which reduces face and style to a key of axis values and synthetic styles. Only when that key is
 * unknown does open build a font. The cache is shared between threads, so a mutex guards it, and
 * fonts already handed out live on through their shared pointers when it is emptied.
 */
#include "stage-text/fonts/shaping_font.h"

#include <hb-ot.h>

#include <algorithm>
#include <cmath>
#include <span>
#include <tuple>

namespace stage {
namespace {

constexpr float bold = 600;        // from this weight on, a lighter face is emboldened
constexpr size_t max_fonts = 256;  // an animated axis needs a new one for each frame

// Chooses like browsers do: light text prefers lighter faces to bolder ones, bold text the other way round,
// and regular text first tries everything up to medium.
float weight_distance(const ShapingFace& face, float wanted) {
    // Large enough to rank a face on the unwanted side behind those on the wanted one. For a
    // wanted 400, a face of 300 scores 100 and a face of 700 scores 300 + 1000 = 1300. A variable
    // face whose range contains the wanted weight scores 0.
    constexpr float wrong_side = 1000;
    const float nearest = std::clamp(wanted, face.min_weight, face.max_weight), away = nearest - wanted;
    if (wanted >= 400 && wanted <= 500 && away > 0) return nearest <= 500 ? away : away + wrong_side;
    return std::abs(away) + ((wanted > 500) == (away < 0) && away != 0 ? wrong_side : 0);
}

const FontFaceInfo* find_face(const std::vector<FontFaceInfo>& faces, const std::string& family,
                              const LayoutStyleRun& style) {
    // Tuples compare from left to right: width decides first, then italics, and weight only
    // between faces equal in both.
    const auto distance = [&](const FontFaceInfo& face) {
        const ShapingFace& shaping = *face.shaping;
        return std::tuple(std::abs(shaping.width - 100), shaping.italic != style.italic,
                          weight_distance(shaping, style.weight));
    };
    // The strict comparison keeps the earlier of two equally good faces, so their order in the
    // registry matters. Null means that the family has no face at all.
    const FontFaceInfo* best = nullptr;
    for (const FontFaceInfo& face : faces)
        if (face.family == family && (!best || distance(face) < distance(*best))) best = &face;
    return best;
}

bool has_axis(const FontFaceInfo& face, FontTag tag) {
    return std::ranges::find(face.axes, tag, &FontAxis::tag) != face.axes.end();
}

}  // namespace

std::vector<SharedFont> ShapingFonts::choose(const std::vector<FontFaceInfo>& faces,
                                             const std::vector<std::string>& families,
                                             const LayoutStyleRun& style) {
    std::vector<SharedFont> fonts;
    LayoutStyleRun rest = style;
    for (const std::string& family : families) {
        const FontFaceInfo* face = find_face(faces, family, rest);
        if (!face) continue;
        fonts.push_back(open(*face, rest));
        // Later families follow the weight the first font really has: if 400 is asked for and it
        // only comes in 700, they are asked for 700. An emboldened font keeps the wanted weight,
        // because its face range would make the others too light.
        if (fonts.size() == 1 && !fonts.front()->embolden)
            rest.weight = std::clamp(style.weight, face->shaping->min_weight, face->shaping->max_weight);
    }
    return fonts;
}

SharedFont ShapingFonts::open(const FontFaceInfo& face, const LayoutStyleRun& style) {
    const ShapingFace& shaping = *face.shaping;
    // The face is compared by address, so cached entries rely on that address belonging to the
    // same face until they are cleared.
    Key key{&shaping, {}, false, false};
    const auto set_axis = [&](FontTag tag, float value) {
        const bool found = has_axis(face, tag);
        if (found) key.axes.emplace_back(tag, value);
        return found;
    };
    // A face with a weight axis takes the wanted weight there and is never emboldened as well.
    const bool heavier = !set_axis(font_tag("wght"), style.weight) && style.weight >= bold;
    // The order of the tests matters: the first axis that exists ends the chain, so a face with
    // both gets only "ital".
    const bool slanted =
        style.italic && !shaping.italic && !set_axis(font_tag("ital"), 1) && !set_axis(font_tag("slnt"), -12);
    key.embolden = heavier && shaping.max_weight < bold && !face.has_colors;
    key.slant = slanted && !face.has_colors;
    // Tags without an axis in this face are dropped. The synthetic styles are already decided, so
    // these values don't affect them.
    for (const auto& [tag, value] : style.variations) set_axis(tag, value);

    std::lock_guard lock(mutex_);
    // Must happen before the reference below is taken, since clearing would leave it dangling.
    if (fonts_.size() >= max_fonts) fonts_.clear();
    // Inserts an empty pointer for a new key. The lock is held until the last line fills it, so no
    // other thread finds it empty.
    SharedFont& known = fonts_[key];
    if (known) return known;

    auto font = std::make_shared<ShapingFont>();
    font->font.reset(hb_font_create(shaping.face.get()));
    std::vector<hb_variation_t> variations;
    for (const auto& [tag, value] : key.axes) variations.push_back({tag, value});
    hb_font_set_variations(font->font.get(), variations.data(), unsigned(variations.size()));
    unsigned count = 0;
    const int* coords = hb_font_get_var_coords_normalized(font->font.get(), &count);
    for (const int coord : std::span(coords, count))
        font->coords.push_back(int16_t(std::clamp<int>(coord, INT16_MIN, INT16_MAX)));
    // HarfBuzz ignores changes to an immutable font, so the variations have to be set before this.
    hb_font_make_immutable(font->font.get());

    font->face = face.font;
    font->family = face.family;
    font->em = hb_face_get_upem(shaping.face.get());
    font->ascent = float(face.metrics.ascent);
    font->descent = float(face.metrics.descent);
    font->line_gap = float(face.metrics.line_gap);
    font->glyph_count = shaping.glyph_count;
    font->has_colors = face.has_colors;
    font->embolden = key.embolden;
    font->slant = key.slant;
    return known = std::move(font);
}

void ShapingFonts::clear() {
    std::lock_guard lock(mutex_);
    fonts_.clear();
}

}  // namespace stage
