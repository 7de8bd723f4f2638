// link: stage_studio stage_bridge
// Measures the viewer with a page that takes every frame at once: how many frames of a film it shows, how
// soon an edit is visible, how much an export costs at the same time, and whether memory stays constant. The
// first argument is the number of seconds to play, since ten minutes tell more about memory. With a second
// argument, it only edits.
#include <cstdio>
#include <cstring>
#include <ctime>
#include <fstream>
#include <thread>

#include "base/files.h"
#include "base/message.h"
#include "ffmpeg.h"
#include "stage-doc/check/test_project.h"
#include "stage-doc/command/read.h"
#include "stage-doc/file/file.h"
#include "stage-engine/render/film.h"
#include "stage-gpu/device.h"
#include "stage_bridge/bridge.h"
#include "stage_studio/render_queue.h"

using namespace stage;
using namespace app;
using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

// Unwraps a result, or ends the whole process with status 2. std::_Exit runs no destructors, so
// the temporary folder of a living Program stays behind after a failed step. An error without a
// text() method gets only the general line.
template <class T, class Error>
T must(Result<T, Error> result) {
    if (!result) {
        if constexpr (requires { result.error().text(); }) std::fputs(result.error().text().c_str(), stderr);
        std::fputs("a step of the benchmark failed\n", stderr);
        std::_Exit(2);
    }
    // A Result<void> has nothing to hand back, so this return is left out when T is void.
    if constexpr (!std::is_void_v<T>) return *std::move(result);
}

