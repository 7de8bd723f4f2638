/*
 * Answers HTTP requests from web pages for films, pictures, single frames and filmstrips. The
 * first call of media_server_ensure makes a random key and starts two servers that share it and
 * run the same handler. A request is split into three path parts and a query, its signature is
 * checked, and then a table picks the function that answers. Each answer closes its connection.
 * The handle is shared under a lock, while the handlers use their own copy of the key and need
 * none.
 */
#include "media/server.h"

#include <fcntl.h>
#include <sys/random.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <mutex>
#include <vector>

#include "base/message.h"
#include "base/sha256.h"
#include "base/text/ascii.h"
#include "base/text/number_text.h"
#include "files/film_file.h"
#include "files/open_file.h"
#include "files/tool_error.h"
#include "media/byte_range.h"
#include "media/derived.h"
#include "media/frames.h"
#include "media/kinds.h"
#include "media/playing.h"
#include "media/stills.h"
#include "system/loopback.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// ---- Addresses

std::string media_url_signature(std::string_view key, std::string_view scope, std::string_view value) {
    // The zero bytes keep the parts apart; without them "ab" with "c" would hash like "a" with
    // "bc". The result is 32 hex digits, or 128 bits. Addresses must be signed with the scope that
    // is checked here, "job" or "editor".
    std::string text(key);
    text.append(1, '\0').append(scope).append(1, '\0').append(value);
    return digest_hex(sha256(text)).substr(0, 32);
}

// Returns a view into `query`, exactly as written, without decoding percent signs. The first match
// counts, and pieces without "=" are skipped.
std::optional<std::string_view> media_query_value(std::string_view query, std::string_view name) {
    while (!query.empty()) {
        const std::string_view piece = query.substr(0, query.find('&'));
        const size_t equals = piece.find('=');
        if (equals != piece.npos && piece.substr(0, equals) == name) return piece.substr(equals + 1);
        query.remove_prefix(std::min(piece.size() + 1, query.size()));
    }
    return std::nullopt;
}

// Missing, unreadable and infinite values all give `otherwise`, which is not checked itself.
// send_frame relies on this and passes INFINITY to recognise a missing value.
double media_query_number(std::string_view query, std::string_view name, double otherwise) {
    const auto text = media_query_value(query, name);
    const auto number = text ? parse_number(*text) : std::nullopt;
    return number && std::isfinite(*number) ? *number : otherwise;
}

// The id becomes a folder name below the videos, so its characters are restricted. An empty one
// would name the videos folder itself.
bool is_video_job_id(std::string_view id) {
    return !id.empty() && std::ranges::all_of(id, is_ascii_word);
}

bool is_store_id(std::string_view id) {
    const auto is_known = [](char c) { return c == '_' || is_ascii_word(c); };
    return !id.empty() && id.size() < 80 && std::ranges::all_of(id, is_known);
}

// The order is the preference: a "video" file wins over a "video_only" one if both exist. An error
// while looking counts as absent.
std::optional<fs::path> video_job_media_file(const fs::path& folder) {
    for (const char* name :
         {"video.mp4", "video.webm", "video.mov", "video.mkv", "video_only.mp4", "video_only.mkv"}) {
        std::error_code error;
        if (fs::is_regular_file(folder / name, error)) return folder / name;
    }
    return std::nullopt;
}

