// link: stage-engine
// Checks that the cost of films grows evenly. Each row makes a film in two sizes and prints how much more the
// larger one costs. Every film is drawn in its own process, so that its memory can be measured, and the two
// take turns. With arguments, only rows whose names contain one of them are run.
#include <sys/resource.h>

#include <thread>

#include "base/message.h"
#include "base/text/number_text.h"
#include "best_time.h"
#include "ffmpeg.h"
#include "layer_films.h"
#include "stage-doc/check/test_project.h"
#include "stage-engine/prepared.h"
#include "stage-engine/render/renderer.h"
#include "stage-gpu/device.h"
#include "stage-media/temp_dir.h"

using namespace stage;

namespace {

// Each film is measured this many times, and its shortest time counts.
constexpr int rounds = 3;
constexpr double max_memory = 2 << 10;  // MB

// ---- Files

void make_files(const std::filesystem::path& folder) {
    const Ffmpeg ffmpeg{check(locate_ffmpeg())};
    // The threads are joined when this vector is destroyed, so the clips are complete when the
    // function returns. `ffmpeg` is declared before it and outlives them.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 10; ++i) {
        // `i` is copied because the loop changes it while the threads run. Steps of 36 degrees
        // spread the ten hues over the whole circle.
        threads.emplace_back([&, i] {
            const int seconds = i == 0 ? 12 : 4;  // the first file is as long as the film
            run(ffmpeg, {"-f", "lavfi", "-i",
                         fill("testsrc2=s=1920x1080:r=30,hue=h={},trim=duration={}", i * 36, seconds),
                         "-pix_fmt", "yuv420p", "-c:v", "libx264", "-preset", "veryfast", "-crf", "18",
                         (folder / fill("clip{}.mp4", i)).native()});
        });
    }
    run(ffmpeg, {"-f", "lavfi", "-i", "mandelbrot=s=6000x4000:maxiter=500", "-frames:v", "1", "-q:v", "3",
                 (folder / "photo.jpg").native()});
    // This throws if the font isn't installed at exactly this path.
    std::filesystem::copy_file("/usr/share/fonts/truetype/noto/NotoSans-Regular.ttf", folder / "font.ttf");
}

// ---- Films

Channel keys(double from, double to, double end = 10) {
    // Changes evenly from one value to the other, by default over the whole ten seconds of a film.
    return {{{.time = 0, .value = from, .interp = interp::Linear{}},
             {.time = end, .value = to, .interp = interp::Linear{}}}};
}

// Sets the size twice, since the project and its artboard each have their own. The single scene
// lasts ten seconds, which the ranges of the layers below rely on.
Project film_of(const std::vector<DocLayer>& layers) {
    Project project;
    project.width = 1920, project.height = 1080;
    project.next_id = 1000;
    project.scenes = {{.id = "scene", .name = "", .range = {0, 10}, .artboard = "board"}};
    project.artboards = {test_artboard("board", layers)};
    project.artboards[0].width = 1920, project.artboards[0].height = 1080;
    return project;
}

// Adds the file to the project's media only once, so several layers can share one recording. The
// layer itself is only returned: the caller completes it and then adds it.
DocLayer clip_layer(Project& project, int file, int number) {
    const std::string id = fill("clip-{}", file);
    if (std::ranges::find(project.media, id, &DocMedia::id) == project.media.end())
        project.media.push_back({id, MediaKind::Video, fill("clip{}.mp4", file)});
    return test_layer(fill("layer-{}", number), layer_kind::Media{id});
}

// One clip after another, ten seconds in total.
Project clips_in_a_row(int count) {
    Project project = film_of({});
    for (int i = 0; i < count; ++i) {
        DocLayer layer = clip_layer(project, i, i);
        // The end of a clip is computed like the start of the next one, so there is no gap between
        // them.
        layer.range = {10. * i / count, 10. * (i + 1) / count};
        // The parts must lie within their files. One clip plays 0.5 to 10.5 of the 12-second file.
        // Of ten, the last plays 1.4 to 2.4 of a 4-second one.
        layer.props = {{"media.source_in", 0.5 + 0.1 * i}};
        add_layer(project, std::move(layer));
    }
    return project;
}

