#include "stage_studio/render_queue.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "files/project_files.h"
#include "html_movies/export.h"
#include "stage_bridge/bridge.h"
#include "stage_output/options.h"
#include "stage_session/film_files.h"
#include "stage_studio/export_folder.h"
#include "system/workers.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr size_t max_active_exports = 4, max_export_history = 32;

std::shared_ptr<StageOutputStatus> new_status(const StageOutputJob& job) {
    const StageOutputSettings& settings = job.settings;
    auto status = std::make_shared<StageOutputStatus>();
    status->revision = job.snapshot->revision;
    status->name = settings.name;
    status->format = settings.format;
    status->folder = job.folder;
    status->bitrate = settings.bitrate();
    status->crf = settings.crf;
    status->audio = settings.audio;
    status->first_frame = settings.first_frame;
    status->frames = settings.end_frame - settings.first_frame;
    status->duration = time_of_frame(job.snapshot->document().fps, status->frames);
    status->width = settings.width, status->height = settings.height;
    return status;
}

// If the job is destroyed here, it counts as failed unless it was cancelled.
void prepare_and_queue(App& app, std::shared_ptr<StageOutputJob> job) {
    if (job->cancelled()) return;
    const auto prepared = job->prepare ? job->prepare(*job) : Result<void, std::string>();
    {
        std::lock_guard guard(job->status->lock);
        job->status->preparing = false;
    }
    if (!prepared) return job->fail(prepared.error());
    if (job->cancelled() || queue_stage_output(app, std::move(job))) return;
    std::fputs("[stage2] 출력 작업 전달 실패: 무대 그리기 스레드가 멈췄다\n", stderr);
}

}  // namespace

std::shared_ptr<RenderQueue> render_queue(App& app) {
    app.state.manage(std::make_shared<RenderQueue>());  // does nothing if there is one already
    return app.state.find<RenderQueue>();
}

bool RenderQueue::is_active() {
    std::lock_guard guard(lock_);
    return std::ranges::any_of(jobs_, [](const Entry& entry) {
        std::lock_guard status_guard(entry.status->lock);
        return entry.status->is_active();
    });
}

ToolResult<JsonValue> RenderQueue::add(App& app, std::shared_ptr<StageOutputJob> job) {
    std::lock_guard guard(lock_);
    size_t active = 0;
    for (const Entry& entry : jobs_) {
        std::lock_guard status_guard(entry.status->lock);
        if (!entry.status->is_active()) continue;
        ++active;
        if (entry.status->name == job->settings.name && is_same_folder(entry.status->folder, job->folder)) {
            return fail(shape_error("같은 이름의 출력이 진행 중입니다."));
        }
    }
    if (active >= max_active_exports) {
        return fail(tool_error("queue_full", "한 번에 4개까지 출력할 수 있습니다.",
                               "stage_render_status에서 완료를 확인한 후 요청하세요."));
    }
    if (jobs_.size() >= max_export_history) {
        jobs_.erase(std::ranges::find_if(jobs_, [](const Entry& entry) {
            std::lock_guard status_guard(entry.status->lock);
            return !entry.status->is_active();
        }));
    }
    const std::shared_ptr<StageOutputStatus> status = job->status = new_status(*job);
    status->job_id = jobs_.empty() ? 1 : jobs_.back().status->job_id + 1;
    jobs_.push_back({status, job->cancel});
    unprepared_.push_back(std::move(job));
    if (!std::exchange(preparing_, true))
        run_on_worker([queue = render_queue(app), &app] { queue->prepare_waiting(app); });
    return output_status_json(*status);
}

void RenderQueue::prepare_waiting(App& app) {
    for (;;) {
        std::shared_ptr<StageOutputJob> job;
        {
            std::lock_guard guard(lock_);
            preparing_ = !unprepared_.empty();
            if (!preparing_) return;
            job = std::move(unprepared_.front());
            unprepared_.pop_front();
        }
        prepare_and_queue(app, std::move(job));
    }
}

std::optional<RenderQueue::Entry> RenderQueue::find(uint64_t job_id) {
    std::lock_guard guard(lock_);
    const auto at = std::ranges::find(jobs_, job_id, [](const Entry& entry) { return entry.status->job_id; });
    return at == jobs_.end() ? std::nullopt : std::optional(*at);
}

JsonValue RenderQueue::list() {
    std::lock_guard guard(lock_);
    JsonValue::Array array;
    for (const Entry& entry : jobs_) array.push_back(output_status_json(*entry.status));
    return array;
}

void RenderQueue::cancel_all() {
    std::lock_guard guard(lock_);
    for (const Entry& entry : jobs_) {
        std::lock_guard status_guard(entry.status->lock);
        cancel_output(*entry.status, *entry.cancel);
    }
}

// ---- Tools

