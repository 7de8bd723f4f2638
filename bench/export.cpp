// link: stage-engine
// Compares an export, from starting the program to the finished film, with ffmpeg encoding the same frames
// from memory. If the path of another stage-driver is given, that one is measured too. All take turns, so
// that other work on the machine slows down each of them.
#include <sys/resource.h>

#include "base/files.h"
#include "base/message.h"
#include "best_time.h"
#include "ffmpeg.h"
#include "soft_film.h"
#include "stage-doc/check/test_project.h"
#include "stage-doc/file/file.h"
#include "stage-engine/prepared.h"
#include "stage-engine/render/renderer.h"
#include "stage-gpu/device.h"
#include "stage-kinds/registry.h"
#include "stage-media/output/yuv_rows.h"
#include "stage-media/temp_dir.h"

using namespace stage;

// Adds the engine's error text to the check functions of ffmpeg.h, so calls can be nested without
// naming a formatter. A failure prints its text and ends the program with code 2.
template <class T>
T check(Result<T, EngineError> result) {
    return check(std::move(result), fmt_engine_error);
}

namespace {

constexpr int rounds = 4;  // even, so that the runners are back in their first order

// ---- A typical film

Channel keys(double from, double to, double start = 0, double end = 5) {
    // Two keys with a straight line between them. The default times, 0 to 5, span the whole scene
    // of film().
    return {{{.time = start, .value = from, .interp = interp::Linear{}},
             {.time = end, .value = to, .interp = interp::Linear{}}}};
}

// Slowly grows.
DocLayer photograph() {
    DocLayer layer = test_layer("photograph", layer_kind::Media{"photo"});
    // The anchor is the middle of the 2400 x 1350 photo, placed on the middle of the frame. At the
    // first scale, 0.8, the photo measures exactly 1920 x 1080, so it fills the frame from the
    // start and no edge shows as it grows.
    layer.props = {{"anchor.x", 1200.0}, {"anchor.y", 675.0}, {"position.x", 960.0}, {"position.y", 540.0}};
    layer.channels = {{"scale.x", keys(0.8, 1)}, {"scale.y", keys(0.8, 1)}};
    return layer;
}

// Rotates and moves. Every tenth is blurred, and one has a shadow.
DocLayer shape(int i) {
    const std::string id = fill("shape-{}", i);
    const GradientValue colors{{{0, {1, 0.2f, float(i % 5) / 5, 1}}, {1, {0.1f, float(i % 7) / 7, 1, 1}}}};
    const Part paint = test_part(id + "-fill", "shape_fill", {},
                                 {test_part(id + "-colors", "shape_linear",
                                            {{"gradient", colors}, {"start.x", -80.0}, {"end.x", 80.0}})});
    const Part outline = i % 2 ? test_part(id + "-star", "shape_star", {{"outer", 90.0}, {"inner", 45.0}})
                               : test_part(id + "-rect", "shape_rect", {{"width", 160.0}, {"height", 110.0}});
    DocLayer layer = test_layer(id);
    // Seven shapes to a row: shape 8 is in column 1 of row 1, at x = 390 and y = 450. The 20
    // shapes fill rows at 150, 450 and 750.
    const double x = 120 + i % 7 * 270, y = 150 + i / 7 * 300;
    layer.props = {{"position.y", y}};
    layer.channels = {{"position.x", keys(x, x + 150)}, {"rotation", keys(0, 90 + i * 10)}};
    layer.parts[PartList::Shapes] = {test_part(id + "-shape", "shape", {}, {outline, paint})};
    // This picks shapes 3 and 13, and the shadow below goes to shape 8. Both assign the whole list
    // of effects, so a shape that met both conditions would keep only the shadow.
    if (i % 10 == 3)
        layer.parts[PartList::Effects] = {test_part(id + "-blur", "gaussian_blur", {{"blurriness", 12.0}})};
    if (i == 8)
        layer.parts[PartList::Effects] = {
            test_part(id + "-shadow", "drop_shadow", {{"distance", 10.0}, {"softness", 20.0}})};
    return layer;
}

// Animates one character after another.
DocLayer line(int i) {
    const std::string text = "Every letter has its own time";
    DocLayer layer = test_layer(fill("line-{}", i), layer_kind::Text{});
    layer.props = {{"text", text},
                   {"font.family", std::string("Sans")},
                   {"font.size", 72.0},
                   {"position.x", 200.0 + i * 80},
                   {"position.y", 620.0 + i * 110}};
    // Each character gets its own channel for the range from at to at + 1. Counting bytes is
    // enough here because the text is plain ASCII.
    for (uint32_t at = 0; at < text.size(); ++at) {
        const double start = i * 0.5 + at * 0.08;
        layer.char_channels.push_back({"opacity", at, at + 1, keys(0, 1, start, start + 0.3).keys});
    }
    return layer;
}

DocLayer vignette() {
    // Clear up to 0.55 of the radius, which is 605 of 1100 pixels, then darker up to an alpha of
    // 0.7. The corners of the frame are about 1101 pixels from its middle, so they get the full
    // darkness.
    const GradientValue dark{{{0.55, {0, 0, 0, 0}}, {1, {0, 0, 0, 0.7f}}}};
    const Part paint =
        test_part("vignette-fill", "shape_fill", {},
                  {test_part("vignette-colors", "shape_radial", {{"gradient", dark}, {"radius", 1100.0}})});
    DocLayer layer = test_layer("vignette");
    layer.props = {{"position.x", 960.0}, {"position.y", 540.0}};
    layer.parts[PartList::Shapes] = {test_part(
        "vignette-shape", "shape", {},
        {test_part("vignette-rect", "shape_rect", {{"width", 1920.0}, {"height", 1080.0}}), paint})};
    return layer;
}

Project film() {
    std::vector<DocLayer> layers{photograph()};
    for (int i = 0; i < 20; ++i) layers.push_back(shape(i));
    for (int i = 0; i < 3; ++i) layers.push_back(line(i));
    layers.push_back(vignette());
    Project project;
    project.width = 1920, project.height = 1080;
    project.background = {0, 0, 0, 1};
    project.next_id = 1;
    // The files are named relative to the folder that main fills, and the names on the left must
    // match those in line() and photograph().
    project.fonts = {{"Sans", "sans.ttf"}};
    project.media = {{"photo", MediaKind::Image, "photo.jpg"}};
    project.scenes = {{.id = "scene", .name = "", .range = {0, 5}, .artboard = "board"}};
    project.artboards = {test_artboard("board", layers)};
    project.artboards[0].width = 1920, project.artboards[0].height = 1080;
    return project;
}

// ---- The comparison

namespace fs = std::filesystem;

int64_t frame_count(const Project& project) {
    // The end of the first scene serves as the number of frames, which fits a scene that begins at
    // 0, as in film().
    return frame_of_bound(project.fps, project.scenes[0].range.end);
}

// Returns its frames as yuv420p, in memory.
void write_frames(const SharedGpu& gpu, const Project& project, const fs::path& folder) {
    const auto renderer = create_frame_renderer(gpu);
    EngineCaches caches;
    PreparedDocument document =
        check(prepare_engine_document(check(check_engine_document(project, folder)), caches));
    std::FILE* raw = std::fopen((folder / "raw").c_str(), "wb");
    // One buffer is reused for every frame. It is sized from the project, so rendered frames must
    // have the project's size.
    std::vector<uint8_t> planes(yuv_bytes({project.width, project.height}));
    for (int64_t n = 0; n < frame_count(project); ++n) {
        const RenderedFrame frame = check(render_frame_pixels(*renderer, document, n, true));
        // A new converter for each frame starts again at the top of the buffer. It is given one
        // row of four-byte pixels at a time.
        YuvRows rows({frame.width, frame.height}, planes.data());
        for (uint32_t y = 0; y < frame.height; ++y)
            rows.add(frame.pixels.get() + size_t(y) * frame.width * 4);
        // The frames follow one another without any header, so encode has to state their format,
        // size and rate itself.
        std::fwrite(planes.data(), 1, planes.size(), raw);
    }
    std::fclose(raw);
}

void encode(const Ffmpeg& ffmpeg, const fs::path& folder) {
    // Size and rate are fixed, so every film compared here must be 1920 x 1080 at 30 frames a
    // second. The preset is the one that the script of write_thorough_ffmpeg puts in place of
    // fast, so that both sides do similar work.
    run(ffmpeg, {"-f", "rawvideo", "-pix_fmt", "yuv420p", "-s", "1920x1080", "-framerate", "30", "-i",
                 (folder / "raw").native(), "-c:v", "libx264", "-preset", "medium", "-crf", "20",
                 (folder / "alone.mp4").native()});
}

// Runs ffmpeg with more thorough settings than exports use.
void write_thorough_ffmpeg(const Ffmpeg& ffmpeg, const fs::path& file) {
    // The script goes through its arguments once, appending each word at the end and dropping the
    // first. After the full pass they are in their old order, with each word that is exactly
    // "fast" replaced by "medium": "-preset fast" becomes "-preset medium". The quotes keep words
    // with spaces whole.
    const std::string text = fill(
        "#!/bin/sh\nfor word; do\n  [ \"$word\" = fast ] && word=medium\n  set -- \"$@\" \"$word\"\n  shift\n"
        "done\nexec {} \"$@\"\n",
        ffmpeg.program.native());
    // The plus turns the lambda into a function pointer, without which the error type of check
    // couldn't be deduced.
    check(
        write_file(file.native(), text), +[](const std::string& error) { return error; });
    // The driver starts this file as a program, so it must be executable.
    fs::permissions(file, fs::perms::owner_all);
}

void export_film(const fs::path& program, const fs::path& folder) {
    // Without this, a film left from an earlier round would make a failed export look finished in
    // the check below.
    fs::remove(folder / "film.mp4");
    ChildCommand command{program.native()};
    // Makes the driver use the script from write_thorough_ffmpeg instead of ffmpeg itself.
    command.environment = {{"STAGE_FFMPEG", (folder / "ffmpeg").native()}};
    // One command per line: the document must be open before it can be exported.
    command.input_text = fill("{\"do\":\"open\",\"file\":\"{}\"}\n{\"do\":\"export\",\"out\":\"{}\"}\n",
                              (folder / "film.json").native(), (folder / "film.mp4").native());
    const auto done = run_child(command);
    if (done && done->exit.succeeded() && fs::exists(folder / "film.mp4")) return;
    std::puts(done ? done->output.c_str() : "the driver doesn't start"), std::exit(2);
}

// Returns the processor time of child processes that have ended.
double processor_time() {
    // Children count only once they have been waited for, and the work of this process isn't
    // included. compare therefore takes the difference around each run.
    rusage used;
    getrusage(RUSAGE_CHILDREN, &used);
    const auto milliseconds = [](timeval t) { return double(t.tv_sec) * 1e3 + double(t.tv_usec) / 1e3; };
    return milliseconds(used.ru_utime) + milliseconds(used.ru_stime);
}

struct Runner {
    const char* name;
    std::function<void()> run;
    double time = 1e9, busy = 1e9;  // milliseconds, summed over all processors
};

// Returns the speed of the engine relative to that of ffmpeg alone.
double compare(const char* film, double frames, std::vector<Runner> runners) {
    for (int i = 0; i < rounds; ++i) {
        std::ranges::reverse(runners);  // whichever runs after ffmpeg alone is a little slower
        for (Runner& runner : runners) {
            // The lowest time and the lowest processor time are kept separately, so they may come
            // from different rounds.
            const double before = processor_time();
            keep_best(runner.time, runner.run);
            runner.busy = std::min(runner.busy, processor_time() - before);
        }
    }
    // Relies on the first order being back, with ffmpeg alone at 0 and this engine at 1.
    const auto [alone, encoding] = std::pair(runners[0].time, runners[0].busy);
    std::printf("%s, ffmpeg alone: %.1f ms a frame, %.0f ms of processor time\n", film, alone / frames,
                encoding / frames);
    // The percentage is speed, not time: 10 seconds alone against 12.5 seconds gives 80 %.
    for (const Runner& runner : std::span(runners).subspan(1))
        std::printf("%s, %s: %.1f ms a frame, %.0f %% of that speed, and %.0f ms more of processor time\n",
                    film, runner.name, runner.time / frames, 100 * alone / runner.time,
                    (runner.busy - encoding) / frames);
    // Only this engine decides the result. Another driver is just printed.
    return alone / runners[1].time;
}

}  // namespace

