// Tests the media library with real files, and its server with valid and forged requests.
#include "media/server.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <condition_variable>
#include <fstream>
#include <future>
#include <set>

#include "base/message.h"
#include "base/process/process.h"
#include "media/frames.h"
#include "media/library.h"
#include "media/test_folder.h"
#include "stage-media/still/still.h"
#include "stage-media/video/convert.h"

namespace app {
namespace {

namespace fs = std::filesystem;
using stage::fill;
using testing::HasSubstr;
using testing::StartsWith;

// Tests talk to the real server over a plain socket, so they check the exact bytes of an answer.
// The folder and the server's handle are static and shared within a suite, whereas `app` is new
// for each test. Files that one test writes stay for the next, so a new test needs ids and file
// names of its own.
class Media : public testing::Test {
  protected:
    // googletest runs this once for Media and again for LargeFilm, which inherits it. `folder` has
    // to be set before `make`, which runs ffmpeg there. The second time, media_server_ensure
    // returns the server that already runs.
    static void SetUpTestSuite() {
        folder = media_test_folder();
        fs::create_directories(folder / "data/videos/job1");
        // One second of film with a tone. Its ten pictures get brighter.
        make({"-f", "lavfi", "-i", "color=black:s=160x90:r=10:d=1,format=gray,geq=lum='N*20+20'", "-f",
              "lavfi", "-i", "sine=d=1", "-pix_fmt", "yuv420p", "-c:a", "aac", "film.mp4"});
        server = *media_server_ensure();
    }

    // A failed ASSERT leaves only this function. The test then counts as failed, but its next
    // lines still run and may meet a missing file.
    static void make(std::initializer_list<std::string_view> arguments) {
        // Without `-y`, ffmpeg wouldn't replace an output file that already exists.
        stage::ChildCommand command{find_ffmpeg()->string(), {"-v", "error", "-y"}};
        command.add(arguments);
        command.folder = folder;
        ASSERT_TRUE(stage::run_child(command)->exit.succeeded());
    }

