/*
 * Opens stills on demand, in parallel or in the background, and bounds the memory their pixels
 * take. Background work waits in caches.coming_stills until load_still or collect_coming_stills
 * moves it to caches.stills. Finished stills enter that cache through keep_still, which stamps
 * them with the current moment and then trims the cache by last use.
 */
#include "stage-engine/document/stills.h"

#include <algorithm>
#include <functional>
#include <map>
#include <mutex>

#include "base/parallel.h"
#include "stage-engine/document/media_frames.h"
#include "stage-engine/scene/layer_props.h"

namespace stage {
namespace {

// An album has more pictures than fit into memory.
constexpr uint64_t max_spare_still_bytes = 512 << 20;

// Takes no lock, so parallel callers must hold one. The new still is stamped before trimming and
// therefore ranks among the most recent.
ContentPtr keep_still(EngineCaches& caches, const std::string& id, FileIdentity file, ContentPtr content) {
    caches.stills.insert_or_assign(id, StillPicture{std::move(file), content, caches.moment});
    let_go_of_stills(caches);
    return content;
}

// A still that nobody has looked at yet.
struct UnreadStill {
    const DocMedia* media;
    FileIdentity file;
    StillUse use;
    bool invisible;  // at that time
};

// Returns nothing if it is open already.
std::optional<UnreadStill> find_unread(PreparedDocument& document, const ShownMedia& shown) {
    const std::string& id = shown.media->id;
    if (document.caches.stills.contains(id) || document.caches.coming_stills.contains(id)) return {};
    const auto props = evaluate_layer_props(document, *shown.layer, shown.time);
    const auto placed = props ? compute_layer_transform(*props) : fail(props.error());
    auto file = find_media_file(document, *shown.media);
    // Errors are dropped here, and the still counts as nothing to open.
    if (!placed || !file) return {};
    // A layer drawn at a largest scale of 0.25 gives 1 / 0.25 = 4 times smaller.
    return UnreadStill{
        shown.media,
        *std::move(file),
        {1 / largest_scale(placed->transform), document.project().working_space == WorkingSpace::Gamma},
        placed->invisible()};
}

}  // namespace

bool let_go_of_stills(EngineCaches& caches) {
    std::vector<const StillPicture*> stills;
    for (const auto& [id, still] : caches.stills) stills.push_back(&still);
    // Most recently used first, so the budget goes to them.
    std::ranges::sort(stills, std::greater(), &StillPicture::used);
    uint64_t bytes = 0;
    bool any = false;
    for (const StillPicture* still : stills) {
        // Throws if the content is of another kind, so caches.stills may hold nothing but
        // pictures.
        const Picture& picture = std::get<PictureContent>(still->content->kind).picture;
        const uint64_t spare = picture.spare_bytes();
        // Freed stills stay in the sum, so older ones go too even if they would fit. Spare sizes
        // of 300, 250 and 10 MiB add up to 300, 550 and 560, and the last two are let go.
        bytes += spare;
        if (spare == 0 || bytes <= max_spare_still_bytes) continue;
        // The entry stays in the cache and still counts as open.
        picture.let_go();
        any = true;
    }
    return any;
}

// Looks among the open stills, then the coming ones, and opens the file last. The factor matters
// in that last case alone: a still that is already open or coming keeps the one it was opened
// with.
Result<ContentPtr, EngineError> load_still(PreparedDocument& document, const DocMedia& media,
                                           double times_smaller) {
    EngineCaches& caches = document.caches;
    auto known = caches.stills.find(media.id);
    if (known != caches.stills.end()) {
        known->second.used = caches.moment;
        return known->second.content;
    }
    // Extracting removes the entry before its result is known, so after a failure the next request
    // starts afresh. Unlike collect_coming_stills, this doesn't ask done() first.
    if (auto coming = caches.coming_stills.extract(media.id)) {
        ContentPtr content = TRY(coming.mapped().content.get());
        return keep_still(caches, media.id, std::move(coming.mapped().source), std::move(content));
    }
    FileIdentity file = TRY(find_media_file(document, media));
    const StillUse use = {times_smaller, document.project().working_space == WorkingSpace::Gamma};
    ContentPtr content = TRY(open_still(caches.ffmpeg.value_or(Ffmpeg()), file, use));
    return keep_still(caches, media.id, std::move(file), std::move(content));
}

bool read_still_ahead(PreparedDocument& document, const ShownMedia& shown) {
    EngineCaches& caches = document.caches;
    if (auto still = find_unread(document, shown))
        caches.coming_stills.emplace(still->media->id, open_still_ahead(caches.ffmpeg.value_or(Ffmpeg()),
                                                                        std::move(still->file), still->use));
    // True also if the still couldn't be started, so callers don't wait for it. A finished still
    // counts as coming until it is collected or loaded.
    return !caches.coming_stills.contains(shown.media->id);
}

void open_stills_at_once(PreparedDocument& document, std::span<const ShownMedia> shown) {
    EngineCaches& caches = document.caches;
    // Keyed by id, so a picture shown by several layers is opened once, with the use of the first
    // visible one.
    std::map<std::string, UnreadStill> unread;
    for (const ShownMedia& one : shown)
        if (one.media->kind == MediaKind::Image)
            if (auto still = find_unread(document, one); still && !still->invisible)
                unread.emplace(one.media->id, *std::move(still));
    // A single still gains nothing from this and is left to load_still.
    if (unread.size() < 2) return;
    std::vector<const UnreadStill*> stills;
    for (const auto& [id, still] : unread) stills.push_back(&still);
    std::mutex lock;  // each decoder keeps only one core busy
    parallel_for(stills.size(), [&](size_t i) {
        const UnreadStill& still = *stills[i];
        auto content = open_still(caches.ffmpeg.value_or(Ffmpeg()), still.file, still.use);
        // Decoding runs outside the lock, which guards the changes that keep_still makes to the
        // cache.
        std::lock_guard guard(lock);
        if (content) keep_still(caches, still.media->id, still.file, *std::move(content));
    });
}

void collect_coming_stills(EngineCaches& caches) {
    for (auto at = caches.coming_stills.begin(); at != caches.coming_stills.end();) {
        // Steps on before the erase below, which invalidates the iterator to the erased entry.
        const auto coming = at++;
        if (!coming->second.done()) continue;
        auto content = coming->second.content.get();
        if (content) keep_still(caches, coming->first, std::move(coming->second.source), *std::move(content));
        // Failed stills are erased too, so that they can be tried again.
        caches.coming_stills.erase(coming);
    }
}

}  // namespace stage