int main(int count, char** arguments) {
    const Ffmpeg ffmpeg{check(locate_ffmpeg())};
    // /dev/shm is kept in memory, so the speed of a disk doesn't affect the comparison.
    const TempMediaDir temporary = check(make_temp_media_name("/dev/shm/bench"));
    const fs::path& folder = temporary.path();
    run(ffmpeg,
        {"-f", "lavfi", "-i", "mandelbrot=s=2400x1350", "-frames:v", "1", (folder / "photo.jpg").native()});
    fs::copy_file("/usr/share/fonts/truetype/noto/NotoSans-Bold.ttf", folder / "sans.ttf");
    write_thorough_ffmpeg(ffmpeg, folder / "ffmpeg");
    // Goes up from the program's folder to the one above it: /build/bench/export leads to
    // /build/engine/driver/stage-driver.
    const fs::path ours =
        fs::read_symlink("/proc/self/exe").parent_path().parent_path() / "engine/driver/stage-driver";
    const SharedGpu gpu = check(create_stage_gpu(), fmt_gpu_error);
    const PartKindRegistry& registry = **part_kind_registry();

    const struct {
        const char* name;
        Project project;
        double least_speed;
    } films[] = {{"film", film(), 0.9}, {"soft film", soft_film(), 0.6}};
    bool fast = true;
    for (const auto& [name, project, least_speed] : films) {
        // Both films use the same file names, so each must be saved, drawn and compared before the
        // next one replaces it.
        check(save_document(folder / "film.json", project, registry), fmt_save_error);
        write_frames(gpu, project, folder);
        std::vector<Runner> runners{{"ffmpeg alone", [&] { encode(ffmpeg, folder); }},
                                    {"this engine", [&] { export_film(ours, folder); }}};
        if (count > 1) runners.push_back({"the other engine", [&] { export_film(arguments[1], folder); }});
        // compare comes first and &= doesn't skip it, so the second film is measured even if the
        // first was too slow.
        fast &= compare(name, double(frame_count(project)), std::move(runners)) >= least_speed;
    }
    return !fast;
}