namespace {

// Always takes the same time, so that strangers can't guess the signature byte by byte.
bool is_signature(std::string_view given, std::string_view right) {
    if (given.size() != right.size()) return false;
    unsigned char difference = 0;
    // Collects differing bits instead of returning at the first one. Ending the loop early would
    // make its time depend on how many leading characters are right.
    for (size_t i = 0; i < given.size(); ++i) difference |= static_cast<unsigned char>(given[i] ^ right[i]);
    return difference == 0;
}

// ---- Answers

constexpr std::string_view any_page = "Access-Control-Allow-Origin: *\r\n",
                           last_line = "Connection: close\r\n\r\n";

// Each line in `headers` must end with "\r\n", since the closing line follows directly.
void send_bare(HttpConnection& peer, std::string_view status, std::string_view headers = "") {
    peer.write(fill("HTTP/1.1 {}\r\n{}{}", status, headers, last_line));
}

void send_bytes(HttpConnection& peer, const HttpHead& head, std::string_view status, std::string_view type,
                std::string_view body, bool cacheable = false) {
    const bool sent = peer.write(
        fill("HTTP/1.1 {}\r\nContent-Type: {}\r\nContent-Length: {}\r\n{}Cache-Control: {}\r\n{}", status,
             type, body.size(), any_page, cacheable ? "public, max-age=86400" : "no-store", last_line));
    // HEAD gets the same headers, including the length the body would have, but no body.
    if (sent && head.method != "HEAD") peer.write(body);
}

// PNG files begin with these four bytes. Everything else is declared as JPEG, so other formats
// must not be passed in.
std::string_view picture_type(std::string_view picture) {
    return picture.starts_with("\x89PNG") ? "image/png" : "image/jpeg";
}

void send_nothing(HttpConnection& peer, const HttpHead& head) {
    send_bytes(peer, head, "404 Not Found", "text/plain", "");
}

// The name is compared exactly, so the headers must arrive with their names in lower case.
std::optional<std::string_view> range_of(const HttpHead& head) {
    const auto at = std::ranges::find(head.headers, "range", &std::pair<std::string, std::string>::first);
    return at == head.headers.end() ? std::nullopt : std::optional<std::string_view>(at->second);
}

void send_file(HttpConnection& peer, const HttpHead& head, const fs::path& path, std::string_view type,
               const ChangedBytes& changed = {}) {
    // O_NONBLOCK keeps the open from waiting if the path is a pipe without a writer. The check for
    // a regular file then refuses it, and the connection ends without an answer.
    const OpenFile file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    const auto info = file ? file_info(file) : fail(last_file_error());
    if (!info || !S_ISREG(info->st_mode)) return;
    const uint64_t size = uint64_t(info->st_size);
    if (size == 0) return send_bare(peer, "404 Not Found");
    const auto range = find_byte_range(range_of(head), size);
    if (!range) {
        return send_bare(peer, "416 Range Not Satisfiable",
                         fill("Content-Range: bytes */{}\r\n{}", size, any_page));
    }
    std::string part;
    // The header counts the last byte, while `end` lies behind it: 0 to 100 of 1000 is written as
    // "bytes 0-99/1000", with a length of 100.
    if (range->is_part) part = fill("Content-Range: bytes {}-{}/{}\r\n", range->begin, range->end - 1, size);
    const bool sent =
        peer.write(fill("HTTP/1.1 {}\r\nContent-Type: {}\r\nContent-Length: {}\r\nAccept-Ranges: bytes\r\n{}"
                        "Cache-Control: no-cache\r\n{}{}",
                        range->is_part ? "206 Partial Content" : "200 OK", type, range->end - range->begin,
                        any_page, part, last_line));
    if (!sent || head.method == "HEAD") return;
    // Sent in pieces of 64 KiB, so that a long film never has to fit into memory.
    std::vector<char> piece(65536);
    for (uint64_t at = range->begin; at < range->end;) {
        const size_t wanted = size_t(std::min<uint64_t>(piece.size(), range->end - at));
        const ssize_t got = pread(file.number(), piece.data(), wanted, off_t(at));
        // The length was already promised, so if the file has become shorter or can't be read, the
        // connection just ends early and the receiver can notice the gap.
        if (got <= 0) return;
        // `changed` is sorted by position in the file, and its bytes replace those read. In the
        // piece that starts at 65536, position 65540 is piece[4]. The bound uses `got`, as pread
        // may return less than wanted.
        for (auto byte = changed.lower_bound(at); byte != changed.end() && byte->first < at + size_t(got);
             ++byte)
            piece[byte->first - at] = byte->second;
        if (!peer.write({piece.data(), size_t(got)})) return;
        at += uint64_t(got);
    }
}

// ---- Items of the media library

struct ItemRequest {
    MediaJobPtr job;
    // Both are views into the request's head and must not be kept after the answer.
    std::string_view stamp, query;
};
using SendItem = void (*)(HttpConnection&, const HttpHead&, const ItemRequest&);

void send_source(HttpConnection& peer, const HttpHead& head, const ItemRequest& item) {
    const fs::path& source = item.job->cache.source;
    send_file(peer, head, source, media_mime_type(source));
}

// Pages may cache the answer only if it is stored here and its address names the source's current state.
void send_derived(HttpConnection& peer, const HttpHead& head, const ItemRequest& item, const fs::path& folder,
                  std::string_view kind, std::string_view bytes) {
    // An address with an outdated or missing stamp still gets the current picture, but with
    // "no-store". Otherwise a browser could keep it for a day under the wrong address.
    const CacheJob& cache = item.job->cache;
    const bool cacheable =
        item.stamp == cache.stamp && is_there(cache_file(cache, folder, std::string(kind)));
    send_bytes(peer, head, "200 OK", picture_type(bytes), bytes, cacheable);
}

void send_strip(HttpConnection& peer, const HttpHead& head, const ItemRequest& item) {
    const auto folder = editor_cache_dir();
    const auto strip = folder ? editor_filmstrip_cached(*item.job, *folder) : fail(folder.error());
    strip ? send_derived(peer, head, item, *folder, "jpg", *strip) : send_nothing(peer, head);
}

// Falls back to the source itself if no thumbnail can be made, whereas a missing filmstrip is
// answered with 404.
void send_thumbnail(HttpConnection& peer, const HttpHead& head, const ItemRequest& item) {
    const auto folder = editor_cache_dir();
    const auto picture = folder ? editor_thumbnail_cached(*item.job, *folder) : fail(folder.error());
    picture ? send_derived(peer, head, item, *folder, "png", *picture) : send_source(peer, head, item);
}

// Pictures that can't be converted for the web view are sent unchanged. `half` is how often one is to be
// halved in size.
void send_shown(HttpConnection& peer, const HttpHead& head, const ItemRequest& item) {
    const auto folder = editor_cache_dir();
    const fs::path& source = item.job->cache.source;
    if (media_kind(source) != "image" || !folder || is_drawing(source)) return send_source(peer, head, item);
    // Clamped before the conversion, so a huge or negative value can't overflow the int. Fractions
    // are cut off: "half=2.9" means 2.
    const int halvings = int(std::clamp(media_query_number(item.query, "half", 0), 0.0, 8.0));
    // Even a picture that the web view could show directly must be converted if a smaller one is
    // wanted.
    if (!halvings && is_shown_by_itself(source)) return send_source(peer, head, item);
    const auto picture = shown_still_cached(*item.job, *folder, halvings);
    picture ? send_bytes(peer, head, "200 OK", picture_type(*picture), *picture)
            : send_source(peer, head, item);
}

// Sent without sound, which the page plays separately.
void send_played(HttpConnection& peer, const HttpHead& head, const ItemRequest& item) {
    const MediaProbe& probe = item.job->probe();
    const fs::path& source = item.job->cache.source;
    // The bytes in `silence` are replaced while sending, so the file on disk keeps its sound.
    // Sizes and ranges stay valid because no byte is added or removed.
    if (plays_by_itself(probe))
        return send_file(peer, head, source, media_mime_type(source), read_film_file(source).silence);
    const auto file = find_stand_in(*item.job);
    file ? send_file(peer, head, *file, probe.has_alpha ? "video/x-matroska" : "video/mp4")
         : send_nothing(peer, head);
}

// For pages that are opened outside the program.
void send_for_web(HttpConnection& peer, const HttpHead& head, const ItemRequest& item) {
    const fs::path& source = item.job->cache.source;
    // An animated picture is treated like a film. For a still one the next line doesn't need the
    // probe.
    const bool is_still = media_kind(source) == "image" && !is_animation(source);
    if (is_still || !item.job->probe().has_video) return send_shown(peer, head, item);
    // The first request for a film may take long, as the file is then made within this call.
    const auto file = find_web_film(*item.job);
    if (!file) return send_nothing(peer, head);
    const std::string_view made = item.job->probe().has_alpha ? "video/webm" : "video/mp4";
    send_file(peer, head, *file, *file == source ? media_mime_type(source) : made);
}

void send_frame(HttpConnection& peer, const HttpHead& head, const ItemRequest& item) {
    const auto number = [&](std::string_view name, double otherwise, double least, double most) {
        // Values out of range are pulled to the nearest limit instead of being refused: "fps=1000"
        // gives 240. The limits also keep the conversions to integers below within range.
        return std::clamp(media_query_number(item.query, name, otherwise), least, most);
    };
    const double fps = number("fps", 60, 1, 240);
    const uint32_t height = uint32_t(number("h", 2160, 64, 4320));
    // Infinity stands for a missing "t". The presence of a finite time chooses between a frame by
    // time and one by its number.
    const double time = media_query_number(item.query, "t", INFINITY);
    const FrameViewer viewer = {std::string(media_query_value(item.query, "page").value_or("")),
                                uint64_t(number("turn", 0, 0, max_frame))};
    FramePicture frame;
    if (std::isfinite(time)) {
        const SourceMoment wanted = {.time = time,
                                     .fps = fps,
                                     .mapping = uint32_t(number("k", 0, 0, UINT32_MAX)),
                                     .backwards = media_query_number(item.query, "rev", 0) > 0,
                                     .height = height};
        frame = editor_frame_at_time(*item.job, wanted, viewer);
    } else {
        const ClipFrame wanted = {.source_start = number("ss", 0, 0, 1e9),
                                  .fps = fps,
                                  .speed = number("sp", 1, 0.25, 4),
                                  .frame = uint64_t(number("f", 0, 0, max_frame)),
                                  .height = height};
        frame = editor_frame_by_index(*item.job, wanted, viewer);
    }
    frame ? send_bytes(peer, head, "200 OK", picture_type(*frame), *frame) : send_nothing(peer, head);
}

constexpr std::pair<std::string_view, SendItem> item_forms[] = {
    {"efile", send_shown},  {"eplay", send_played},     {"eweb", send_for_web},
    {"estrip", send_strip}, {"ethumb", send_thumbnail}, {"eframe", send_frame}};

// ---- Requests

struct Target {
    // Views into the request's target, which must outlive them.
    std::string_view parts[3], query;
};
// "/media/abc/7?x=1" gives the parts "media", "abc" and "7" and the query "x=1". The query is cut
// off first, so slashes in it don't count as path.
std::optional<Target> read_target(std::string_view text) {
    Target target;
    if (const size_t mark = text.find('?'); mark != text.npos) {
        target.query = text.substr(mark + 1);
        text = text.substr(0, mark);
    }
    text.remove_prefix(std::min(text.find_first_not_of('/'), text.size()));
    for (size_t i = 0; i < 3; ++i) {
        const size_t slash = text.find('/');
        // The first two parts must be followed by a slash and the third must not contain one, so a
        // path with fewer or more parts is refused.
        if ((slash == text.npos) != (i == 2)) return std::nullopt;
        target.parts[i] = text.substr(0, slash);
        if (i < 2) text.remove_prefix(slash + 1);
    }
    return target;
}

void send_job_video(HttpConnection& peer, const HttpHead& head, const std::string& key,
                    std::string_view signature, std::string_view id, const fs::path& videos) {
    // The signature is checked before the id is used, so a request without a valid one can't find
    // out which videos exist.
    if (!is_signature(signature, media_url_signature(key, "job", id)))
        return send_bare(peer, "403 Forbidden");
    if (!is_video_job_id(id)) return send_bare(peer, "400 Bad Request");
    const auto file = video_job_media_file(videos / id);
    file ? send_file(peer, head, *file, media_mime_type(*file)) : send_bare(peer, "404 Not Found");
}

void send_item(HttpConnection& peer, const HttpHead& head, const std::string& key, const Target& target) {
    // The name is the id, optionally followed by a dash and the stamp: "ab12-99" gives "ab12" and
    // "99". Only the id is signed, so one signature serves every form, stamp and query of an item.
    const auto [signature, form, name] = target.parts;
    const auto at = std::ranges::find(item_forms, form, &std::pair<std::string_view, SendItem>::first);
    const size_t dash = name.find('-');
    const std::string_view id = name.substr(0, dash);
    if (at == std::end(item_forms) || id.empty() ||
        !is_signature(signature, media_url_signature(key, "editor", id))) {
        return send_bare(peer, "403 Forbidden");
    }
    // An id of the wrong shape is treated like an unknown one. The source is checked too, since it
    // may have been deleted after the job was stored.
    const MediaJobPtr job = is_store_id(id) ? lookup_media_cache_job(std::string(id)) : nullptr;
    std::error_code error;
    if (!job || !fs::is_regular_file(job->cache.source, error)) return send_nothing(peer, head);
    at->second(peer, head, {job, dash == name.npos ? "" : name.substr(dash + 1), target.query});
}

void serve_connection(HttpConnection& peer, const std::string& key, const fs::path& videos) try {
    const auto head = peer.read_head(8192, std::chrono::seconds(5));
    if (!head) return;
    // Browsers may ask this before they request a range from another origin. Such a question
    // carries no data of an item, so it is answered without a signature.
    if (head->method == "OPTIONS") {
        return send_bare(peer, "204 No Content",
                         fill("{}Access-Control-Allow-Methods: GET, HEAD, OPTIONS\r\n"
                              "Access-Control-Allow-Headers: Range\r\n",
                              any_page));
    }
    if (head->method != "GET" && head->method != "HEAD") return send_bare(peer, "405 Method Not Allowed");
    const auto target = read_target(head->target);
    if (!target) return send_bare(peer, "403 Forbidden");
    const auto& [first, second, third] = target->parts;
    // The two kinds of address order their parts differently: "media/signature/id" and
    // "signature/form/name". They can't be confused, as a signature has 32 characters.
    first == "media" ? send_job_video(peer, *head, key, second, third, videos)
                     : send_item(peer, *head, key, *target);
} catch (const std::exception&) {
    // Only this connection ends; all others continue.
}

// Guards `handle`, and is held for the whole start, so simultaneous first calls don't start the
// servers twice.
std::mutex start_lock;
MediaServerHandle handle;  // the port is 0 until the server runs

}  // namespace

