/*
 * Moves staged files to their final names and records them in PlacedFiles, so that they can be
 * removed if a later step fails. place_batch() accepts an existing target only if its content has
 * the same digest, and doesn't record it, since this request didn't add it.
 */
#include "stage_session/imports.h"

#include "files/project_files.h"

namespace app {

using namespace stage;

namespace {

ToolResult<void> move_to_place(StagedFile& file, PlacedFiles& placed, std::string_view hint) {
    if (auto moved = file.file.move_to(file.target); !moved) {
        return fail(tool_error("copy_failed", io_error_text(moved.error()), hint));
    }
    // Recorded only after the move has succeeded. Otherwise a failed request would delete a file
    // that was there before.
    placed.add(file.target);
    return {};
}

bool is_same_file(const BatchFile& file) {
    auto there = open_project_file_nofollow(file.staged.target);
    // A file that can't be opened or read counts as different, so place_batch() refuses it.
    if (!there || !*there) return false;
    Sha256 digest;
    auto read = read_pieces(**there, [&](std::string_view piece) { digest.add(piece); });
    return read && digest.finish() == file.digest;
}

}  // namespace

ToolResult<void> place_file(StagedFile& file, PlacedFiles& placed) {
    return move_to_place(file, placed, "이름이 겹치면 name에 같은 확장자의 새 이름을 주세요.");
}

ToolResult<JsonValue::Array> place_batch(std::vector<BatchFile> files, PlacedFiles& placed) {
    JsonValue::Array told;
    for (BatchFile& file : files) {
        // Asked before the move, because afterwards the target exists in either case.
        const bool is_new = !is_there(file.staged.target);
        if (is_new) {
            TRY(move_to_place(file.staged, placed, "같은 이름의 파일이 생겼다면 새 이름으로 다시 보내세요."));
        } else if (!is_same_file(file)) {
            return fail(tool_error("file_exists", file.path + "에 내용이 다른 파일이 이미 있습니다.",
                                   "파일을 덮어쓰지 않습니다. 내용 해시를 넣은 새 이름을 쓰세요."));
        }
        file.info["path"] = file.path;
        file.info["sha256"] = digest_hex(file.digest);
        file.info["created"] = is_new;
        told.push_back(std::move(file.info));
    }
    return told;
}

}  // namespace app
