/*
 * Works out which alias and path each requested font would get in the film. The plan starts with
 * the fonts that the film lists and grows with each new one, so later requests in the same call
 * see the names and hashes that earlier ones took. Fonts are matched by the SHA-256 of their
 * bytes, so asking twice for one font gives the same entry. A font that fails becomes an error
 * entry and doesn't end the call; a refused base revision does.
 */
#include <algorithm>
#include <set>

#include "base/text/unicode.h"
#include "design/handoff/film.h"
#include "design/handoff/handoff.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// A font that the film has or will get.
struct KnownFont {
    std::string alias, path;
    std::optional<std::string> hash;  // empty if its file can't be read
};

struct Plan {
    std::vector<KnownFont> fonts;  // the film's own first
    // Aliases already taken. Update it together with `fonts`, or choose_alias could give one name
    // to two files.
    std::set<std::string> names;
};

Plan begin_plan(const StageSession& session, const Project& film) {
    Plan plan;
    for (const DocFont& font : film.fonts) {
        plan.fonts.push_back(
            {font.family, font.path, project_file_hash(session, font.path, AssetKind::Font)});
        plan.names.insert(font.family);
    }
    return plan;
}

bool is_regular(std::string_view style) {
    return style.empty() || lower_case(style) == "regular";
}

// Returns the family's own name, or a longer one if another file already uses it.
std::string choose_alias(const Plan& plan, const std::string& family, std::string_view style,
                         const std::string& hash) {
    // Tried in order. Family "Foo", style "Bold" and hash "3fa9c1d2..." give "Foo", "Foo Bold" and
    // "Foo 3fa9c1"; the full hash is left if each of them is taken.
    std::vector<std::string> names = {family};
    if (!is_regular(style)) names.push_back(family + " " + std::string(style));
    names.push_back(family + " " + hash.substr(0, 6));
    for (std::string& name : names) {
        if (!plan.names.contains(name)) return std::move(name);
    }
    return family + " " + hash;
}

DesignResult<JsonValue> plan_font(Plan& plan, const FontSourceArg& arg, const LoadedFont& font) {
    const std::string family = TRY(film_font_family(font.bytes));
    const std::string hash = digest_hex(sha256(font.bytes));
    // Entries without a hash can't match, since the value sought always has one.
    auto known = std::ranges::find(plan.fonts, std::optional(hash), &KnownFont::hash);
    const bool is_new = known == plan.fonts.end();
    if (is_new) {
        const std::string stem = fs::path(font.file_name).stem();
        std::string path =
            "fonts/" + file_stem_from_name(stem.empty() ? family : stem) + "-" + hash.substr(0, 8);
        path += font_extension(font.bytes);
        const std::string style = arg.style.value_or("");
        const std::string alias = choose_alias(plan, family, trim_white_space(style), hash);
        plan.names.insert(alias);
        // Inserting may move the elements, so `known` must take the iterator that insert returns.
        known = plan.fonts.insert(plan.fonts.end(), {alias, std::move(path), hash});
    }
    return JsonValue::Object{{"add", is_new},  {"alias", known->alias}, {"family", family}, {"file", is_new},
                             {"key", arg.key}, {"path", known->path},   {"sameFile", true}};
}

JsonValue failed(const FontSourceArg& arg, const DesignError& error) {
    return JsonValue::Object{{"error", error.json()}, {"key", arg.key}};
}

}  // namespace

DesignResult<JsonValue> plan_stage_fonts(const StageSession& session, uint64_t base_revision,
                                         const std::vector<FontSourceArg>& args) {
    const SnapshotPtr film = TRY(film_at(session, base_revision));
    Plan plan = begin_plan(session, film->document());
    JsonValue::Array planned, unresolved;
    for (const FontSourceArg& arg : args) {
        const auto font = load_font({arg.font_id, arg.bundled});
        if (!font) {
            unresolved.push_back(failed(arg, font.error()));
            continue;
        }
        auto entry = plan_font(plan, arg, *font);
        planned.push_back(entry ? *std::move(entry) : failed(arg, entry.error()));
    }
    // Fonts that didn't load go last, so the order can differ from the request's; `key` tells
    // which entry answers which request.
    planned.insert(planned.end(), unresolved.begin(), unresolved.end());
    return JsonValue::Object{{"fonts", std::move(planned)}, {"revision", film->revision}};
}

}  // namespace app
