/*
 * Registers font files and keeps the sorted list of their faces, along with the fallback families.
 * register_font_data first looks for the same bytes among the known faces, then has the tables
 * checked, and then opens each face with HarfBuzz to read names, axes and style. The registry's
 * state is touched only after all faces have succeeded. Changes to the faces or the fallback
 * families also empty the caches that could hold results from before.
 */
#include "stage-text/fonts/fonts.h"

#include <hb-ot.h>

#include <algorithm>

#include "base/message.h"
#include "stage-text/fonts/registry.h"

namespace stage {

// The constructor, the moves and the destructor are defined here because fonts.h only declares
// State, and unique_ptr needs the full type to delete it.
FontRegistry::FontRegistry() : state_(std::make_unique<State>()) {}
FontRegistry::FontRegistry(FontRegistry&&) noexcept = default;
FontRegistry& FontRegistry::operator=(FontRegistry&&) noexcept = default;
FontRegistry::~FontRegistry() = default;

const std::vector<FontFaceInfo>& FontRegistry::faces() const {
    return state_->faces;
}
const std::vector<std::string>& FontRegistry::fallback_families() const {
    return state_->fallback_families;
}

FontRegistry new_font_registry() {
    return {};
}

namespace {

TextError font_error(std::string text) {
    return {TextError::Kind::Font, std::move(text)};
}

std::string name_text(hb_face_t* face, const hb_ot_name_entry_t& entry) {
    unsigned size = 0;
    // Asked with a size of 0, HarfBuzz writes nothing and returns the full length. The second call
    // gets one byte more for the closing zero, which falls on the string's own terminator.
    const unsigned length = hb_ot_name_get_utf8(face, entry.name_id, entry.language, &size, nullptr);
    std::string text(length, '\0');
    size = length + 1;
    hb_ot_name_get_utf8(face, entry.name_id, entry.language, &size, text.data());
    return text;
}

// English names come first: those of the whole family, then those that old programs use for a few styles.
std::vector<std::string> family_names(hb_face_t* face) {
    unsigned count = 0;
    const hb_ot_name_entry_t* entries = hb_ot_name_list_names(face, &count);
    const std::span<const hb_ot_name_entry_t> all(entries, count);
    const hb_language_t english = hb_language_from_string("en", -1);
    std::vector<std::string> names;
    // The order of the loops matters, as read_face takes the first name as the family and the
    // others as other_names. A name that appears under both ids or in several languages is kept
    // once, at its earliest place.
    for (hb_ot_name_id_t id : {HB_OT_NAME_ID_TYPOGRAPHIC_FAMILY, HB_OT_NAME_ID_FONT_FAMILY})
        for (bool first : {true, false})
            for (const hb_ot_name_entry_t& entry : all) {
                // HarfBuzz keeps one object per language, so comparing the pointers is enough.
                if (entry.name_id != id || (entry.language == english) != first) continue;
                std::string name = name_text(face, entry);
                if (!name.empty() && std::ranges::find(names, name) == names.end()) names.push_back(name);
            }
    return names;
}

std::vector<FontAxis> font_axes(hb_face_t* face) {
    unsigned count = hb_ot_var_get_axis_count(face);
    std::vector<hb_ot_var_axis_info_t> infos(count);
    // count goes in as the room in the array and comes back as the number of axes written, hence
    // the resize.
    hb_ot_var_get_axis_infos(face, 0, &count, infos.data());
    infos.resize(count);
    std::vector<FontAxis> axes;
    for (const auto& info : infos)
        axes.push_back({info.tag, info.min_value, info.default_value, info.max_value});
    return axes;
}

// The check of the cmap table looks at sizes and offsets only. This finds tables that are well
// formed but lead to no glyph for any character.
bool has_character_map(hb_face_t* face) {
    const ShapingPtr<hb_set_t> characters(hb_set_create());
    hb_face_collect_unicodes(face, characters.get());
    return !hb_set_is_empty(characters.get());
}

std::shared_ptr<ShapingFace> open_face(const FontFace& font) {
    // The blob refers to the font's bytes without copying them. It therefore gets its own share of
    // their ownership, which HarfBuzz deletes through the callback when the last user of the blob
    // is gone.
    const auto keep = new SharedBytes(font.bytes);
    const ShapingPtr<hb_blob_t> blob(hb_blob_create(
        reinterpret_cast<const char*>(font.bytes->data()), unsigned(font.bytes->size()),
        HB_MEMORY_MODE_READONLY, keep, [](void* bytes) { delete static_cast<SharedBytes*>(bytes); }));
    auto shaping = std::make_shared<ShapingFace>();
    // The face takes its own reference to the blob, so the local one may end with this function.
    shaping->face.reset(hb_face_create(blob.get(), font.index));
    hb_face_make_immutable(shaping->face.get());
    shaping->glyph_count = hb_face_get_glyph_count(shaping->face.get());
    return shaping;
}

void read_style(ShapingFace& shaping, const std::vector<FontAxis>& axes) {
    const ShapingPtr<hb_font_t> font(hb_font_create(shaping.face.get()));
    shaping.width = hb_style_get_value(font.get(), HB_STYLE_TAG_WIDTH);
    shaping.italic = hb_style_get_value(font.get(), HB_STYLE_TAG_ITALIC) > 0;
    // A face without a weight axis has a single weight, so both ends are equal. With a wght axis
    // they become its range, such as 100 to 900.
    shaping.min_weight = shaping.max_weight = hb_style_get_value(font.get(), HB_STYLE_TAG_WEIGHT);
    for (const FontAxis& axis : axes)
        if (axis.tag == font_tag("wght")) shaping.min_weight = axis.min, shaping.max_weight = axis.max;
}

bool has_color_table(const FontTables& tables) {
    return std::ranges::any_of(std::initializer_list<FontTag>{font_tag("COLR"), font_tag("SVG "),
                                                              font_tag("sbix"), font_tag("CBDT")},
                               [&](FontTag tag) { return tables.find(tag).has_value(); });
}

Result<FontFaceInfo, TextError> read_face(const FontFace& font, CheckedFace& checked) {
    const std::shared_ptr<ShapingFace> shaping = open_face(font);
    hb_face_t* face = shaping->face.get();
    std::vector<std::string> names = family_names(face);
    // Must come before the next check, whose message uses the first name.
    if (names.empty()) return fail(font_error(fill("{}번 글꼴에 가족 이름이 없다", font.index)));
    if (!has_character_map(face)) {
        return fail(
            font_error(fill("'{}' {}번 글꼴의 글자 표(cmap)를 읽을 수 없다", names.front(), font.index)));
    }
    if (shaping->glyph_count == 0) return fail(font_error(fill("{}번 글꼴을 등록하지 못했다", font.index)));

    FontFaceInfo info;
    info.family = names.front();
    info.font = font;
    info.axes = font_axes(face);
    info.other_names.assign(names.begin() + 1, names.end());
    // Empties the metrics of the checked face, so a CheckedFace can be given to read_face only
    // once. Its tables are still needed below.
    info.metrics = std::move(checked.metrics);
    info.has_colors = has_color_table(checked.tables);
    read_style(*shaping, info.axes);
    info.shaping = shaping;
    return info;
}

std::vector<FontFaceInfo> faces_of_file(const std::vector<FontFaceInfo>& faces, const SharedBytes& file) {
    std::vector<FontFaceInfo> found;
    for (const FontFaceInfo& face : faces)
        if (face.font.bytes == file || *face.font.bytes == *file) found.push_back(face);
    // The registry is sorted by family, but callers expect the order of the file.
    std::ranges::sort(found, {}, [](const FontFaceInfo& face) { return face.font.index; });
    return found;
}

}  // namespace

Result<std::vector<FontFaceInfo>, TextError> register_font_data(FontRegistry& fonts, SharedBytes file) {
    FontRegistry::State& state = fonts.state();
    if (auto known = faces_of_file(state.faces, file); !known.empty()) return known;

    std::vector<CheckedFace> checked = TRY(check_font_faces(*file));
    std::vector<FontFaceInfo> faces;
    // TRY leaves the function at the first face that fails, while the faces read so far are still
    // in the local list.
    for (uint32_t i = 0; i < checked.size(); ++i) faces.push_back(TRY(read_face({file, i}, checked[i])));

    state.faces.insert(state.faces.end(), faces.begin(), faces.end());
    // Files may share a family and an index. Being stable, the sort leaves such faces in the order
    // of their registration.
    std::ranges::stable_sort(state.faces, [](const FontFaceInfo& a, const FontFaceInfo& b) {
        return std::tie(a.family, a.font.index) < std::tie(b.family, b.font.index);
    });
    // Inserting and sorting also move the entries of state.faces, so references into faces() must
    // not be kept across a registration.
    state.fonts.clear();
    state.shapes.clear();
    return faces;
}

Result<void, TextError> set_fallback_families(FontRegistry& fonts, std::vector<std::string> families) {
    // All names are checked before any is stored, so a refused list leaves the former one in
    // place. An empty list is accepted and removes the fallbacks.
    for (const std::string& family : families)
        if (!is_font_family_registered(fonts, family))
            return fail(TextError{TextError::Kind::Family, family});
    fonts.state().fallback_families = std::move(families);
    fonts.state().shapes.clear();
    return {};
}

bool is_font_family_registered(const FontRegistry& fonts, std::string_view family) {
    // Compares the main family name exactly, including case. A name that a face has only in
    // other_names is not found.
    return std::ranges::find(fonts.faces(), family, &FontFaceInfo::family) != fonts.faces().end();
}

}  // namespace stage