Result<MediaServerHandle, std::string> media_server_ensure(const fs::path& videos) {
    std::lock_guard guard(start_lock);
    // Later calls get the first handle, and their `videos` is ignored.
    if (handle.port) return handle;
    const auto failure = [](std::string_view reason) {
        return fail(fill("로컬 영상 스트리밍 포트를 열지 못했어요: {}", reason));
    };
    std::string key(32, '\0');
    // getrandom may deliver fewer bytes than asked for, and a key that is partly zero must not be
    // used, so this counts as failure.
    if (getrandom(key.data(), key.size(), 0) != ssize_t(key.size()))
        return failure(io_error_text(last_file_error()));
    // Captures copies, since the servers go on using the key and the folder after this call has
    // returned.
    const auto serve = [key, videos](HttpConnection& peer) { serve_connection(peer, key, videos); };
    // Both use the same handler and key, so an address is valid on either port. If one fails to
    // start, `handle` keeps its port of 0 and a later call tries again.
    auto server = LoopbackServer::start(0, serve), playing = LoopbackServer::start(0, serve);
    if (!server) return failure(server.error());
    if (!playing) return failure(playing.error());
    // Ownership is given up only after both have started. Before that, a failure still destroys
    // the one that is running.
    static const LoopbackServer *running = server->release(),
                                *running_too = playing->release();  // both run until the process ends
    handle = {running->port(), running_too->port(), std::move(key)};
    return handle;
}

Result<MediaServerHandle, std::string> media_server_ensure() {
    return media_server_ensure(TRY(app_data_dir()) / "videos");
}

// Returns 0 until a start has succeeded, and waits if one is in progress.
uint16_t media_server_port() {
    std::lock_guard guard(start_lock);
    return handle.port;
}

}  // namespace app