// A single recording with few keyframes, with short parts cut out between the pieces.
Project interview(int pieces) {
    Project project = film_of({});
    for (int i = 0; i < pieces; ++i) {
        DocLayer layer = clip_layer(project, 0, i);
        layer.range = {10. * i / pieces, 10. * (i + 1) / pieces};
        // Ten pieces last one second each but start 1.15 apart, so 0.15 seconds are skipped at
        // each cut. The last ends at 10.65 + 1 = 11.65, still within the 12 seconds of the
        // recording.
        layer.props = {{"media.source_in", 1.15 * i + 0.3}};
        add_layer(project, std::move(layer));
    }
    return project;
}

// All at once, side by side.
Project videos_at_once(int count) {
    Project project = film_of({});
    for (int i = 0; i < count; ++i) {
        DocLayer layer = clip_layer(project, i, i);
        // Four columns of 480 x 270 fill the width, so 8 videos take two rows. Each needs its own
        // file, and make_files makes ten.
        layer.props = {{"position.x", 480. * (i % 4)},
                       {"position.y", 270. * (i / 4)},
                       {"scale.x", 0.25},
                       {"scale.y", 0.25}};
        add_layer(project, std::move(layer));
    }
    return project;
}

// A dissolve between two recordings, or between two parts of one.
Project dissolve(int recordings) {
    Project project = film_of({});
    // With one recording, both layers read the same file, 1.5 seconds apart. The opacity of the
    // upper one stays between 0.1 and 0.9, so neither layer can be left out of a frame.
    for (int i = 0; i < 2; ++i) {
        DocLayer layer = clip_layer(project, i % recordings, i);
        layer.props = {{"media.source_in", 1.5 * i}};
        if (i == 1) layer.channels = {{"opacity", keys(0.1, 0.9)}};
        add_layer(project, std::move(layer));
    }
    return project;
}

// A grid of photos with 24 megapixels, which all move and grow slowly.
Project photos(int count) {
    Project project = film_of({});
    for (int i = 0; i < count; ++i) {
        // Each photo is a medium of its own, although all of them name the same file.
        const std::string id = fill("photo-{}", i);
        project.media.push_back({id, MediaKind::Image, "photo.jpg"});
        DocLayer layer = test_layer("on-" + id, layer_kind::Media{id});
        // The scale is 0.06, which makes a photo 360 x 240. That is more than the grid's steps of
        // 190 and 200, so neighbours overlap.
        const double x = 190. * (i % 10), y = 200. * (i / 10), scale = 1800. / 6000 / 5;
        layer.channels = {{"position.x", keys(x, x + 60)},
                          {"position.y", keys(y, y + 30)},
                          {"scale.x", keys(scale, scale * 1.1)},
                          {"scale.y", keys(scale, scale * 1.1)}};
        add_layer(project, std::move(layer));
    }
    return project;
}

// A slide show. Each photo fills the picture and grows slowly for one second.
Project slides(int count) {
    Project project = film_of({});
    for (int i = 0; i < count; ++i) {
        const std::string id = fill("photo-{}", i);
        project.media.push_back({id, MediaKind::Image, "photo.jpg"});
        DocLayer layer = test_layer("on-" + id, layer_kind::Media{id});
        layer.range = {10. * i / count, 10. * (i + 1) / count};
        // 0.32 * 6000 = 1920, exactly the width, and 0.32 * 4000 = 1280 is more than the height,
        // so no edge shows.
        layer.channels = {{"scale.x", keys(0.32, 0.34)}, {"scale.y", keys(0.32, 0.34)}};
        add_layer(project, std::move(layer));
    }
    return project;
}

