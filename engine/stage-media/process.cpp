#include "stage-media/process.h"

#include "base/message.h"
#include "base/unicode.h"

namespace stage {

ChildCommand make_ffmpeg_command(const Ffmpeg& ffmpeg) {
    ChildCommand command{ffmpeg.program};
    command.arguments = {"-hide_banner", "-nostdin", "-nostats", "-xerror"};
    // ffmpeg allocates each frame anew. By default the system takes such large memory back at once, and
    // clearing it for the next frame costs a tenth of an export.
    command.environment = {{"MALLOC_MMAP_THRESHOLD_", "1073741824"}, {"MALLOC_TRIM_THRESHOLD_", "1073741824"}};
    // A file on a dead drive would keep it waiting for ever.
    command.idle_limit = std::chrono::minutes(5);
    command.cancel = ffmpeg.cancel;
    return command;
}

MediaResult<void> finish_ffmpeg(ChildProcess process) {
    ChildExit exit = TRY(process.wait());
    if (exit.succeeded()) return {};
    return process_failure(
        fill("{}: {}", exit_status_text(exit.status), trim_white_space(to_utf8(exit.error_text))));
}

}  // namespace stage
