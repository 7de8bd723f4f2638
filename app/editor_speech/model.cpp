/*
 * Fetches the speech model, finds a recogniser and runs it. A download goes into a temporary file
 * in the model's folder and takes the model's name only after its size, its first bytes and the
 * end of the transfer were checked. Downloads run one at a time within the program, and callers
 * who waited for a successful one share its result. If the recogniser can't load the model, the
 * file is deleted, so that a new download can replace it.
 */
#include "editor_speech/model.h"

#include <algorithm>
#include <atomic>

#include "backend/http.h"
#include "backend/services.h"
#include "base/message.h"
#include "files/open_file.h"
#include "files/tool_error.h"
#include "system/run_tool.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr uint64_t progress_step = 4 << 20;
// The cast comes first because 2 << 30 doesn't fit into an int.
constexpr uint64_t max_model = uint64_t(2) << 30;  // four times the real one
constexpr std::string_view model_head = "lmgg";    // tells the model from the login page of a hotel

// The total is null as long as the server hasn't told the length.
void emit_model_progress(App& app, uint64_t downloaded, std::optional<uint64_t> total) {
    app.events.emit("video-model-progress", fill("{\"downloaded\":{},\"total\":{}}", downloaded,
                                                 total ? std::to_string(*total) : "null"));
}

// Removes downloads that were interrupted when the program ended. Each may take half a gigabyte.
void remove_unfinished(const fs::path& folder) {
    // A file that can't be deleted is skipped, since its error goes into a variable of its own.
    // Only an error while listing the folder ends the loop.
    std::error_code error;
    for (fs::directory_iterator file(folder, error), end; !error && file != end; file.increment(error)) {
        std::error_code ignored;
        if (file->path().filename().native().starts_with(temporary_prefix)) fs::remove(file->path(), ignored);
    }
}

Result<void, std::string> download(App& app, const fs::path& model) {
    std::error_code error;
    fs::create_directories(model.parent_path(), error);
    if (error) return fail(io_error_text(error));
    remove_unfinished(model.parent_path());
    // Created after the cleanup, which could otherwise remove it.
    auto file = TemporaryFile::create(model.parent_path());
    if (!file) return fail(io_error_text(file.error()));
    uint64_t size = 0, told = 0;
    bool is_too_large = false;
    std::string head;
    FileResult<void> written;
    const auto reply = send_http({.url = service_addresses().speech_model,
                                  .receive = [&](std::string_view piece, std::optional<uint64_t> length) {
                                      // The first piece may be shorter than the four bytes needed,
                                      // so the head is gathered across pieces. It may grow to
                                      // seven bytes, which is fine for a test of its beginning.
                                      if (head.size() < model_head.size())
                                          head += piece.substr(0, model_head.size());
                                      written = file->write(piece);
                                      size += piece.size();
                                      if (size - told > progress_step)
                                          emit_model_progress(app, told = size, length);
                                      // An announced length that is too large stops the transfer
                                      // at the first piece. Counting the bytes as well covers
                                      // servers that announce none.
                                      is_too_large = std::max(size, length.value_or(0)) > max_model;
                                      return written.has_value() && !is_too_large;
                                  }});
    // These two cases come before the reply, because there `receive` itself stopped the transfer
    // and the reply wouldn't tell the real cause.
    if (!written) return fail(io_error_text(written.error()));
    if (is_too_large) return fail(std::string("모델을 받지 못했어요: 파일이 2GB보다 커요"));
    if (!reply || !reply->is_good()) {
        return fail(fill("모델을 받지 못했어요: {}", reply ? reply->status_text() : reply.error()));
    }
    if (!reply->cut.empty()) return fail(fill("모델을 받다 끊겼어요: {}", reply->cut));
    if (!head.starts_with(model_head))
        return fail(std::string("모델을 받지 못했어요: 음성 인식 모델이 아니에요"));
    // Syncing before the move keeps a power cut from leaving the model's name on incomplete data.
    if (const auto done = file->sync(); !done) return fail(io_error_text(done.error()));
    if (const auto done = file->move_to(model, true); !done) return fail(io_error_text(done.error()));
    // The last step is usually below 4 MiB and wasn't reported yet, so this brings pages to 100%.
    emit_model_progress(app, size, size);
    return {};
}

// Finds the recogniser that comes with the package and suits this processor.
std::optional<fs::path> find_shipped_recogniser() {
    std::error_code error;
    const fs::path program = fs::read_symlink("/proc/self/exe", error).parent_path();
    // The highest level is tested first, since a processor with v4 also supports v3. For a program
    // in /usr/bin, the result lies in /usr/lib/stage.
    const char* name = __builtin_cpu_supports("x86-64-v4")   ? "whisper-cli-v4"
                       : __builtin_cpu_supports("x86-64-v3") ? "whisper-cli-v3"
                                                             : "whisper-cli";
    const fs::path file = (program / "../lib/stage" / name).lexically_normal();
    return fs::is_regular_file(file, error) ? std::optional(file) : std::nullopt;
}

}  // namespace

std::optional<fs::path> find_speech_recogniser() {
    if (auto own = find_tool_in_search_path({"whisper-cli", "whisper-cpp"})) return own;
    return find_shipped_recogniser();
}

Result<ChildRun, std::string> run_speech_recogniser(ChildCommand command, const fs::path& model) {
    // Its threads sleep while waiting for each other. Otherwise it takes ten times as long during an export.
    command.environment.push_back({"OMP_WAIT_POLICY", "passive"});
    auto run = run_tool(std::move(command), "음성 인식");
    // Other failures, such as an unreadable sound, leave the model in place, since fetching it
    // again takes long.
    if (run || !run.error().contains("failed to initialize whisper context")) return run;
    std::error_code ignored;
    fs::remove(model, ignored);
    return fail(std::string("음성 인식 모델이 망가져 있어 지웠어요. 다시 받아 주세요"));
}

Result<fs::path, std::string> whisper_model_path() {
    return TRY(app_data_dir()) / "models" / "ggml-large-v3-turbo-q5_0.bin";
}

Result<void, std::string> download_speech_model(App& app) {
    static std::mutex turn;
    static std::atomic<uint64_t> finished = 0;
    // Read before waiting for the lock. If A and B both read 0 and A succeeds, B then finds 1 and
    // returns without a download. If A fails, the count stays 0 and B tries for itself.
    const uint64_t before = finished;
    std::lock_guard guard(turn);
    if (finished != before) return {};
    TRY(download(app, TRY(whisper_model_path())));
    ++finished;
    return {};
}

}  // namespace app
