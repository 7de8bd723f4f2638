/*
 * Answers the requests that pages make for exports and still pictures. Exports are checked up
 * front, then handed to the app's render queue, which the list, cancel, clear and reveal handlers
 * also work on. Stills bypass that queue: the handler builds a StillQuestion, has render_stills
 * draw it, encodes the pixels, and returns them or writes them to disk before it answers.
 * Arguments and results travel as JSON records described by the json_record functions, and the
 * table at the end makes the handlers reachable by name.
 */
#include "editor_render/commands.h"

#include "base/message.h"
#include "base/parallel.h"
#include "base/text/ascii.h"
#include "base/text/base64.h"
#include "composition/limits.h"
#include "editor_render/job.h"
#include "editor_render/queue.h"
#include "editor_render/sound.h"
#include "editor_render/stills.h"
#include "files/open_file.h"
#include "files/tool_error.h"
#include "platform/platform.h"
#include "stage-media/still/encode.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// ---- Films

// Checks the files before the export is queued.
RenderResult check_sources(const RenderSpec& spec) {
    // Errors found here reach the page at once rather than as a failed job later. The job repeats
    // the source check when it runs, as files can change while it waits.
    TRY(check_output_not_source(spec));
    const fs::path cover = spec.cover_path();
    // An existing cover file matters only when the cover is also saved on its own and overwriting
    // wasn't agreed to.
    if (spec.has_cover() && spec.cover_file && !spec.cover_overwrite && is_there(cover))
        return fail(fill("표지를 저장할 자리에 이미 파일이 있어요: {}", cover.native()));
    // A GIF has no sound, so its clips needn't be found.
    if (spec.format == "gif") return {};
    const auto clips = TRY(resolve_sound_sources(spec.audio));
    if (spec.format == "audio" && clips.empty()) return fail(std::string(no_sound_text));
    return {};
}

Answer<RenderJob> editor_render_enqueue(Caller& caller, const RenderSpec& spec) {
    TRY(check_render_spec(spec));
    std::error_code error;
    // The folder must exist before the export runs, since its temporary files are put next to the
    // destination. The spec is checked first, so one refused there creates no folders.
    fs::create_directories(fs::path(spec.output_path).parent_path(), error);
    if (error) return fail(Refusal(io_error_text(error)));
    TRY(check_sources(spec));
    return editor_render_queue(caller.app)->add(spec);
}

Answer<std::vector<RenderJob>> editor_render_list(Caller& caller) {
    return editor_render_queue(caller.app)->list();
}

Answer<void> editor_render_cancel(Caller& caller, const std::string& id) {
    editor_render_queue(caller.app)->cancel(id);
    return {};
}

Answer<void> editor_render_clear(Caller& caller) {
    editor_render_queue(caller.app)->clear_finished();
    return {};
}

Answer<void> editor_render_reveal(Caller& caller, const std::string& id) {
    const RenderEntryPtr entry = editor_render_queue(caller.app)->find(id);
    // An unknown id and an export that hasn't finished get the same answer. The file isn't looked
    // for until the state is "done", because place_film gives it its name only near the end.
    if (!entry || entry->job().state != "done") return fail(Refusal("목록에 없는 작업이에요"));
    if (!is_there(entry->path)) return fail(Refusal("파일이 옮겨졌거나 지워졌어요"));
    TRY(caller.find<Platform>()->reveal(entry->path));
    return {};
}

Answer<bool> editor_render_supported(Caller&) {
    return true;
}

// ---- Stills

struct StillsArgs {
    JsonValue scene;
    std::vector<uint32_t> frames;
    uint32_t width = 0, height = 0, max_size = 0;
    std::optional<OpticsSpec> optics;
};
constexpr auto json_record(StillsArgs*) {
    return json_members("StillsArgs", json_member<&StillsArgs::scene>("scene", Required),
                        json_member<&StillsArgs::frames>("frames", Required),
                        json_member<&StillsArgs::width>("width", Required),
                        json_member<&StillsArgs::height>("height", Required),
                        json_member<&StillsArgs::max_size>("maxSize", Required),
                        json_member<&StillsArgs::optics>("optics", Always, or_null<json_form<OpticsSpec>>))
        .pass_over();
}

struct SaveStillArgs {
    JsonValue scene;
    uint32_t frame = 0, width = 0, height = 0;
    std::string path;
    std::optional<OpticsSpec> optics;
};
constexpr auto json_record(SaveStillArgs*) {
    return json_members("SaveStillArgs", json_member<&SaveStillArgs::scene>("scene", Required),
                        json_member<&SaveStillArgs::frame>("frame", Required),
                        json_member<&SaveStillArgs::width>("width", Required),
                        json_member<&SaveStillArgs::height>("height", Required),
                        json_member<&SaveStillArgs::path>("path", Required),
                        json_member<&SaveStillArgs::optics>("optics", Always, or_null<json_form<OpticsSpec>>))
        .pass_over();
}

