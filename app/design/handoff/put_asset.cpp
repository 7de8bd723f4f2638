/*
 * Adds a PNG to the film as new media, or points existing media at it. put_stage_asset checks the
 * picture and the node ID, finds the media to replace, and returns early if its file already has
 * the same bytes. Otherwise it picks an unused path and sends the file and its command as one
 * import. A replaced picture's file isn't overwritten: the media keeps its ID and gets a new path.
 * The path contains the node's ID, which is how a later call finds the picture of the same node.
 */
#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/ascii.h"
#include "design/handoff/film.h"
#include "design/handoff/handoff.h"
#include "design/store/asset_kind.h"

namespace app {

using namespace stage;

namespace {

// Node IDs may contain any character, but file names may not.
std::string sanitize_node_id(std::string_view id) {
    constexpr std::string_view digits = "0123456789ABCDEF";
    constexpr size_t max_length = 80;
    std::string clean;
    for (const char c : id) {
        // Any other byte becomes an underscore and two hex digits: a space gives _20. The casts
        // matter where char is signed, since bytes from 0x80 up would give a negative index.
        if (is_ascii_word(c))
            clean += c;
        else
            clean += {'_', digits[uint8_t(c) >> 4], digits[uint8_t(c) & 15]};
    }
    // Hashes the raw ID, so the same node gets the same 25 characters each time and find_target
    // can still match them.
    return clean.size() <= max_length ? clean : "h" + digest_hex(sha256(id)).substr(0, 24);
}

// Finds the picture to replace, or nothing if it is a new one.
DesignResult<const DocMedia*> find_target(const Project& film, const PutStageAsset& args) {
    // A media ID decides alone; `replace` and the node ID are then not looked at.
    if (args.media_id) {
        const auto media = std::ranges::find(film.media, *args.media_id, &DocMedia::id);
        if (media == film.media.end()) {
            return fail(
                DesignError("not_found", fill("영상 편집기 문서에 미디어 {}가 없습니다.", *args.media_id)));
        }
        if (media->kind != MediaKind::Image)
            return fail(DesignError("bad_args", "그림 미디어만 바꿀 수 있습니다."));
        // Points into the film, so the caller must hold the snapshot for as long as it uses the
        // result.
        return &*media;
    }
    if (!args.replace) return nullptr;
    if (!args.node_id) return fail(DesignError("bad_args", "교체 모드에는 nodeId나 mediaId가 필요합니다."));
    // The hyphen at the end keeps node "a" from matching the pictures of node "ab".
    const std::string begin = "assets/design-" + sanitize_node_id(*args.node_id) + "-";
    const DocMedia* last = nullptr;
    for (const DocMedia& media : film.media) {
        if (media.kind == MediaKind::Image && media.path.starts_with(begin) && media.path.ends_with(".png"))
            last = &media;
    }
    // The last match in the film's order wins. Null isn't an error: the picture is then added as a
    // new one.
    return last;
}

DesignResult<std::string> choose_path(const StageSession& session, const Project& film,
                                      const PutStageAsset& args) {
    const std::string start = args.node_id ? "design-" + sanitize_node_id(*args.node_id) + "-" : "";
    return unique_file_path(
        "assets/", start + file_stem_from_name(args.name), ".png", [&](const std::string& path) {
            // A path counts as taken if the film lists it, even when its file is gone, and also if
            // a file lies there that the film doesn't list.
            return std::ranges::find(film.media, path, &DocMedia::path) != film.media.end() ||
                   is_there(session.projects() / path);
        });
}

// Reads the ID from the changes of the step, because the film may have changed again since.
DesignResult<std::string> added_media(const JsonValue& changes) {
    for (const JsonValue& change : list_at(changes, {})) {
        // The step has a single add_media command, so the first media created is the one sought.
        const bool is_it = text_at(change, {"op"}) == "created" && text_at(change, {"field"}) == "media";
        if (is_it) return std::string(text_at(change, {"target"}));
    }
    return fail(DesignError("stage", "넣은 미디어의 ID를 찾지 못했습니다."));
}

}  // namespace

DesignResult<JsonValue> put_stage_asset(App& app, StageSession& session, const PutStageAsset& args,
                                        std::string_view png) {
    const auto size = png_size(png);
    if (!size) return fail(DesignError("invalid_image", "영상 편집기로 보내는 그림은 PNG여야 합니다."));
    if (args.node_id && (args.node_id->empty() || args.node_id->size() > 512)) {
        return fail(DesignError("bad_args", "nodeId가 비었거나 너무 깁니다."));
    }
    const SnapshotPtr film = TRY(film_at(session, args.base_revision));
    const DocMedia* target = TRY(find_target(film->document(), args));
    const auto reply = [&](const std::string& media, const std::string& path, JsonValue revision,
                           JsonValue changes, bool is_same) {
        return JsonValue::Object{{"mediaId", media},     {"path", path},
                                 {"revision", revision}, {"changes", changes},
                                 {"unchanged", is_same}, {"replaced", target && !is_same},
                                 {"width", (*size)[0]},  {"height", (*size)[1]}};
    };
    // If the old file can't be read there is no hash to match, so the picture is replaced.
    if (target && project_file_hash(session, target->path, AssetKind::Image) == digest_hex(sha256(png))) {
        return reply(target->id, target->path, args.base_revision, JsonValue::Array(), true);
    }
    const std::string path = TRY(choose_path(session, film->document(), args));
    const JsonValue command =
        target ? JsonValue::Object{{"op", "set_media_path"}, {"media", target->id}, {"path", path}}
               : JsonValue::Object{{"op", "add_media"}, {"kind", "image"}, {"path", path}};
    Request request = TRY(stage_command_request(target ? "디자인 그림 바꾸기" : "디자인 그림 넣기", command));
    StagedFile file = TRY(stage_new_file(session, path, png));
    const JsonValue done = TRY(stage_session_request(
        app, session, args.base_revision, session_request::Import{std::move(request), std::move(file)}));
    const JsonValue& changes = json_at(done, {"changes"});
    const std::string media = target ? target->id : TRY(added_media(changes));
    return reply(media, path, json_at(done, {"revision"}), changes, false);
}

}  // namespace app
