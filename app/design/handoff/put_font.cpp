/*
 * Adds one font to the film unless the film has a font with the same bytes, which is then returned
 * with no changes. put_stage_font compares hashes first, and only for a new font do free_family
 * and choose_path look for a name and a path. The font goes in as one request: an import if its
 * file must be written, or a plain edit if the same file already lies in the project folder.
 */
#include <algorithm>

#include "base/json/member.h"
#include "design/handoff/film.h"
#include "design/handoff/handoff.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// With hash "3fa9c1d2...", a second "Foo" becomes "Foo 3fa9c1"; if that is taken too, the full
// hash is added.
std::string free_family(const Project& film, const std::string& family, const std::string& hash) {
    for (const std::string& name : {family, family + " " + hash.substr(0, 6)}) {
        if (std::ranges::find(film.fonts, name, &DocFont::family) == film.fonts.end()) return name;
    }
    return family + " " + hash;
}

// Picks a path that no other font has.
DesignResult<std::string> choose_path(const StageSession& session, const Project& film,
                                      const std::string& stem, const LoadedFont& font,
                                      const std::string& hash) {
    return unique_file_path("fonts/", file_stem_from_name(stem), font_extension(font.bytes),
                            [&](const std::string& path) {
                                // A listed path is taken whatever its file holds, since the caller
                                // has already looked for the same font in the film.
                                if (std::ranges::find(film.fonts, path, &DocFont::path) != film.fonts.end())
                                    return true;
                                // An unlisted file with the same bytes can be used again. One that
                                // can't be read has no hash, so its path is passed over.
                                return is_there(session.projects() / path) &&
                                       project_file_hash(session, path, AssetKind::Font) != hash;
                            });
}

}  // namespace

DesignResult<JsonValue> put_stage_font(App& app, StageSession& session, uint64_t base_revision,
                                       const FontSource& source) {
    const LoadedFont font = TRY(load_font(source, true));
    const std::string face = TRY(film_font_family(font.bytes, font.index));
    const SnapshotPtr film = TRY(film_at(session, base_revision));
    const std::string hash = digest_hex(sha256(font.bytes));
    const auto reply = [&](const DocFont& font, JsonValue revision, JsonValue changes, bool added,
                           bool copied) {
        // `fontFamily` is the name inside the font, while `family` is the film's name for it,
        // which may have hash digits added.
        return JsonValue::Object{{"family", font.family}, {"path", font.path},  {"fontFamily", face},
                                 {"revision", revision},  {"changes", changes}, {"added", added},
                                 {"copied", copied},      {"sameFile", true}};
    };
    for (const DocFont& known : film->document().fonts) {
        const bool is_same = project_file_hash(session, known.path, AssetKind::Font) == hash;
        if (is_same) return reply(known, base_revision, JsonValue::Array(), false, false);
    }

    const std::string stem = fs::path(font.file_name).stem();
    std::string path = TRY(choose_path(session, film->document(), stem.empty() ? face : stem, font, hash));
    const DocFont added = {free_family(film->document(), face, hash), std::move(path)};
    Request request = TRY(stage_command_request(
        "디자인 글꼴 넣기",
        JsonValue::Object{{"op", "add_font"}, {"family", added.family}, {"path", added.path}}));
    // Copies the request, because the import below may still need it.
    SessionRequest change = session_request::Edit{request};
    // choose_path accepts an existing file only if its bytes are the same, so a file found here
    // needs no copying.
    const bool copied = !is_there(session.projects() / added.path);
    if (copied) {
        auto file = TRY(stage_new_file(session, added.path, font.bytes));
        change = session_request::Import{std::move(request), std::move(file)};
    }
    const JsonValue done = TRY(stage_session_request(app, session, base_revision, std::move(change)));
    return reply(added, json_at(done, {"revision"}), json_at(done, {"changes"}), true, copied);
}

}  // namespace app