struct StillJson {
    uint32_t frame = 0, width = 0, height = 0;
    std::string url;
    bool operator==(const StillJson&) const = default;
};
constexpr auto json_record(StillJson*) {
    return json_members("Still", json_member<&StillJson::frame>("frame", Always),
                        json_member<&StillJson::width>("width", Always),
                        json_member<&StillJson::height>("height", Always),
                        json_member<&StillJson::url>("url", Always));
}

// Keeps zero and oversized sides from the renderer; a side of exactly max_film_side is accepted.
Answer<FrameSize> drawable_size(uint32_t width, uint32_t height) {
    if (!width || !height || width > max_film_side || height > max_film_side)
        return fail(Refusal("해상도나 프레임 속도가 범위를 벗어났어요"));
    return FrameSize{width, height};
}

Answer<std::vector<StillJson>> editor_stills(Caller& caller, const StillsArgs& args) {
    StillQuestion question = still_question(args.scene, TRY(drawable_size(args.width, args.height)));
    question.max_side = args.max_size;
    question.frames = args.frames;
    question.optics = args.optics.value_or(OpticsSpec());
    const auto pictures = TRY(render_stills(caller.app, std::move(question)));
    // Each call writes only its own result, so the pictures can be compressed at the same time,
    // and the results still match `pictures` by index.
    const auto jpegs = parallel_map<Result<std::string, std::string>>(
        pictures.size(), [&](size_t i) -> Result<std::string, std::string> {
            std::string jpeg;
            TRY(append_jpeg(jpeg, pictures[i].size, pictures[i].pixels, 88));
            return "data:image/jpeg;base64," + base64_text(jpeg);
        });
    std::vector<StillJson> stills;
    for (size_t i = 0; i < pictures.size(); ++i) {
        const auto& [frame, size, pixels] = pictures[i];
        // One picture that can't be encoded fails the whole request, so a page doesn't get a list
        // with gaps.
        if (!jpegs[i]) return fail(Refusal(no_picture_text));
        stills.push_back({frame, size.width, size.height, *jpegs[i]});
    }
    return stills;
}

// The extension chooses the format without regard to case: "a.PNG" gives a PNG, while any other
// ending, or none, gives a JPEG.
Result<std::string, std::string> encode_still(const StillPicture& picture, const fs::path& path) {
    if (ascii_lower(path.native()).ends_with(".png")) return encode_png(picture.size, picture.pixels);
    std::string jpeg;
    TRY(append_jpeg(jpeg, picture.size, picture.pixels, 95));
    return jpeg;
}

// The bytes are written and synced under a temporary name in the destination's own folder and
// moved into place last, so a failed write leaves an earlier picture at `path` as it was.
FileResult<void> put_file(const fs::path& path, std::string_view bytes) {
    TemporaryFile file = TRY(TemporaryFile::create(path.parent_path()));
    TRY(file.write(bytes));
    TRY(file.sync());
    return file.move_to(path, true);
}

Answer<std::string> editor_save_still(Caller& caller, const SaveStillArgs& args) {
    const fs::path path = args.path;
    if (!path.is_absolute()) return fail(Refusal("저장할 위치를 정해 주세요"));
    // Runs before the drawing, so that a picture isn't saved over a file that the scene uses. No
    // audio clips are passed, as a still has none.
    TRY(check_not_source(args.scene, {}, {{path}}));
    StillQuestion question = still_question(args.scene, TRY(drawable_size(args.width, args.height)));
    question.frames = {args.frame};
    question.optics = args.optics.value_or(OpticsSpec());
    const auto pictures = TRY(render_stills(caller.app, std::move(question)));
    if (pictures.empty()) return fail(Refusal("스틸을 만들지 못했어요"));
    const std::string bytes = TRY(encode_still(pictures.back(), path));
    const auto put = put_file(path, bytes);
    return put ? Answer<std::string>(args.path) : fail(Refusal(io_error_text(put.error())));
}

// Each row pairs a handler with the name that it is called by; a second template argument names
// its parameter in the request.
constexpr CommandRow rows[] = {
    row<editor_render_enqueue, "spec">("editor_render_enqueue"),
    row<editor_render_list>("editor_render_list"),
    row<editor_render_cancel, "id">("editor_render_cancel"),
    row<editor_render_clear>("editor_render_clear"),
    row<editor_render_reveal, "id">("editor_render_reveal"),
    row<editor_render_supported>("editor_render_supported", Thread::Main),
    row<editor_stills>("editor_stills"),
    row<editor_save_still>("editor_save_still"),
};

}  // namespace

// `rows` lives as long as the program, so this view of it stays valid.
const std::span<const CommandRow> editor_render_commands = rows;

}  // namespace app