ToolResult<void> check_project_files(const fs::path& projects, const Project& project) {
    for (const auto& [path, kind] : film_files(project))
        if (auto file = resolve_project_asset_path(projects, path, kind); !file)
            return fail(about_file(path, std::move(file.error())));
    return {};
}

namespace {

// A size of another shape than the film's stretches the picture, which agents seldom want.
bool is_stretched(const JsonValue& size, const Project& film) {
    const double width = *size.find("width")->number() * film.height,
                 height = *size.find("height")->number() * film.width;
    return std::abs(width - height) > 0.01 * height;
}

ToolResult<JsonValue> queue_render(ToolCall& call) {
    const SnapshotPtr film = call.session.snapshot();
    JsonValue job = TRY(stage_render(call.app, call.session, call.args));
    if (is_stretched(*job.find("size"), film->document())) {
        (*job.get<JsonValue::Object>())["hint"] =
            "크기의 비율이 영상과 달라 그림이 늘어납니다. 원하지 않으면 취소하고, 영상의 크기는 "
            "set_project로 바꾸세요.";
    }
    return job;
}

ToolResult<std::optional<RenderQueue::Entry>> find_job(ToolCall& call) {
    for (const auto& [key, value] : call.args) {
        if (key != "job_id") return fail(shape_error("job_id만 지정할 수 있습니다."));
    }
    const JsonValue* job_id = call.arg("job_id");
    if (!job_id) return std::nullopt;
    const uint64_t* number = job_id->get<uint64_t>();
    if (!number || *number == 0) return fail(shape_error("job_id는 양의 정수입니다."));
    if (auto entry = render_queue(call.app)->find(*number)) return entry;
    return fail(shape_error("stage_render_status에서 작업 번호를 확인하세요."));
}

ToolResult<JsonValue> render_status(ToolCall& call) {
    if (const auto entry = TRY(find_job(call))) return output_status_json(*entry->status);
    return JsonValue::Object{{"connected", call.app.state.find<StageBridge>() != nullptr},
                             {"jobs", render_queue(call.app)->list()},
                             {"presets", render_presets_json()}};
}

ToolResult<JsonValue> render_cancel(ToolCall& call) {
    const auto entry = TRY(find_job(call));
    if (!entry) return fail(shape_error("취소할 job_id가 필요합니다."));
    {
        std::lock_guard guard(entry->status->lock);
        cancel_output(*entry->status, *entry->cancel);
    }
    return output_status_json(*entry->status);
}

constexpr ToolRow tools[] = {
    {.name = "stage_render", .checks_keys = false, .run = queue_render},
    {.name = "stage_render_status", .checks_keys = false, .run = render_status},
    {.name = "stage_render_cancel", .checks_keys = false, .run = render_cancel},
};

}  // namespace

const std::span<const ToolRow> stage_render_tools = tools;

ToolResult<JsonValue> stage_render(App& app, const StageSession& session, const JsonValue& args,
                                   std::optional<fs::path> folder) {
    const RenderOptions options = TRY(read_render_options(args));
    auto job = std::make_shared<StageOutputJob>();
    job->snapshot = session.snapshot();
    if (options.base_revision != job->snapshot->revision) {
        return fail(tool_error("stale_revision", "출력할 문서의 개정이 달라졌습니다.",
                               "stage_summary의 최신 개정을 확인하세요."));
    }
    if (!app.state.find<StageBridge>()) {
        return fail(
            tool_error("renderer_unavailable", "뷰어의 MP4 출력 스레드가 아직 연결되지 않았습니다.",
                       "stage_save 후 stage-cli render를 쓰세요. stage_render_status의 connected가 true이면 "
                       "앱에서 출력할 수 있습니다."));
    }
    const Project& project = job->snapshot->document();
    job->settings = TRY(check_render_options(options, project));
    if (options.soundtrack) {
        TRY(resolve_project_asset_path(session.projects(), *options.soundtrack, AssetKind::Audio));
    }
    TRY(check_project_files(session.projects(), project));  // including those outside of the exported range
    job->folder = folder ? *std::move(folder) : TRY(stage_project_write_path(session.projects(), "exports"));
    std::error_code error;
    if (fs::exists(fs::symlink_status(job->folder / options.name, error))) {
        return fail(shape_error("이미 있는 출력 이름입니다. 새 이름을 지정하세요."));
    }
    job->prepare = [&app](StageOutputJob& prepared) { return prepare_html_for_export(app, prepared); };
    return render_queue(app)->add(app, std::move(job));
}

// Exports are cancelled when the program quits, so their files are removed while pages save.
const FolderLife stage_studio_life = {
    .exports = [](App& app) { return render_queue(app)->is_active(); },
    .quitting = [](App& app) { render_queue(app)->cancel_all(); },
};

}  // namespace app