// ---- Measuring

using Clock = std::chrono::steady_clock;

double seconds_since(Clock::time_point start) {
    return std::chrono::duration<double>(Clock::now() - start).count();
}

// A film that is ready to draw. The functions below differ only in which frames they ask for and
// how they turn the times into a cost.
struct Drawing {
    PreparedDocument document;
    std::shared_ptr<FrameRenderer> renderer;

    void draw(int64_t frame) {
        check(render_frame_pixels(*renderer, document, frame, false), fmt_engine_error);
    }
};

// The clock starts after the document and the renderer were made, but it includes whatever the
// first frame itself has to load.
double first_picture(Drawing& film) {
    const auto start = Clock::now();
    film.draw(0);
    return seconds_since(start);
}

// Returns the median time of consecutive frames.
double each_frame(Drawing& film) {
    std::vector<double> times;
    for (int i = 0; i < 40; ++i) {
        const auto start = Clock::now();
        film.draw(i);
        // The first ten frames only warm up. The median of the other 30 ignores single slow
        // frames.
        if (i >= 10) times.push_back(seconds_since(start));
    }
    std::ranges::nth_element(times, times.begin() + times.size() / 2);
    return times[times.size() / 2];
}

// Plays the film in real time and returns how many frames it has for each one that was shown. This needs a
// quiet machine: if all cores are busy, files open seconds later.
double played(Drawing& film) {
    constexpr int frames = 300;
    constexpr double rate = 30;
    film.draw(0);
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    const auto start = Clock::now();
    int shown = 0;
    // The clock chooses the frame, so a slow one makes the film skip those that passed meanwhile.
    // If 285 of the 300 are shown, the cost is 300 / 285, about 1.05. Frame 0 is drawn in any
    // case, so `shown` can't be 0.
    for (int now = 0, last = -1; now < frames; now = int(seconds_since(start) * rate)) {
        if (now == last) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            continue;
        }
        film.draw(last = now);
        ++shown;
    }
    return double(frames) / shown;
}

// `small` and `large` are passed to `film` as they are and needn't be amounts: the dissolve goes
// from 2 recordings to 1, and the rows about grain use them to choose a variant.
struct Row {
    const char* name;
    Project (*film)(int size);
    double (*cost)(Drawing& film);
    int small, large;
    double most;  // the allowed multiple of the smaller film's cost
};
// Where the size doubles, 2.3 allows 15 percent more than an even growth, as 4.6 does for four
// times the size. 1 / 0.95 means that at least 95 percent of the frames were shown, if the smaller
// film showed all of them. A film's process finds its row by the index in this array.
constexpr Row rows[] = {
    {"playing one clip, and ten with cuts", clips_in_a_row, played, 1, 10, 1 / 0.95},
    {"playing one recording, and ten pieces of it", interview, played, 1, 10, 1 / 0.95},
    {"playing one slide, and ten", slides, played, 1, 10, 1 / 0.95},
    {"the first picture of 4 and 8 videos", videos_at_once, first_picture, 4, 8, 2.3},
    {"a dissolve of two recordings, and within one", dissolve, each_frame, 2, 1, 1.3},
    {"5 and 10 photos", photos, each_frame, 5, 10, 2.3},
    {"25 and 50 photos", photos, each_frame, 25, 50, 2.3},
    {"2,500 and 5,000 layers", mixed_layers, each_frame, 2500, 5000, 2.3},
    {"16 and 32 large layers with shadows", large_shadowed_layers, each_frame, 16, 32, 2.3},
    {"32 and 64 large layers with shadows", large_shadowed_layers, each_frame, 32, 64, 2.3},
    {"4 and 8 layers of 4K with shadows", huge_shadowed_layers, each_frame, 4, 8, 2.3},
    {"5,000 and 10,000 letters", moving_letters, each_frame, 5000, 10000, 2.3},
    {"10 and 20 layers in space", layers_in_space, each_frame, 10, 20, 2.3},
    {"a frame of one moment, and of 4", open_shutter, each_frame, 1, 4, 4.6},
    {"a frame of 8 moments, and of 16", open_shutter, each_frame, 8, 16, 2.3},
    {"a frame without grain, and with it", film_grain, each_frame, 0, 1, 2.3},
    {"a frame with grain, and with a lens too", film_grain, each_frame, 1, 2, 2.3},
};

