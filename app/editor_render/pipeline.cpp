/*
 * Draws a film in hidden windows and feeds the raw pixels to a running ffmpeg process.
 * run_encoder_pipeline calls run_once, which starts the encoder; draw_film then opens the windows
 * around one shared FilmWorker, and write_film moves finished frames from that worker into the
 * encoder. The windows are closed before the encoder is waited for, and its exit decides whether
 * the film succeeded. Some error texts are compared as whole strings, here and in the queue, so
 * they must be passed on unchanged.
 */
#include "editor_render/pipeline.h"

#include <algorithm>
#include <deque>
#include <thread>

#include "base/message.h"
#include "base/text/unicode.h"
#include "editor_render/film_worker.h"
#include "editor_render/registry.h"
#include "files/tool_error.h"
#include "media/frames.h"
#include "system/run_tool.h"

namespace app {

using namespace stage;
using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

// Counted from the last frame that the encoder took, not from the start, so a long film may go on
// as long as frames keep coming.
constexpr auto max_standstill = 60s;
constexpr auto look_interval = 200ms;  // how often to check for a cancelled export or a silent window
constexpr auto tell_interval = 120ms;
constexpr std::string_view encoder_failed = "인코더가";  // errors starting with this also quote ffmpeg

std::string error_lines(const ChildExit& exit, int count) {
    return last_lines(to_utf8(exit.error_text), count);
}

double seconds_since(Clock::time_point time) {
    return std::chrono::duration<double>(Clock::now() - time).count();
}

// One window per processor: windows wait half of the time, which leaves enough for the encoder. Starting a
// window for only a few frames isn't worth it.
uint32_t window_count(uint64_t pieces) {
    // Rounds up to one window per 40 pieces: 100 pieces give 3 windows, if there are that many
    // processors, and 1000 pieces reach the limit of 8. The clamp also covers
    // hardware_concurrency() returning 0 when the number is unknown.
    constexpr uint32_t max_windows = 8, pieces_for_one = 40;
    const uint32_t most = std::clamp(std::thread::hardware_concurrency(), 1U, max_windows);
    return uint32_t(std::min<uint64_t>((pieces + pieces_for_one - 1) / pieces_for_one, most));
}

uint32_t frames_ahead(uint32_t windows, uint32_t samples) {
    if (samples < 2) return 3 * windows;
    // The number of frames that the windows can work on together, rounded up, plus one in reserve
    // and at least 2 in all. With 8 windows, 3 samples per frame give 3 + 1 = 4, and 16 samples
    // give 2.
    const uint32_t at_once = (windows + samples - 1) / samples;
    return at_once < 2 ? 2 : at_once + 1;
}

// Opens the windows, and closes them when it is destroyed.
class FilmWindows {
  public:
    FilmWindows(App& app, std::shared_ptr<FilmWorker> worker, FrameSize size, Painting painting)
        : app_(app), worker_(std::move(worker)), size_(size), painting_(painting) {}
    ~FilmWindows() {
        worker_->stop();
        for (const std::string& label : labels_) render_workers(app_)->close_render_window(app_, label);
    }

    RenderResult open(uint32_t count) {
        const uint32_t film = next_render_number();
        for (uint32_t i = 0; i < count; ++i) {
            // Kept before opening, so that the destructor also closes a window that failed
            // halfway: by then the registry may already hold its label.
            labels_.push_back(fill("render-{}-{}", film, i));
            TRY(open(labels_.back()));
        }
        return {};
    }
    // Reopens windows that hang or whose process has ended. Their frames go to other windows.
    RenderResult replace_silent() {
        for (const std::string& label : worker_->take_silent()) {
            // The window keeps its label, so `labels_` stays as it is and the registry just
            // replaces its entry.
            worker_->reset(label);
            TRY(open(label));
        }
        return {};
    }

  private:
    RenderResult open(const std::string& label) {
        return render_workers(app_)->open_render_window(app_, label, size_, painting_, worker_);
    }

    App& app_;
    const std::shared_ptr<FilmWorker> worker_;
    const FrameSize size_;
    const Painting painting_;
    std::vector<std::string> labels_;
};

// Lends frames to ffmpeg without copying them, and returns each as soon as ffmpeg must have read it.
class FrameFeed {
  public:
    FrameFeed(ChildProcess& encoder, FilmWorker& worker) : encoder_(encoder), worker_(worker) {}

    RenderResult write(CapturedPixels frame) {
        lent_.push_back(std::move(frame));
        const size_t size = lent_.back().size();
        const auto written = encoder_.lend({lent_.back().data(), size});
        if (!written || !*written) {
            const auto error = written ? std::make_error_code(std::errc::broken_pipe) : written.error();
            // Must start with `encoder_failed`, or run_once won't add ffmpeg's own lines.
            return fail(fill("인코더가 프레임을 받지 못했어요: {}", io_error_text(error)));
        }
        // The oldest frame can go once the frames after it would fill the pipe on their own, since
        // ffmpeg must then have read past it. With a pipe of 1 MB, frames of 8 MB leave only the
        // newest lent, and frames of 0.4 MB leave three. This relies on all frames having the same
        // size.
        for (; (lent_.size() - 1) * size >= size_t(data_pipe_size); lent_.pop_front())
            worker_.give_back(std::move(lent_.front()));
        return {};
    }