    // Sends these bytes to the server and returns its whole answer.
    static std::string send(std::string_view bytes) {
        const int peer = socket(AF_INET, SOCK_STREAM, 0);
        sockaddr_in address = {};
        address.sin_family = AF_INET, address.sin_port = htons(server.port);
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        EXPECT_EQ(connect(peer, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
        (void)!write(peer, bytes.data(), bytes.size());
        // Ends the request from this side, so a server waiting for the rest of an incomplete one
        // learns that nothing more comes. The other direction stays open for the answer.
        shutdown(peer, SHUT_WR);
        std::string answer;
        char piece[65536];
        // Reads until the server closes the connection. If it closes without answering, the result
        // is an empty string, which the tests of malformed requests expect.
        for (ssize_t size; (size = read(peer, piece, sizeof piece)) > 0;) answer.append(piece, size_t(size));
        close(peer);
        return answer;
    }
    // `headers` holds complete lines with their own \r\n, because the format adds just the blank
    // line that ends the request.
    static std::string get(const std::string& url, std::string_view headers = "",
                           std::string_view method = "GET") {
        const size_t path = url.starts_with("http") ? url.find('/', 7) : 0;
        return send(fill("{} {} HTTP/1.1\r\n{}\r\n", method, url.substr(path), headers));
    }
    // The answer must contain the blank line after the headers, so compare the result of `get`
    // itself where no answer is expected.
    static std::string body(const std::string& answer) { return answer.substr(answer.find("\r\n\r\n") + 4); }
    // Signs any id, even an invalid one, so that a request can pass the signature check and reach
    // the checks behind it.
    static std::string job_url(const std::string& id) {
        return fill("/media/{}/{}?s=1", media_url_signature(server.key, "job", id), id);
    }

    static inline fs::path folder;
    static inline MediaServerHandle server;
    App app;
};

TEST_F(Media, ServesPartsOfSignedFilesOnly) {
    // The folder holds two videos, and the answer below must be the ten bytes of the mp4.
    std::ofstream(folder / "data/videos/job1/video.webm") << "other";
    std::ofstream(folder / "data/videos/job1/video.mp4") << "0123456789";
    const std::string url = job_url("job1");
    EXPECT_THAT(
        get(url),
        testing::AllOf(StartsWith("HTTP/1.1 200 OK\r\nContent-Type: video/mp4\r\nContent-Length: 10\r\n"),
                       testing::EndsWith("\r\n\r\n0123456789")));
    // Extra slashes at the start, odd capitals in the header's name and spaces around its value
    // must not matter. Both ends of a range are included, so 2-4 means three bytes.
    EXPECT_THAT(get("//" + url, "rAnge:  bytes=2-4 \r\n"),
                testing::AllOf(StartsWith("HTTP/1.1 206 "), HasSubstr("Content-Range: bytes 2-4/10\r\n"),
                               testing::EndsWith("\r\n\r\n234")));
    // The last of ten bytes has the position 9, so a range from 10 has nothing to send.
    EXPECT_THAT(get(url, "Range: bytes=10-\r\n"),
                testing::AllOf(StartsWith("HTTP/1.1 416 "), HasSubstr("Content-Range: bytes */10\r\n")));
    EXPECT_EQ(body(get(url, "", "HEAD")), "");
    EXPECT_THAT(get(url, "", "OPTIONS"), StartsWith("HTTP/1.1 204 "));

    std::string forged = url;
    // `/media/` takes the positions 0 to 6, so position 8 is the second character of the
    // signature. Swapping it for a different digit keeps the length.
    forged[8] = forged[8] == '0' ? '1' : '0';
    // The status shows which check refused: 403 is the signature, 400 an invalid id with a valid
    // signature, and 404 a valid id without a file. The id with slashes gets 403 although it was
    // signed, while `..` alone gets as far as 400.
    const std::pair<std::string, const char*> refused[] = {
        {forged, "403"},
        {"/media//job1", "403"},
        {"/media/x", "403"},
        {"/", "403"},
        {url.substr(0, url.find('?')) + "/..", "403"},
        {job_url("../../etc"), "403"},
        {job_url(".."), "400"},
        {job_url("a-b"), "400"},
        {job_url("%2e%2e"), "400"},
        {job_url("job2"), "404"},
        // A signature for one kind of address isn't valid for the other.
        {fill("/{}/efile/job1-0", media_url_signature(server.key, "job", "job1")), "403"},
        {fill("/{}/efile/job1-0", media_url_signature(server.key, "editor", "job1")), "404"},
    };
    for (const auto& [path, status] : refused)
        EXPECT_THAT(get(path), StartsWith(fill("HTTP/1.1 {} ", status))) << path;
    EXPECT_THAT(get(url, "", "POST"), StartsWith("HTTP/1.1 405 "));
    EXPECT_THAT(get(url, "", "get"), StartsWith("HTTP/1.1 405 "));
    EXPECT_EQ(get("/" + std::string(9000, 'a')), "");
    EXPECT_EQ(send("GET /\xff HTTP/1.1\r\n\r\n"), "");
    EXPECT_EQ(send("GET / HTTP/1.1\r\n"), "");  // incomplete request
}

TEST_F(Media, ImportsFilmsWithStripSoundAndFrames) {
    const std::string id = "m1_0";
    std::mutex lock;
    std::condition_variable came;
    std::string ready;
    // Listens before the import, since the event could otherwise come too early to be noticed. It
    // may arrive on another thread, hence the lock around `ready`.
    app.events.listen("editor-media://ready", [&](const std::string& json) {
        std::lock_guard guard(lock);
        ready = json;
        came.notify_all();
    });
    const auto entry = import_editor_media_file(app, "p", id, "film", folder / "film.mp4");
    ASSERT_TRUE(entry) << entry.error();
    EXPECT_EQ(std::tuple(entry->kind, entry->width, entry->height, entry->fps, entry->has_audio),
              std::tuple("video", 160u, 90u, 10.0, true));
    {
        std::unique_lock guard(lock);
        // The condition also holds if the event came before the wait. The event carries JSON, so
        // the id is compared with its quotes.
        ASSERT_TRUE(came.wait_for(guard, std::chrono::seconds(60), [&] { return ready == "\"m1_0\""; }));
    }
    const std::string strip = get(entry->strip_url);
    EXPECT_THAT(strip, HasSubstr("public, max-age=86400"));
    const auto still = stage::decode_jpeg(body(strip));
    ASSERT_TRUE(still);
    // The strip has 60 tiles side by side. At a height of 72, a 160x90 picture becomes 128 wide.
    EXPECT_EQ(std::pair(still->size.width, still->size.height), std::pair(60 * 128u, 72u));
    // Reads the first channel of a tile's top left pixel, at four bytes a pixel: tile 50 starts at
    // byte 50 * 128 * 4 = 25600. One channel is enough for gray pictures.
    const auto tile = [&](size_t at) { return int(still->pixels[at * 128 * 4]); };  // must get brighter
    EXPECT_GT(tile(50), tile(20) + 80);
    EXPECT_GE(tile(59), tile(50));

    const auto light = [&](const std::string& query) {
        std::string url = entry->url;
        // Swaps the kind of address but keeps the signature, which covers the scope and the id and
        // so fits both kinds.
        const auto frame =
            stage::decode_jpeg(body(get(url.replace(url.find("efile"), 5, "eframe") + "?" + query)));
        return frame ? int(frame->pixels[0]) : -1;
    };
    // Picture N has the brightness N * 20 + 20, so these two have about 180 and 80.
    EXPECT_GT(light("f=8&fps=10"), light("f=3&fps=10") + 80);
    // At ten pictures a second, 0.8 seconds is picture 8. The tolerance leaves room for losses of
    // compression.
    EXPECT_NEAR(light("t=0.8&fps=30"), light("f=8&fps=10"), 3);
    EXPECT_NEAR(light("f=1e300&fps=nan&h=-5"), light("f=9&fps=10"), 3);  // after the end: the last picture
    EXPECT_NEAR(light("t=1e300"), light("f=9&fps=10"), 3);
    clear_frame_streams();

    EXPECT_EQ(body(get(entry->url)).size(), fs::file_size(folder / "film.mp4"));
    EXPECT_EQ(list_editor_media(app, "p")->size(), 1u);
    // A hyphen isn't allowed in an id; in addresses it separates the id from the number after it.
    EXPECT_EQ(remove_editor_media_items({{"m-1"}}).error(), "잘못된 미디어예요");
    EXPECT_TRUE(remove_editor_media_items({{id}}));
    EXPECT_THAT(get(entry->url), StartsWith("HTTP/1.1 404 "));
    EXPECT_EQ(load_editor_media(id).error(), "미디어를 찾지 못했어요");
    // Removing an item deletes what was cached under its id, but not the user's own file.
    EXPECT_TRUE(fs::exists(folder / "film.mp4"));
    for (const auto& left : fs::directory_iterator(folder / "data/editor/cache"))
        EXPECT_THAT(left.path().filename().native(), testing::Not(StartsWith(id)));
}

TEST_F(Media, HalvesPicturesAsOftenAsWanted) {
    make({"-f", "lavfi", "-i", "testsrc=s=400x300", "-frames:v", "1", "large.png"});
    const auto entry = import_editor_media_file(app, "p", "large", "large.png", folder / "large.png");
    ASSERT_TRUE(entry) << entry.error();
    const auto size = [&](const char* query) {
        const auto shown = stage::decode_jpeg(body(get(entry->url + query)));
        return shown ? std::pair(shown->size.width, shown->size.height) : std::pair(0u, 0u);
    };
    // `half` counts halvings: 400x300 becomes 200x150 and then 100x75. A huge count ends at one
    // pixel, and the values below that make no sense return the original bytes.
    EXPECT_EQ(size("?half=2"), std::pair(100u, 75u));
    EXPECT_EQ(size("?half=1e300"), std::pair(1u, 1u));
    for (const char* query : {"", "?half=nan", "?half=-5"})
        EXPECT_EQ(body(get(entry->url + query)).size(), fs::file_size(folder / "large.png")) << query;
}

TEST_F(Media, MakesStripsOfBanners) {
    make({"-f", "lavfi", "-i", "testsrc=s=1920x64:r=2:d=2", "-pix_fmt", "yuv420p", "banner.mp4"});
    const auto entry = import_editor_media_file(app, "q", "m10_0", "banner", folder / "banner.mp4");
    ASSERT_TRUE(entry) << entry.error();
    std::ofstream(folder / "strip.jpg", std::ios::binary) << body(get(entry->strip_url));
    // The banner is 30 times as wide as high. Tiles 72 high would be 2160 wide, and 60 of them,
    // 129600, exceed the 65535 pixels that JPEG allows. With tiles of 540x18, the last one starts
    // at 59 * 540 = 31860.
    make({"-i", "strip.jpg", "-vf", "crop=540:18:31860:0", "last.png"});  // fails if there is no such place
}

TEST_F(Media, SendsFilmsToPlayersWithoutTheirSound) {
    for (const char* name : {"sounds.mp4", "sounds.mkv"}) {
        make({"-i", "film.mp4", "-c", "copy", name});
        const auto entry = import_editor_media_file(app, "q", "m6_0", name, folder / name);
        ASSERT_TRUE(entry) << entry.error();
        const std::string bytes = body(get(entry->play_url));
        // The size must stay that of the file although the sound is hidden, so lengths and byte
        // positions still fit.
        EXPECT_EQ(bytes.size(), fs::file_size(folder / name));
        std::ofstream(folder / "played", std::ios::binary) << bytes;
        const auto played = probe_media_file(folder / "played");
        EXPECT_TRUE(played && played->has_video && !played->has_audio) << name;
    }
}

// Returns the brightness of a film's picture at a given time, as pages get it.
int light_at(const MediaJob& job, double time) {
    const FramePicture frame = editor_frame_at_time(job, {.time = time, .height = 64});
    const auto still = stage::decode_jpeg(frame ? *frame : "");
    return still ? still->pixels[0] : -1;
}

TEST_F(Media, ShowsEachPictureOfARecordingThatStoodStill) {
    // Keeps the first picture and those from one second on: 1 + 30 pictures in 1.5 seconds, about
    // 21 a second on average. `vfr` leaves the gap as it is instead of filling it with copies.
    make({"-f", "lavfi", "-i", "color=black:s=64x64:r=60:d=1.5,format=gray,geq=lum='N*2'", "-vf",
          "select='not(n)+gte(t,1)'", "-vsync", "vfr", "-pix_fmt", "yuv420p", "-qp", "1", "still.mp4"});
    const MediaJobPtr job = register_media_job("m4_0", folder / "still.mp4", 1.5);
    EXPECT_LT(job->probe().fps, 25);
    EXPECT_LT(light_at(*job, 0.99), 3);
    std::set<int> seen;
    // Steps of 1/60 second follow the real times of the pictures. Steps by the average rate would
    // skip some, and the set would have fewer than 30 values.
    for (int i = 0; i < 30; ++i) seen.insert(light_at(*job, 1 + i / 60.0));
    EXPECT_EQ(seen.size(), 30u);
    clear_frame_streams();
}

TEST_F(Media, TonesPhonesFilmsDownAsFilmsOfTheProgramDo) {
    make({"-f", "lavfi", "-i",
          "color=black:s=64x64:r=5:d=1,format=yuv420p10le,geq=lum=721:cb=512:cr=512,setparams=colorspace="
          "bt2020nc:color_primaries=bt2020:color_trc=arib-std-b67",
          "-c:v", "libx265", "-x265-params", "log-level=none", "-color_primaries", "bt2020", "-color_trc",
          "arib-std-b67", "-colorspace", "bt2020nc", "phone.mp4"});
    const MediaJobPtr job = register_media_job("m5_0", folder / "phone.mp4", 1);
    // In the film, 721 in the 10-bit video range is (721 - 64) / 876 = 0.75. Here two bytes of 191
    // form 49087 of 65535, also about 0.75, in either byte order.
    const std::vector<uint8_t> white(8, 191);  // three quarters of full brightness, like paper in a film
    std::vector<uint8_t> shown(4);
    stage::hdr_to_rgba(white, "arib-std-b67", shown);
    EXPECT_NEAR(light_at(*job, 0), shown[0], 3);
    clear_frame_streams();
}

// A film of 80 frames that get brighter. It is so large that ffmpeg has to wait for whoever reads its
// pictures.
class LargeFilm : public Media {
  protected:
    void SetUp() override {
        // The top 32 rows carry the brightness, N * 3, which reaches 237 at frame 79 and so never
        // overflows. The noise below them compresses badly and makes the film large.
        make({"-f", "lavfi", "-i",
              "color=black:s=640x360:r=10:d=8,format=gray,geq=lum='if(lt(Y,32),N*3,random(0)*255)'",
              "-pix_fmt", "yuv420p", "-qp", "10", "large.mp4"});
        job = register_media_job("m7_0", folder / "large.mp4", 8);
    }
    // Ends the readers, since the next test looks at the ffmpeg processes that run.
    void TearDown() override { clear_frame_streams(); }

    int light(uint64_t frame) const {
        const FramePicture shown = editor_frame_by_index(*job, {.fps = 10, .frame = frame});
        const auto still = stage::decode_jpeg(shown ? *shown : "");
        return still ? still->pixels[0] : -1;
    }
    // Finds direct children of this process by /proc/ID/stat, whose fields start with id, name in
    // parentheses, state and parent. Entries without such a file fail to parse and are skipped.
    static std::vector<pid_t> running_ffmpegs() {
        std::vector<pid_t> found;
        for (const auto& process : fs::directory_iterator("/proc")) {
            std::ifstream stat(process.path() / "stat");
            std::string name, state;
            pid_t id = 0, parent = 0;
            if (stat >> id >> name >> state >> parent && parent == getpid() && name == "(ffmpeg)")
                found.push_back(id);
        }
        return found;
    }

    MediaJobPtr job;
};

// Linux may do that when memory runs out. The film mustn't freeze then.
TEST_F(LargeFilm, GoesOnAfterFfmpegWasKilled) {
    const int first = light(0);
    const std::vector<pid_t> readers = running_ffmpegs();
    ASSERT_GE(readers.size(), 1u);
    for (const pid_t id : readers) kill(id, SIGKILL);
    EXPECT_NEAR(light(70) - first, 70 * 3, 12);
}

// Otherwise it would stand still whenever a part has been shown.
TEST_F(LargeFilm, IsReadAheadWhilePlayingBackwards) {
    const auto expect = [&](uint64_t frame) { EXPECT_NEAR(light(frame), frame * 3, 1) << frame; };
    // After going back from 79 to 61, one ffmpeg must already be reading the part before, although
    // no frame of it has been asked for.
    for (uint64_t frame = 79; frame > 60; --frame) expect(frame);
    const std::vector<pid_t> readers = running_ffmpegs();
    ASSERT_EQ(readers.size(), 1u);
    std::string command;
    // The arguments are separated by null bytes, not line ends, so one getline gets them all.
    std::getline(std::ifstream(fill("/proc/{}/cmdline", readers[0])), command);
    EXPECT_THAT(command, HasSubstr("large.mp4"));
    EXPECT_THAT(command, testing::Not(HasSubstr("-ss")));  // it already reads the film's beginning

    for (uint64_t frame = 60; frame > 20; --frame) expect(frame);
    for (uint64_t frame : {21, 22, 23, 24, 25, 26, 79, 78, 77, 76, 75, 74, 73, 72, 71, 70, 5, 4, 50, 0})
        expect(frame);  // turns and jumps
}

// Web views wait for each picture that they have asked for, so scrubbing would have to wait for old places.
TEST_F(Media, StopsReadingForAPageThatIsElsewhereNow) {
    fs::copy_file(folder / "film.mp4", folder / "slow.mp4");
    const MediaJobPtr slow = register_media_job("m8_0", folder / "slow.mp4", 1);
    // Has to happen while the file is still a real film, because ffprobe-like reading would hang
    // on the pipe that replaces it.
    ASSERT_TRUE(slow->probe().has_video);
    fs::remove(folder / "slow.mp4");
    ASSERT_EQ(mkfifo((folder / "slow.mp4").c_str(), 0600), 0);  // ffmpeg waits for its bytes for ever
    auto old = std::async(std::launch::async, [&] {
        return editor_frame_at_time(*slow, {.time = 0.5}, {.page = "a", .turn = 1});
    });
    // Opening a pipe for writing blocks until someone opens it for reading, so from here on the
    // old request is truly under way. Holding it open without writing keeps ffmpeg waiting.
    const int pipe = open((folder / "slow.mp4").c_str(), O_WRONLY);  // waits for ffmpeg

    register_media_job("m9_0", folder / "film.mp4", 1);
    const std::string signature = media_url_signature(server.key, "editor", "m9_0");
    // The same page with a higher turn asks for a different film, which must make the old request
    // give up.
    EXPECT_THAT(get(fill("/{}/eframe/m9_0-0?t=0.5&page=a&turn=2", signature)), StartsWith("HTTP/1.1 200 "));
    EXPECT_EQ(old.wait_for(std::chrono::seconds(20)), std::future_status::ready);
    // Closed before `get`, so that ffmpeg reaches the end of its input and the test can finish
    // even if the wait above failed.
    close(pipe);
    EXPECT_EQ(old.get(), nullptr);
    clear_frame_streams();
}

// ffmpeg can't seek in such a file.
TEST_F(Media, ShowsARecordingThatBrokeOffFromItsBeginning) {
    make({"-f", "lavfi", "-i", "color=black:s=320x180:r=10:d=6,format=gray,geq=lum='N*4'", "-f", "lavfi",
          "-i", "sine=d=6", "-pix_fmt", "yuv420p", "-c:a", "aac", "cut.mkv"});
    // Matroska files from ffmpeg have their index for seeking at the end, so cutting off the
    // second half removes it.
    fs::resize_file(folder / "cut.mkv", fs::file_size(folder / "cut.mkv") / 2);
    const MediaJobPtr job = register_media_job("m3_0", folder / "cut.mkv", 6);
    const FramePicture frame = editor_frame_at_time(*job, {.fps = 10, .height = 90});
    const auto still = stage::decode_jpeg(frame ? *frame : "");
    ASSERT_TRUE(still);
    // Picture N has the brightness N * 4, so a value below 20 means one of the first five.
    EXPECT_LT(still->pixels[0], 20);
    clear_frame_streams();
}

TEST_F(Media, TakesNothingButFilesOfThisComputer) {
    // A playlist under a film's name, which would lead ffmpeg to another file. The import must
    // refuse it by its content.
    std::ofstream(folder / "list.mp4") << "#EXTM3U\n#EXTINF:1,\nfilm.mp4\n";
    std::ofstream(folder / "drawing.svg") << "<svg viewBox='0 0 64 32'/>";
    const auto error = [&](const fs::path& path) {
        const auto entry = import_editor_media_file(app, "p", "m2_0", "name", path);
        return entry ? "" : entry.error();
    };
    // No such file exists, yet the error is about the kind of file, so the extension is checked
    // first.
    EXPECT_EQ(error(folder / "film.txt"), "지원하지 않는 파일이에요: name");
    for (const fs::path& path : {fs::path("http://127.0.0.1/a.mp4"), fs::path("concat:a.mp4|b.mp4"),
                                 folder / "gone.png", folder / "list.mp4"}) {
        EXPECT_EQ(error(path), "읽을 수 없는 파일이에요: name") << path;
    }
    const auto drawing = import_editor_media_file(app, "p", "m2_1", "drawing", folder / "drawing.svg");
    ASSERT_TRUE(drawing);
    // The drawing has no width or height, so its size comes from the viewBox.
    EXPECT_EQ(std::pair(drawing->width, drawing->height), std::pair(64u, 32u));
    EXPECT_THAT(get(drawing->strip_url), HasSubstr("image/svg+xml"));  // the web view can show it directly
}

}  // namespace
}  // namespace app
