// link: stage-engine
// A film as people make them, exported as H.264: at least 85 % of the speed at which ffmpeg alone encodes the
// same finished frames. Both take turns, so that other work on the machine slows down both.
#include <ctime>

#include "base/message.h"
#include "best_time.h"
#include "ffmpeg.h"
#include "stage-doc/check/test_project.h"
#include "stage-engine/render/film.h"
#include "stage-gpu/device.h"
#include "stage-media/temp_dir.h"

using namespace stage;

template <class T>
T check(Result<T, EngineError> result) {
    return check(std::move(result), fmt_engine_error);
}

namespace {

constexpr int64_t frame_count = 120;
constexpr int rounds = 3;
constexpr double least_speed = 0.85;

// ---- The film

Channel keys(double from, double to, double start = 0, double end = 4) {
    return {{{.time = start, .value = from, .interp = interp::Linear{}},
             {.time = end, .value = to, .interp = interp::Linear{}}}};
}

// Comes closer all the time.
DocLayer photograph() {
    DocLayer layer = test_layer("photograph", layer_kind::Media{"photo"});
    layer.props = {{"anchor.x", 1200.0}, {"anchor.y", 675.0}, {"position.x", 960.0}, {"position.y", 540.0}};
    layer.channels = {{"scale.x", keys(0.8, 1)}, {"scale.y", keys(0.8, 1)}};
    return layer;
}

// Turns and moves. Every tenth is soft, and one has a shadow.
DocLayer shape(int i) {
    const std::string id = fill("shape-{}", i);
    const GradientValue colors{{{0, {1, 0.2f, float(i % 5) / 5, 1}}, {1, {0.1f, float(i % 7) / 7, 1, 1}}}};
    const Part paint = test_part(id + "-fill", "shape_fill", {},
                                 {test_part(id + "-colors", "shape_linear",
                                            {{"gradient", colors}, {"start.x", -80.0}, {"end.x", 80.0}})});
    const Part outline = i % 2 ? test_part(id + "-star", "shape_star", {{"outer", 90.0}, {"inner", 45.0}})
                               : test_part(id + "-rect", "shape_rect", {{"width", 160.0}, {"height", 110.0}});
    DocLayer layer = test_layer(id);
    const double x = 120 + i % 7 * 270, y = 150 + i / 7 * 300;
    layer.props = {{"position.y", y}};
    layer.channels = {{"position.x", keys(x, x + 150)}, {"rotation", keys(0, 90 + i * 10)}};
    layer.parts[PartList::Shapes] = {test_part(id + "-shape", "shape", {}, {outline, paint})};
    if (i % 10 == 3)
        layer.parts[PartList::Effects] = {test_part(id + "-blur", "gaussian_blur", {{"blurriness", 12.0}})};
    if (i == 8)
        layer.parts[PartList::Effects] = {
            test_part(id + "-shadow", "drop_shadow", {{"distance", 10.0}, {"softness", 20.0}})};
    return layer;
}

// One character after the other.
DocLayer line(int i) {
    const std::string text = "Every letter has its own time";
    DocLayer layer = test_layer(fill("line-{}", i), layer_kind::Text{});
    layer.props = {{"text", text},
                   {"font.family", std::string("Sans")},
                   {"font.size", 72.0},
                   {"position.x", 200.0 + i * 80},
                   {"position.y", 620.0 + i * 110}};
    for (uint32_t at = 0; at < text.size(); ++at) {
        const double start = i * 0.5 + at * 0.08;
        layer.char_channels.push_back({"opacity", at, at + 1, keys(0, 1, start, start + 0.3).keys});
    }
    return layer;
}

DocLayer vignette() {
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
    project.fonts = {{"Sans", "sans.ttf"}};
    project.media = {{"photo", MediaKind::Image, "photo.jpg"}};
    project.scenes = {{.id = "scene", .name = "", .range = {0, 4}, .artboard = "board"}};
    project.artboards = {test_artboard("board", layers)};
    project.artboards[0].width = 1920, project.artboards[0].height = 1080;
    return project;
}

PreparedDocument prepare(const std::filesystem::path& folder) {
    EngineCaches caches;
    return check(prepare_engine_document(check(check_engine_document(film(), folder)), caches));
}

// ---- The comparison

void write_frames(FrameRenderer& renderer, const std::filesystem::path& folder) {
    PreparedDocument document = prepare(folder);
    std::FILE* raw = std::fopen((folder / "raw").c_str(), "wb");
    for (int64_t n = 0; n < frame_count; ++n) {
        const RenderedFrame frame = check(render_frame_pixels(renderer, document, n, true));
        std::fwrite(frame.pixels.get(), 1, frame.bytes(), raw);
    }
    std::fclose(raw);
}

void encode(const Ffmpeg& ffmpeg, const std::filesystem::path& folder) {
    run(ffmpeg, {"-f", "rawvideo", "-pix_fmt", "rgba", "-s", "1920x1080", "-framerate", "30", "-i",
                 (folder / "raw").native(), "-vf",
                 "scale=in_range=pc:out_color_matrix=bt709:out_range=tv,format=yuv420p", "-c:v", "libx264",
                 "-preset", "fast", "-crf", "20", (folder / "alone.mp4").native()});
}

void export_film(FrameRenderer& renderer, const Ffmpeg& ffmpeg, const std::filesystem::path& folder) {
    std::filesystem::remove(folder / "ours.mp4");
    PreparedDocument document = prepare(folder);
    FilmExport film = check(start_film(renderer, document,
                                       {.path = folder / "ours.mp4",
                                        .ffmpeg = ffmpeg,
                                        .quality = Crf{20},
                                        .end = frame_count,
                                        .sound = false}));
    while (check(advance_film(film))) {
    }
    check(finish_film(std::move(film)));
}

}  // namespace

int main() {
    const Ffmpeg ffmpeg{check(locate_ffmpeg())};
    const TempMediaDir folder = check(make_system_temp_dir("bench"));
    const std::filesystem::path& at = folder.path();
    run(ffmpeg,
        {"-f", "lavfi", "-i", "mandelbrot=s=2400x1350", "-frames:v", "1", (at / "photo.jpg").native()});
    std::filesystem::copy_file("/usr/share/fonts/truetype/noto/NotoSans-Bold.ttf", at / "sans.ttf");

    const auto renderer = create_frame_renderer(check(create_stage_gpu(), fmt_gpu_error));
    write_frames(*renderer, at);
    double alone = 1e9, ours = 1e9;
    const std::clock_t before = std::clock();  // of this program's threads, not of its children
    for (int i = 0; i < rounds; ++i) {
        keep_best(alone, [&] { encode(ffmpeg, at); });
        keep_best(ours, [&] { export_film(*renderer, ffmpeg, at); });
    }
    const double busy = 1000.0 * double(std::clock() - before) / CLOCKS_PER_SEC / rounds;
    std::printf("export: %.1f ms a frame, ffmpeg alone %.1f ms: %.0f %% of its speed (at least %.0f %%)\n",
                ours / frame_count, alone / frame_count, 100 * alone / ours, 100 * least_speed);
    std::printf("beside the encoder: %.1f ms of processor time a frame\n", busy / frame_count);
    return alone < least_speed * ours;
}