  private:
    ChildProcess& encoder_;
    FilmWorker& worker_;
    std::deque<CapturedPixels> lent_;
};

RenderResult write_film(RenderEntry& entry, FilmWorker& worker, FilmWindows& windows, ChildProcess& encoder,
                        uint32_t count) {
    FrameFeed feed(encoder, worker);
    const auto started = Clock::now();
    auto moved = started, told = started;
    // Speed is measured from the first frame, so that the time for opening windows and loading the
    // scene doesn't lower it.
    std::optional<Clock::time_point> first;
    for (uint32_t done = 0; done < count;) {
        if (entry.cancel->cancelled()) return fail(std::string(render_canceled));
        if (Clock::now() - moved > max_standstill)
            return fail(std::string("렌더가 더 진행되지 않아 멈췄어요"));
        TRY(windows.replace_silent());
        auto frame = TRY(worker.take_frame(look_interval));
        if (!frame) continue;
        TRY(feed.write(*std::move(frame)));
        ++done;
        moved = Clock::now();
        if (!first) first = moved;
        // The last frame is reported however soon it follows, so the job ends with the full count.
        if (done < count && moved - told < tell_interval) continue;
        told = moved;
        entry.change([&](RenderJob& job) {
            job.done = done;
            // 100 frames in 4 seconds give a speed of 25, and 50 remaining frames then take 2
            // seconds. The lower limits prevent a division by zero: right after the first frame,
            // the speed is 20 at most.
            job.speed = done / std::max(seconds_since(*first), 0.05);
            job.eta_sec = (count - done) / std::max(job.speed, 0.01);
            job.elapsed_sec = seconds_since(started);
        });
    }
    return {};
}

RenderResult draw_film(RenderEntry& entry, ChildProcess& encoder, std::shared_ptr<OpticsDevice> device) {
    const RenderSpec& spec = *entry.spec;
    const FrameSize size = {spec.width, spec.height};
    const FrameSelection frames = select_output_frames(spec);
    const uint32_t samples = optics_activity(spec.optics).samples;
    const uint32_t windows_for_all = window_count(uint64_t(frames.count) * samples);
    const auto worker = std::make_shared<FilmWorker>(
        FilmWork{.scene = std::make_shared<const std::string>(json_text(spec.scene)),
                 .size = size,
                 .frames = frames,
                 .optics = spec.optics,
                 .device = std::move(device),
                 .ahead = frames_ahead(windows_for_all, samples)});
    // Declared after `worker` and local to this function, so the windows are closed on every
    // return, before run_once waits for the encoder.
    FilmWindows windows(entry.app, worker, size, painting_for(spec.scene));
    TRY(windows.open(windows_for_all));
    return write_film(entry, *worker, windows, encoder, frames.count);
}

std::string encoder_label(std::string_view encoder, bool finishes, const OpticsDevice* device) {
    if (!finishes) return std::string(encoder);
    return device ? fill("{} + dawn ({})", encoder, device->name()) : fill("{} + cpu-optics", encoder);
}

RenderResult run_once(RenderEntry& entry, const ChildCommand& command, std::string_view encoder,
                      const std::shared_ptr<OpticsDevice>& device) {
    auto child = start_child(command);
    if (!child) return fail(fill("인코더를 시작하지 못했어요: {}", io_error_text(child.error())));
    entry.change([&](RenderJob& job) {
        job.encoder = encoder_label(encoder, optics_activity(entry.spec->optics).finishes, device.get());
        job.done = 0;
    });
    const RenderResult drawn = draw_film(entry, *child, device);
    clear_frame_streams();
    // Without all its frames the output is useless, so the encoder needn't finish it. The wait
    // below still follows, as it yields the error text.
    if (!drawn) child->kill();
    const auto exit = child->wait();
    if (!drawn) {
        const std::string lines = exit ? error_lines(*exit, 4) : "";
        // Only errors about the encoder gain ffmpeg's lines. Others, such as a cancelled export or
        // `optics_lost`, are returned as they are because callers compare them.
        const bool adds = drawn.error().starts_with(encoder_failed) && !lines.empty();
        return adds ? fail(drawn.error() + "\n" + lines) : drawn;
    }
    if (!exit) return fail(io_error_text(exit.error()));
    if (!exit->succeeded()) return fail(fill("인코딩에 실패했어요\n{}", error_lines(*exit, 6)));
    return {};
}

}  // namespace

RenderResult run_encoder_pipeline(RenderEntry& entry, ChildCommand command, std::string_view encoder) {
    command.cancel = entry.cancel;
    const auto device = optics_activity(entry.spec->optics).finishes ? OpticsDevice::find() : nullptr;
    const RenderResult done = run_once(entry, command, encoder, device);
    // Starts again from the beginning, as a change from card to processor within a film would be visible.
    const bool again = !done && done.error() == optics_lost && !entry.cancel->cancelled();
    // Without a device, the processor does the optics. The command was only read by the first run,
    // so it can start a second encoder.
    return again ? run_once(entry, command, encoder, nullptr) : done;
}

RenderResult run_ffmpeg_to_end(const RenderEntry& entry, ChildCommand command, std::string_view message) {
    command.cancel = entry.cancel;
    const auto run = run_child(command);
    // Comes before the other results, as a cancelled ffmpeg would otherwise be reported as a
    // failure to start or to finish.
    if (entry.cancel->cancelled()) return fail(std::string(render_canceled));
    if (!run) return fail(fill("인코더를 시작하지 못했어요: {}", io_error_text(run.error())));
    if (run->exit.succeeded()) return {};
    return fail(fill("{}\n{}", message, error_lines(run->exit, 6)));
}

}  // namespace app