// ---- The comparison

// Prints the cost of a film and its memory in MB.
int draw_film(const Row& row, int size, const std::filesystem::path& folder) {
    // The caches come first so that they outlive the film prepared with them.
    EngineCaches caches;
    Drawing film{check(prepare_engine_document(
                           check(check_engine_document(row.film(size), folder), fmt_engine_error), caches),
                       fmt_engine_error),
                 create_frame_renderer(check(create_stage_gpu(), fmt_gpu_error))};
    const double cost = row.cost(film);
    // Linux gives the peak in kilobytes, for the whole life of the process. A second film in the
    // same process could therefore never show a smaller one.
    rusage used;
    getrusage(RUSAGE_SELF, &used);
    std::printf("%g %g\n", cost, double(used.ru_maxrss) / 1024);
    std::fflush(stdout);
    return 0;
}

// The start values lose against any real measurement.
struct Cost {
    double time = 1e9, memory = 0;
};

// Starts this same program again with the arguments that main expects for a single film, and reads
// the two numbers that draw_film prints. The shortest time is kept but the largest memory. Any
// other output is printed and ends the whole run with status 2.
void measure(Cost& best, size_t row, int size, const std::string& folder) {
    ChildCommand command{"/proc/self/exe"};
    command.add({"--film", std::to_string(row), std::to_string(size), folder});
    const ChildRun done = check(MediaResult<ChildRun>(run_child(command)));
    double time = 0, memory = 0;
    if (std::sscanf(done.output.c_str(), "%lf %lf", &time, &memory) != 2)
        std::puts((done.output + done.exit.error_text).c_str()), std::exit(2);
    best = {std::min(best.time, time), std::max(best.memory, memory)};
}

// Both sizes are measured in each round, so a slow spell of the machine affects both. The limit on
// memory applies to the larger of the two peaks, whichever film it belongs to.
bool compare(size_t number, const std::string& folder) {
    const Row& row = rows[number];
    Cost small, large;
    for (int i = 0; i < rounds; ++i) {
        measure(small, number, row.small, folder);
        measure(large, number, row.large, folder);
    }
    const double ratio = large.time / small.time, memory = std::max(small.memory, large.memory);
    const bool good = ratio <= row.most && memory <= max_memory;
    std::printf("%s %s: %.2f times (at most %.2f), %.0f MB; %.4g and %.4g\n", good ? "  " : "! ", row.name,
                ratio, row.most, memory, small.time, large.time);
    return good;
}

}  // namespace

int main(int count, char** arguments) {
    const std::vector<std::string_view> words(arguments + 1, arguments + count);
    // This must come before the files are made: the process of a film uses the folder of its
    // parent, which it gets as the last argument.
    if (count == 5 && words[0] == "--film")
        return draw_film(rows[std::atoi(arguments[2])], std::atoi(arguments[3]), arguments[4]);
    // Shows each row as soon as it is done, even if the output goes to a pipe.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const TempMediaDir folder = check(make_system_temp_dir("cliffs"));
    make_files(folder.path());
    bool good = true;
    for (size_t i = 0; i < std::size(rows); ++i) {
        const auto names = [&](std::string_view word) {
            return std::string_view(rows[i].name).contains(word);
        };
        // compare is called even after a row has failed, so every chosen row gets printed.
        if (words.empty() || std::ranges::any_of(words, names)) good &= compare(i, folder.path());
    }
    return !good;
}
