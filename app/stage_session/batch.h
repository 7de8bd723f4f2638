// What all senders of many files with their edits share.
#pragma once

#include "base/json/record.h"
#include "stage_session/session.h"

namespace app {

constexpr uint64_t max_manifest_bytes = 64 << 20, max_batch_bytes = uint64_t(1) << 30;
// Far more edits than a tool takes in one call: a whole design comes at once, and is one undo step.
constexpr size_t max_batch_files = 256, max_import_commands = 16384;

// Such a body begins with the length of its manifest, the lowest of four bytes first.
uint64_t manifest_length(std::string_view body);

// Edits as they are written: their own reader reads them.
struct WrittenCommands {
    std::string text = "[]";
    size_t count = 0;
    bool operator==(const WrittenCommands&) const = default;
};
bool read_written_commands(stage::JsonReader& in, uint32_t node, WrittenCommands& commands);
void write_written_commands(stage::JsonWriter& out, const WrittenCommands& commands);
inline constexpr stage::JsonForm<WrittenCommands> written_commands_form =
    stage::custom_form<WrittenCommands, read_written_commands, write_written_commands>;

// None when there are no edits.
ToolResult<std::optional<stage::Request>> read_batch_request(const WrittenCommands& commands,
                                                             const std::optional<std::string>& label,
                                                             std::optional<bool> snap = {});

struct NewFile {
    std::string path;  // as documents name it
    std::string_view bytes;
};
// Puts them beside their places, under temporary names. One that comes twice counts once.
ToolResult<std::vector<BatchFile>> stage_files(const StageSession& session, const stage::Project& project,
                                               std::span<const NewFile> files);

}  // namespace app