double ms_since(Clock::time_point start) {
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// ---- Films

// Has twice the size and all features.
stage::Channel doubled(stage::Channel channel) {
    // std::get throws if a key holds anything but a double, so this is only for channels of plain
    // numbers.
    for (Key& key : channel.keys) key.value = std::get<double>(key.value) * 2;
    return channel;
}
// Returns a changed copy and leaves the given layer as it is, since layers are held by shared
// pointers. A layer with a parent is copied unchanged: it gets the enlargement through its parent,
// and doubling it too would count twice.
LayerPtr enlarged(const DocLayer& layer) {
    auto large = std::make_shared<DocLayer>(layer);
    if (layer.parent) return large;
    for (const char* prop : {"position.x", "position.y", "scale.x", "scale.y"}) {
        if (const stage::Channel* keys = layer.channels.get(prop)) {
            large->channels[prop] = doubled(*keys);
        } else {
            const PropValue* value = layer.props.get(prop);
            // The comparison with "s" supplies the default as 0 or 1: a missing scale counts as 1
            // and becomes 2, a missing position stays 0. A position of 60 becomes 120.
            large->props[prop] =
                (value ? std::get<double>(*value) : std::string_view(prop).starts_with("s")) * 2.0;
        }
    }
    return large;
}
Project enlarged(Project project) {
    project.width *= 2, project.height *= 2;
    for (DocArtboard& artboard : project.artboards) {
        artboard.width *= 2, artboard.height *= 2;
        for (size_t i = 0; i < artboard.layers.size(); ++i)
            artboard.layers.set(i, enlarged(*artboard.layers[i]));
    }
    return project;
}

// Lays the boxes out in rows of 30. Box 45 stands at x = 900, y = 50 with rotation 45. With 600
// boxes the last position is 1740, 950, still inside the artboard.
Project many_layers(int count) {
    std::vector<DocLayer> layers;
    for (int i = 0; i < count; ++i) {
        DocLayer layer = test_layer(fill("box-{}", i));
        layer.props = {{"position.x", 60.0 * (i % 30)},
                       {"position.y", 50.0 * (i / 30)},
                       {"rotation", double(i)},
                       {"fill.color", Rgba{float(i % 7) / 7, float(i % 11) / 11, 1, 1}}};
        layers.push_back(std::move(layer));
    }
    Project project;
    project.width = 1920, project.height = 1080;
    project.scenes = {{.id = "scene", .name = "", .range = {0, 10}, .artboard = "board"}};
    project.artboards = {test_artboard("board", layers)};
    project.artboards[0].width = 1920, project.artboards[0].height = 1080;
    return project;
}

// ---- A program with a page

struct Program {
    // Opens the film in a folder of its own and returns once the first frame has arrived, so that
    // no measurement includes the start. The page callback is set before anything is attached, or
    // early frames would go uncounted.
    explicit Program(const Project& film, const char* files = nullptr) {
        // mkdtemp overwrites the X characters in place, so it needs a writable string.
        std::string name = fs::temp_directory_path() / "viewer-bench-XXXXXX";
        folder = mkdtemp(name.data());
        if (files) fs::copy(files, folder, fs::copy_options::recursive);
        must(write_file(folder / "film.stage.json", must(serialize_document(film, test_registry()))));
        state.events.set_pages([this](PageMessage message) {
            const auto* event = std::get_if<std::string>(&message.payload);
            if (event && event->contains(R"("kind":"error")")) std::puts(event->c_str());
            if (message.channel != 2) return;
            // memcpy because the four bytes needn't be aligned for a float. The time is stored
            // before the atomic count goes up, so a thread that sees the new count finds this time
            // or that of a later frame.
            std::memcpy(&drawing_ms, std::get<PageBytes>(message.payload).head.data() + 40, 4);
            ++frames;
            call("stage_ack");
        });
        session = must(StageSession::create(folder));
        state.state.manage(session);
        bridge = std::make_shared<StageBridge>(state);
        state.state.manage(bridge);
        must(stage_session_request(state, *session, 0, session_request::Open{"film.stage.json", true}));
        call("stage_configure", R"({"config":{"transport":"channel"}})");
        // The frame channel must be the number that the page callback compares with.
        call("stage_attach", R"({"events":{"channel":1},"frames":{"channel":2}})");
        while (frames == 0) std::this_thread::sleep_for(1ms);
    }
    ~Program() {
        // Comes first, while the counters that the page callback writes still exist: members
        // declared last are destroyed first.
        bridge->stop();
        fs::remove_all(folder);
    }
    // Ignores errors: they come from threads that have ended, or show as missing frames.
    void call(std::string_view name, std::string args = "{}") {
        for (const CommandRow& row : stage_viewer_commands) {
            Caller caller{state, "main"};
            // A name that isn't in the table does nothing.
            if (row.name == name) (void)row.run(row, caller, Upload{.bytes = std::move(args)});
        }
    }

    fs::path folder;
    App state;
    std::shared_ptr<StageSession> session;
    std::shared_ptr<StageBridge> bridge;
    // Raised by the page callback while the measuring thread polls it.
    std::atomic<int> frames = 0;
    float drawing_ms = 0;  // for the last frame
};

// The second number in statm counts resident pages, taken here as 4096 bytes each: 51200 pages
// give 200 MB.
double memory_mb() {
    std::ifstream status("/proc/self/statm");
    long all = 0, resident = 0;
    status >> all >> resident;
    return double(resident) * 4096 / (1 << 20);
}

bool plays(const char* name, const Project& film, const char* files, double seconds) {
    Program program(film, files);
    program.call("stage_play");
    std::this_thread::sleep_for(2s);  // the first round reads files and opens decoders
    const double before = memory_mb();
    const int shown = program.frames;
    const auto start = Clock::now();
    std::this_thread::sleep_for(std::chrono::duration<double>(seconds));
    // Divides by the time that really passed, as a sleep may last longer than asked. In 5 seconds
    // at 30 frames per second 150 are due: 143 shown pass the limit of 0.95, 142 don't.
    const double share = (program.frames - shown) / (ms_since(start) / 1000 * film.fps.per_second());
    std::printf("%s: %.0f %% of its frames; memory %.0f MB, then %.0f MB\n", name, share * 100, before,
                memory_mb());
    return share >= 0.95;
}

// Nothing plays here, so the next frame after an edit is taken as the one that shows it.
bool shows_edits_at_once() {
    Program program(many_layers(600));
    std::vector<double> times, edits, drawings;
    // Counts processor time of all threads together, so waiting adds nothing but parallel work
    // adds up.
    const std::clock_t busy = std::clock();
    for (int i = 0; i < 40; ++i) {
        // Must be read before the edit is sent. Otherwise a quick frame would already be included,
        // and the loop below would wait for another.
        const int shown = program.frames;
        // Edits a different box each time, up to box 507. Round 3 moves box 39 from x = 540 to 35.
        // New values end in 5 and old ones are multiples of 60, so every edit changes something.
        const auto request = must(parse_command_request(fill(
            R"({"commands":[{"op":"set_prop","path":{"target":"box-{}","prop":"position.x"},"value":{}}]})",
            i * 13, 10 * i + 5)));
        const auto start = Clock::now();
        must(stage_session_request(program.state, *program.session, program.session->snapshot()->revision,
                                   session_request::Edit{request}));
        edits.push_back(ms_since(start));
        while (program.frames == shown) std::this_thread::sleep_for(100us);
        times.push_back(ms_since(start));
        drawings.push_back(program.drawing_ms);
        // Gives a further frame of this edit time to arrive before the next round reads the count.
        std::this_thread::sleep_for(20ms);
    }
    // Each list is sorted by itself, so equal positions needn't belong to the same edit. Of 40
    // values, index 20 is the upper median, and 37 are at or before index 36.
    for (auto* list : {&times, &edits, &drawings}) std::ranges::sort(*list);
    std::printf(
        "an edit among 600 layers: %.1f ms (median), %.1f ms (nine of ten); of it the edit %.1f, the drawing "
        "%.1f; "
        "%.1f ms of all processors\n",
        times[20], times[36], edits[20], drawings[20],
        double(std::clock() - busy) / CLOCKS_PER_SEC * 1000 / double(times.size()));
    return times[20] < 50;
}

// ---- Exports

double export_alone(const Project& film, const fs::path& folder) {
    // Found before the clock starts. Preparing the document and creating the GPU device are timed,
    // as the viewer's export is also timed from the request on.
    const Ffmpeg ffmpeg = {must(locate_ffmpeg())};
    const auto start = Clock::now();
    EngineCaches caches;
    caches.ffmpeg = ffmpeg;
    PreparedDocument document =
        must(prepare_engine_document(must(check_engine_document(film, folder)), caches));
    const auto renderer = create_frame_renderer(must(create_stage_gpu()));
    FilmExport job =
        must(start_film(*renderer, document,
                        {.path = folder / "alone.mp4", .ffmpeg = ffmpeg, .quality = Crf{18}, .end = 150}));
    // Each call does a part of the work and tells whether more is left.
    while (must(advance_film(job))) {
    }
    must(finish_film(std::move(job)));
    return ms_since(start);
}

bool exports_beside_viewer(const Project& film, const char* files) {
    Program program(film, files);
    const double alone = export_alone(film, program.folder);
    const auto start = Clock::now();
    const JsonValue args =
        JsonValue::Object{{"base_revision", program.session->snapshot()->revision}, {"name", "film.mp4"}};
    // The queue is new with this Program, so its first job is looked up as number 1.
    must(stage_render(program.state, *program.session, args));
    const auto status = render_queue(program.state)->find(1)->status;
    double slowest = 0;  // the slowest answer of the viewer
    for (bool active = true; active;) {
        const auto asked = Clock::now();
        must(stage_request_pixels(program.state, FrameAt{0}, false, 0.1));
        slowest = std::max(slowest, ms_since(asked));
        std::this_thread::sleep_for(50ms);
        // Taken after the request and the sleep and released at the end of each round, so the
        // export can update its status meanwhile.
        std::lock_guard guard(status->lock);
        active = status->is_active();
    }
    const double beside = ms_since(start);
    std::printf(
        "an export: %.0f ms, by the engine alone %.0f ms; meanwhile the viewer answers within %.0f ms\n",
        beside, alone, slowest);
    // The loop also ends when an export fails, hence the check of the state. If the engine alone
    // takes 10 seconds, this must take less than 12, including up to one polling round after the
    // end.
    return status->state == app::OutputState::Completed && beside < 1.2 * alone;
}

}  // namespace

int main(int count, char** arguments) {
    // Writes each line out at once, even into a pipe, so finished results aren't lost when a later
    // step ends the process.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const double seconds = count > 1 ? std::atof(arguments[1]) : 5;
    const Project film = must(load_document("examples/film/project.json", test_registry()));
    const Project hello = must(load_document("examples/hello/project.json", test_registry()));
    if (count > 2) return !shows_edits_at_once();
    bool good = plays("film at 1920 x 1080", enlarged(film), "examples/film", seconds);
    // Unlike &&, this runs each remaining measurement even after one has failed.
    good &= plays("hello", hello, "examples/hello", seconds);
    good &= shows_edits_at_once();
    good &= exports_beside_viewer(enlarged(film), "examples/film");
    return good ? 0 : 1;
}
