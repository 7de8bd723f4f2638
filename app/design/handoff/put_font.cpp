#include <algorithm>

#include "design/handoff/film.h"
#include "design/handoff/handoff.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

std::string free_family(const Project& film, const std::string& family, const std::string& hash) {
    for (const std::string& name : {family, family + " " + hash.substr(0, 6)}) {
        if (std::ranges::find(film.fonts, name, &DocFont::family) == film.fonts.end()) return name;
    }
    return family + " " + hash;
}

// Gives the reply of the film, and whether a file was written.
DesignResult<JsonValue> add_font(App& app, StageSession& session, uint64_t revision, const std::string& family,
                                 const std::string& path, const std::string& bytes, bool copy) {
    Request request = TRY(stage_command_request(
        "디자인 글꼴 넣기", JsonValue::Object{{"op", "add_font"}, {"family", family}, {"path", path}}));
    if (!copy) return TRY(stage_session_request(app, session, revision, session_request::Edit{std::move(request)}));
    StagedFile file = TRY(stage_new_file(session, path, bytes));
    return TRY(stage_session_request(app, session, revision,
                                     session_request::Import{std::move(request), std::move(file)}));
}

}  // namespace

DesignResult<JsonValue> put_stage_font(App& app, StageSession& session, uint64_t base_revision,
                                       const FontSource& source) {
    const LoadedFont font = TRY(load_font(source, true));
    const std::string face = TRY(film_font_family(font.bytes, font.index));
    const SnapshotPtr film = TRY(film_at(session, base_revision));
    const std::string hash = digest_hex(sha256(font.bytes));
    const auto hash_at = [&](const std::string& path) { return project_file_hash(session, path, AssetKind::Font); };

    JsonValue::Object reply = {{"fontFamily", face}, {"sameFile", true}};
    for (const DocFont& known : film->document().fonts) {
        if (hash_at(known.path) != hash) continue;
        reply["family"] = known.family, reply["path"] = known.path;
        reply["revision"] = base_revision, reply["changes"] = JsonValue::Array();
        reply["added"] = false, reply["copied"] = false;
        return reply;
    }
    const std::string stem = fs::path(font.file_name).stem();
    const std::string path = TRY(unique_file_path(
        "fonts/", file_stem_from_name(stem.empty() ? face : stem), font_extension(font.bytes), [&](const std::string& path) {
            const bool is_used = std::ranges::find(film->document().fonts, path, &DocFont::path) != film->document().fonts.end();
            return is_used || (is_there(session.projects() / path) && hash_at(path) != hash);
        }));
    const bool copy = !is_there(session.projects() / path);
    const std::string family = free_family(film->document(), face, hash);
    const JsonValue done = TRY(add_font(app, session, base_revision, family, path, font.bytes, copy));
    reply["family"] = family, reply["path"] = path;
    for (const char* name : {"revision", "changes"}) reply[name] = done.find(name) ? *done.find(name) : JsonValue();
    reply["added"] = true, reply["copied"] = copy;
    return reply;
}

}  // namespace app
