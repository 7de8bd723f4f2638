// link: stage-media
// Reads a 1080p H.264 film frame by frame and writes one from frames. Each may take at most 1.3 times as long
// as ffmpeg alone. Both take turns, so that other work on the machine slows down both.
#include "base/message.h"
#include "best_time.h"
#include "ffmpeg.h"
#include "stage-media/output/writer.h"
#include "stage-media/video/entry.h"

using namespace stage;

namespace {

// frame_count must be a multiple of distinct_frames, or ffmpeg alone would encode fewer frames
// than the engine's writer.
constexpr int frame_count = 240, distinct_frames = 24, rounds = 5;
constexpr FrameSize size{1920, 1080};

bool compare(const char* name, double ours, double alone) {
    std::printf("%s: %.2f ms a frame, ffmpeg alone %.2f ms, %.2f times (at most 1.3)\n", name,
                ours / frame_count, alone / frame_count, ours / alone);
    return ours <= 1.3 * alone;
}

bool compare_playing(const Ffmpeg& ffmpeg, const std::string& film) {
    double alone = 1e9, ours = 1e9;
    for (int i = 0; i < rounds; ++i) {
        // The decoded frames go to /dev/null, so this is the time for decoding without storing
        // anything.
        keep_best(alone, [&] { run(ffmpeg, {"-i", film, "-f", "rawvideo", "/dev/null"}); });
        // Opened anew in each round, so that reading starts at the beginning again, but outside
        // the timed part.
        MediaEntry entry = check(open_video(ffmpeg, film));
        keep_best(ours, [&] {
            // Asks for the middle of each frame's time, such as 0.5 / 30 for frame 0, so that
            // rounding can't lead to a neighbouring frame.
            for (int n = 0; n < frame_count; ++n) check(start_video_decoder(entry, (n + 0.5) / 30));
        });
    }
    return compare("playing", ours, alone);
}

// Keeps the first 24 frames in memory, so that no decoding is timed when they are written.
std::vector<std::shared_ptr<const Pixels>> read_frames(const Ffmpeg& ffmpeg, const std::string& film) {
    MediaEntry entry = check(open_video(ffmpeg, film));
    std::vector<std::shared_ptr<const Pixels>> frames;
    for (int n = 0; n < distinct_frames; ++n) {
        frames.push_back(check(start_video_decoder(entry, (n + 0.5) / 30)).pixels);
    }
    return frames;
}

bool compare_writing(const Ffmpeg& ffmpeg, const std::string& film, const std::filesystem::path& folder) {
    std::vector<std::shared_ptr<const Pixels>> frames = read_frames(ffmpeg, film);
    // The loop option counts repetitions after the first pass: 240 / 24 - 1 = 9 gives ten passes,
    // or 240 frames.
    std::string raw = folder / "raw", loops = std::to_string(frame_count / distinct_frames - 1);
    run(ffmpeg, {"-i", film, "-frames:v", std::to_string(distinct_frames), "-pix_fmt", "rgba", "-f",
                 "rawvideo", raw});
    OutputSettings settings;
    // The same quality as the -crf 20 given to ffmpeg alone, without which the two times couldn't
    // be compared.
    settings.quality = Crf{20};
    settings.size = size;
    double alone = 1e9, ours = 1e9;
    for (int i = 0; i < rounds; ++i) {
        keep_best(alone, [&] {
            run(ffmpeg, {"-stream_loop",
                         loops,
                         "-f",
                         "rawvideo",
                         "-pix_fmt",
                         "rgba",
                         "-s",
                         "1920x1080",
                         "-framerate",
                         "30",
                         "-i",
                         raw,
                         "-vf",
                         "scale=in_range=pc:out_color_matrix=bt709:out_range=tv,format=yuv420p",
                         "-c:v",
                         "libx264",
                         "-preset",
                         "fast",
                         "-crf",
                         "20",
                         "-movflags",
                         "+faststart",
                         (folder / "alone.mp4").native()});
        });
        // Done before the clock starts, so that every round writes a new file and removing the old
        // one costs nothing.
        std::filesystem::remove(folder / "ours.mp4");
        keep_best(ours, [&] {
            VideoOutput output = check(start_mp4_output(ffmpeg, folder / "ours.mp4", settings, false));
            for (int n = 0; n < frame_count; ++n) {
                // Goes through the stored frames again and again: frame 25 uses picture 1.
                const auto& pixels = frames[size_t(n % distinct_frames)];
                // Passes shared ownership of the pixels along with their address, so the same
                // picture can be sent repeatedly while frames keeps it.
                OutputFrame frame{
                    size.width, size.height, 8, false, {{pixels, pixels->data()}, pixels->size()}};
                if (!write_mp4_frame(output, std::move(frame))) std::exit(2);
            }
            // Belongs to the timed part, because the film is complete only after this. The time of
            // ffmpeg alone includes its ending as well.
            check(finish_mp4_output(std::move(output)));
        });
    }
    return compare("writing", ours, alone);
}

}  // namespace

int main() {
    Ffmpeg ffmpeg{check(locate_ffmpeg())};
    TempMediaDir folder = check(make_system_temp_dir("bench"));
    std::string film = folder.path() / "film.mp4";
    // The noise changes from frame to frame, which gives the encoder and decoder more to do than a
    // plain test picture would.
    run(ffmpeg,
        {"-f", "lavfi", "-i", fill("testsrc2=s=1920x1080:r=30,noise=alls=6,trim=end_frame={}", frame_count),
         "-pix_fmt", "yuv420p", "-c:v", "libx264", "-preset", "fast", film});
    bool plays = compare_playing(ffmpeg, film);
    // Runs before the results are combined, so writing is measured even if playing was too slow.
    bool writes = compare_writing(ffmpeg, film, folder.path());
    return !(plays && writes);
}
