/*
 * Answers the commands that list fonts and deliver their bytes. The json_record functions say how
 * the catalog's types and the commands' arguments appear in JSON. The handlers look fonts up in
 * the shared catalog, or load those that come with the program, and return data or a refusal. The
 * table of rows at the end ties each handler to the name it is called by.
 */
#include "design/fonts/commands.h"

#include "design/fonts/font_bytes.h"
#include "design/fonts/page_fonts.h"
#include "design/store/row.h"

namespace app {

using namespace stage;

// The pointer parameter only selects the overload for a type, and its value isn't used. The member
// `initial` appears as "default" in JSON, a word that C++ reserves.
constexpr auto json_record(CatalogAxis*) {
    return json_members("CatalogAxis", json_member<&CatalogAxis::tag>("tag", Required),
                        json_member<&CatalogAxis::name>("name", Sparse),
                        json_member<&CatalogAxis::min>("min", Required),
                        json_member<&CatalogAxis::max>("max", Required),
                        json_member<&CatalogAxis::initial>("default", Required),
                        json_member<&CatalogAxis::hidden>("hidden", Required));
}

// If an axis is repeated, its last value counts, as it does when read_axes() fills the same map
// from a font file.
constexpr JsonForm<NameMap<float>> coordinates_form = map_of<json_form<float>, JsonRepeat::KeepLast>("a map");
constexpr auto json_record(CatalogInstance*) {
    return json_members("CatalogInstance", json_member<&CatalogInstance::name>("name", Required),
                        json_member<&CatalogInstance::coordinates>("coordinates", Required, coordinates_form),
                        json_member<&CatalogInstance::postscript_name>("postscriptName", Sparse));
}

// A page can pass the `id` or the `path` it gets here back to design_font_bytes.
constexpr auto json_record(FontCatalogEntry*) {
    return json_members("FontCatalogEntry", json_member<&FontCatalogEntry::id>("id", Required),
                        json_member<&FontCatalogEntry::family>("family", Required),
                        json_member<&FontCatalogEntry::localized_family>("localizedFamily", Sparse),
                        json_member<&FontCatalogEntry::style>("style", Required),
                        json_member<&FontCatalogEntry::weight>("weight", Required),
                        json_member<&FontCatalogEntry::italic>("italic", Required),
                        json_member<&FontCatalogEntry::slant>("slant", Required),
                        json_member<&FontCatalogEntry::stretch>("stretch", Required),
                        json_member<&FontCatalogEntry::axes>("axes", Required),
                        json_member<&FontCatalogEntry::instances>("instances", Required),
                        json_member<&FontCatalogEntry::path>("path", Required),
                        json_member<&FontCatalogEntry::index>("index", Required),
                        json_member<&FontCatalogEntry::postscript_name>("postscriptName", Sparse),
                        json_member<&FontCatalogEntry::color>("color", Required));
}

namespace {

// False answers from the stored catalog, while true searches the folders and reads the font files
// again.
struct FontListArgs {
    bool refresh = false;
};
constexpr auto json_record(FontListArgs*) {
    return json_members("FontListArgs", json_member<&FontListArgs::refresh>("refresh", Always));
}

// `font` is an ID or a path, as find_catalog_font() takes it. Without `face_only` a collection
// arrives with all its faces, and the entry's index tells which one was meant.
struct FontBytesArgs {
    std::string font;
    bool face_only = false;
};
constexpr auto json_record(FontBytesArgs*) {
    return json_members("FontBytesArgs", json_member<&FontBytesArgs::font>("font", Required),
                        json_member<&FontBytesArgs::face_only>("faceOnly", Always));
}

Answer<std::vector<FontCatalogEntry>> design_fonts_list(Caller&, const FontListArgs& args) {
    // The stored catalog is shared and const, so the answer gets its own copy of the list.
    return font_catalog(args.refresh)->entries;
}

Answer<PageBytes> design_font_bytes(Caller&, const FontBytesArgs& args) {
    // This pointer must live to the end of the function: `font` points into the catalog, and a
    // refresh on another thread may replace the stored one meanwhile.
    const FontCatalogPtr catalog = font_catalog();
    const FontCatalogEntry* font = find_catalog_font(*catalog, args.font);
    if (!font) return fail(Refusal(unknown_font_error("id나 path")));
    std::string file = TRY(read_font_file(*font));
    if (!args.face_only) return PageBytes{.head = std::move(file)};
    // The index is the face's position in its file, as read_font_file_faces() counted it, and not
    // its position in the catalog.
    auto face = extract_collection_face(file, font->index);
    if (face) return PageBytes{.head = *std::move(face)};
    return fail(Refusal(DesignError("invalid_font", "글꼴 컬렉션에서 글꼴을 떼어 내지 못했습니다.")));
}

// Returns a font that comes with the program, unpacked: all of it, or only what `text` needs.
Answer<PageBytes> design_page_font(Caller&, const std::string& font, const std::optional<std::string>& text) {
    const auto whole = TRY(load_page_font(font));
    // Only a missing text asks for the whole font. An empty text is still a text and goes to
    // cut_font().
    std::string bytes = text ? TRY(cut_font(*whole, *text)) : *whole;
    return PageBytes{.head = std::move(bytes)};
}

Answer<std::vector<std::string>> editor_fonts(Caller&) {
    // The temporary pointer keeps the catalog alive until the names are complete, and they are
    // strings of their own.
    return font_families(*font_catalog());
}

// Pages call commands by these strings, so renaming one breaks its callers. design_page_font takes
// plain parameters instead of a struct with a json_record, so its row has to name them, in the
// order of the handler's parameters.
constexpr CommandRow rows[] = {
    row<editor_fonts>("editor_fonts"),
    design_row<design_fonts_list>("design_fonts_list"),
    design_row<design_font_bytes>("design_font_bytes"),
    row<design_page_font, "font", "text">("design_page_font", Thread::Worker, pages | render_window),
};

}  // namespace

// The declaration in the header makes this constant visible to other files, since a const at
// namespace scope is otherwise local to its own. The span only refers to the rows, which live as
// long as the program.
const std::span<const CommandRow> design_font_commands = rows;

}  // namespace app
