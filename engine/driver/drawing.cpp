// Requests for pictures and films.
#include <algorithm>
#include <functional>
#include <future>

#include "base/files.h"
#include "driver/requests.h"
#include "stage-engine/render/film.h"
#include "stage-engine/support/support.h"
#include "stage-gpu/device.h"
#include "stage-media/still/encode.h"

namespace stage::driver {

// Kept from one picture to the next.
struct Drawing {
    SharedGpu gpu;
    // Belongs to the device above, and is replaced together with it.
    std::shared_ptr<FrameRenderer> renderer;
    EngineCaches caches;
};

namespace {

constexpr std::pair<std::string_view, VideoCodec> formats[] = {
    {"mp4", VideoCodec::H264},
    {"hevc", VideoCodec::Hevc},
    {"prores422", VideoCodec::ProRes422},
    {"prores4444", VideoCodec::ProRes4444},
    {"png_mov", VideoCodec::PngMov},
    {"vp9", VideoCodec::Vp9},
    {"av1", VideoCodec::Av1},
    {"gif", VideoCodec::Gif},
};

// Within this namespace the name hides the driver's own error_of, so that one is called with its
// namespace.
Error error_of(const EngineError& error) {
    return driver::error_of(fmt_engine_error(error));
}

// Translates the engine's errors, so that TRY can pass them on from functions that return an
// Error.
template <class T>
Result<T, Error> engine(Result<T, EngineError> result) {
    if (!result) return fail(error_of(result.error()));
    return *std::move(result);
}

// If the device is lost, only the frame being drawn fails: the next one gets a new device.
Result<void, Error> open_device(Drawing& drawing) {
    if (drawing.gpu && !gpu_loss(*drawing.gpu)) return {};
    // If this fails, the old device and renderer are still in place, and the next request tries
    // again.
    auto gpu = create_stage_gpu();
    if (!gpu) return fail(driver::error_of(fmt_gpu_error(gpu.error())));
    drawing.gpu = *std::move(gpu);
    drawing.renderer = create_frame_renderer(drawing.gpu);
    return {};
}

// Waits until the device is open.
using FindRenderer = std::function<Result<FrameRenderer*, Error>()>;

// Calls use(document, find_renderer) with the current document while the device is still being opened.
template <class Use>
auto with_document(Driver& driver, Use&& use)
    -> decltype(use(std::declval<PreparedDocument&>(), std::declval<FindRenderer>())) {
    if (!driver.drawing) driver.drawing = std::make_shared<Drawing>();
    Drawing& drawing = *driver.drawing;
    // Until the result is fetched, the other thread may be writing the device and renderer, so
    // nothing here may touch them. The last owner of a future from std::async waits for its
    // thread, so the early returns below do not leave it running. It is shared because
    // find_renderer may be called more than once, as in an export that is written twice.
    const auto device = std::async(std::launch::async, open_device, std::ref(drawing)).share();
    CheckedDocumentPtr checked = TRY(
        engine(check_engine_document(driver.session.current, driver.folder, drawing.caches.document.get())));
    PreparedDocument document = TRY(engine(prepare_engine_document(std::move(checked), drawing.caches)));
    auto result = use(document, [&]() -> Result<FrameRenderer*, Error> {
        // The shared result can only be read, so TRY gets a copy.
        TRY(Result<void, Error>(device.get()));
        return drawing.renderer.get();
    });
    // Also runs when `use` has failed, so the caches are kept for the next request. It consumes
    // the document, so it must come after the last use of it.
    drawing.caches = prune_engine_caches(std::move(document));
    return result;
}

Result<int64_t, Error> frame_number(const Request& request, std::string_view name) {
    const double number = TRY(request.number(name));
    // The limit keeps the number well within int64_t, and something that is not a number fails the
    // test too. Fractions are cut off, so 2.9 means frame 2.
    if (std::abs(number) < 1e15) return int64_t(number);
    return fail(driver::error_of("there is no such frame"));
}

Result<FilmSettings, Error> film_settings(const Request& request, const PreparedDocument& document) {
    FilmSettings settings;
    settings.path = TRY(request.text("out"));
    // Without a format the codec stays the default of FilmSettings.
    if (request.source("format")) {
        const std::string name = TRY(request.text("format"));
        const auto format = std::ranges::find(formats, name, &std::pair<std::string_view, VideoCodec>::first);
        if (format == std::end(formats)) return fail(driver::error_of("there is no such format"));
        settings.codec = format->second;
    }
    using enum VideoCodec;
    settings.alpha = settings.codec == ProRes4444 || settings.codec == PngMov;
    if (codec_takes_quality(settings.codec)) {
        const double crf = request.source("crf") ? TRY(request.number("crf")) : 20;
        // Tested before the conversion, which is undefined for values that do not fit. A quality
        // of 22.7 becomes 22.
        if (!(crf >= 0 && crf < 1000)) return fail(driver::error_of("there is no such quality"));
        settings.quality = Crf{uint32_t(crf)};
    }
    const CheckedDocument& checked = *document.checked;
    // The whole film, unless the request names its own start or end.
    settings.end = frame_of_bound(checked.project().fps, checked.duration);
    if (request.source("start")) settings.start = TRY(frame_number(request, "start"));
    if (request.source("end")) settings.end = TRY(frame_number(request, "end"));
    settings.sound = settings.codec != Gif;
    return settings;
}

// Returns how many frames were written. The renderer is asked for as late as possible, because
// that call waits for the device.
Result<int64_t, Error> write_film(PreparedDocument& document, const FindRenderer& find_renderer,
                                  const FilmSettings& settings) {
    FilmExport film = TRY(engine(start_film(document, settings)));
    // Reads pictures and videos while the encoder and the device start. An error here can be ignored, as it
    // comes up again when the frame is drawn.
    (void)plan_frame_scene(document, settings.start, true);
    film.renderer = TRY(find_renderer());
    while (TRY(engine(advance_film(film)))) {
    }
    // Read before the film is moved away.
    const int64_t frames = film.written;
    TRY(engine(finish_film(std::move(film))));
    return frames;
}

}  // namespace

Answer unsupported_features(Driver& driver, const Request&) {
    // Works on the document alone, so no device is opened for it.
    const Issues issues = list_unsupported_features(*driver.session.current, driver.folder);
    return JsonValue::Object{{"issues", issues_to_json(issues)}};
}

Answer frame_picture(Driver& driver, const Request& request) {
    const std::string out = TRY(request.text("out"));
    const int64_t number = TRY(frame_number(request, "frame"));
    // The frame is read back before the caches are pruned; the picture is then encoded and written
    // without the document.
    const RenderedFrame frame = TRY(with_document(
        driver,
        [&](PreparedDocument& document, const FindRenderer& find_renderer) -> Result<RenderedFrame, Error> {
            // The scene is planned first, so that this work overlaps with the opening of the
            // device.
            const Scene scene = TRY(engine(plan_frame_scene(document, number, true)));
            return engine(render_and_read_frame(*TRY(find_renderer()), scene));
        }));
    auto png = encode_png({frame.width, frame.height}, {frame.pixels.get(), frame.bytes()});
    if (!png) return fail(driver::error_of(png.error()));
    if (auto written = write_file(out, *png); !written) return fail(driver::error_of(written.error()));
    return out;
}

Answer export_film(Driver& driver, const Request& request) {
    // Encoding starts before it is certain that the program found is really ffmpeg.
    auto located = std::async(std::launch::async, [] { return locate_ffmpeg(); });
    return with_document(driver,
                         [&](PreparedDocument& document, const FindRenderer& find_renderer) -> Answer {
                             FilmSettings settings = TRY(film_settings(request, document));
                             settings.ffmpeg.program = guess_ffmpeg();
                             // The result is not looked at yet: an error may come from a wrong
                             // guess, and then the second attempt replaces it.
                             auto frames = write_film(document, find_renderer, settings);
                             // Waits for the search. If no program is found, the request fails
                             // even if the guess has written a film.
                             const auto program = located.get();
                             if (!program) return fail(driver::error_of(fmt_media_error(program.error())));
                             // With another program the whole film is written again from its first
                             // frame, with the same settings and the same document.
                             if (*program != settings.ffmpeg.program) {
                                 settings.ffmpeg.program = *program;
                                 frames = write_film(document, find_renderer, settings);
                             }
                             return TRY(std::move(frames));
                         });
}

}  // namespace stage::driver
