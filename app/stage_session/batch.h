// Imports of many files together with their edits.
#pragma once

#include "base/json/record.h"
#include "stage_session/session.h"

namespace app {

constexpr uint64_t max_manifest_bytes = 64 << 20, max_batch_bytes = uint64_t(1) << 30;
// Allows far more edits than a tool does in one call, because a whole design is imported in a single undo
// step.
constexpr size_t max_batch_files = 256, max_import_commands = 16384;

// Returns the length of the manifest, which is in the first four bytes of the body, the lowest byte first.
uint64_t manifest_length(std::string_view body);

// Edits as JSON text, which is parsed later.
struct WrittenCommands {
    std::string text = "[]";
    size_t count = 0;
    bool operator==(const WrittenCommands&) const = default;
};
bool read_written_commands(stage::JsonReader& in, uint32_t node, WrittenCommands& commands);
void write_written_commands(stage::JsonWriter& out, const WrittenCommands& commands);
inline constexpr stage::JsonForm<WrittenCommands> written_commands_form =
    stage::custom_form<WrittenCommands, read_written_commands, write_written_commands>;

// Returns nothing if there are no edits.
ToolResult<std::optional<stage::Request>> read_batch_request(const WrittenCommands& commands,
                                                             const std::optional<std::string>& label,
                                                             std::optional<bool> snap = {});

struct NewFile {
    std::string path;  // as in documents
    std::string_view bytes;
};
// Writes the files beside their final places, under temporary names. Identical files are written once.
ToolResult<std::vector<BatchFile>> stage_files(const StageSession& session, const stage::Project& project,
                                               std::span<const NewFile> files);

}  // namespace app
