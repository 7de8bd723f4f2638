/*
 * Serves the fonts bundled with the program and cuts fonts down to a few letters. load_page_font
 * looks for the path in a short list shared by all threads; on a miss, the font goes through
 * load_bundled_font, which checks the path and the first bytes, and then through to_sfnt. Threads
 * that ask for the same font meanwhile wait for that one result. cut_font stands apart: it takes a
 * font as bytes and has HarfBuzz make the subset.
 */
#include "design/fonts/page_fonts.h"

#include <hb-subset.h>

#include <algorithm>
#include <deque>
#include <future>

#include "base/message.h"
#include "base/text/ascii.h"
#include "base/text/unicode.h"
#include "design/fonts/font_bytes.h"
#include "platform/assets.h"

namespace app {

using namespace stage;

namespace {

bool is_bundled_path(std::string_view path) {
    constexpr std::string_view folders[] = {"google-fonts", "studio-fonts", "design-fonts"};
    constexpr std::string_view endings[] = {".ttf", ".otf", ".woff", ".woff2"};
    constexpr std::string_view plain = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_.";
    const std::string ending = ascii_lower(path.substr(std::min(path.rfind('.'), path.size())));
    if (std::ranges::find(endings, ending) == std::end(endings)) return false;
    const size_t first = path.find('/');
    if (first == path.npos || std::ranges::find(folders, path.substr(0, first)) == std::end(folders))
        return false;
    int parts = 0;
    for (size_t slash = first; slash != path.npos; ++parts) {
        const size_t begin = slash + 1;
        slash = path.find('/', begin);
        const std::string_view part = path.substr(begin, slash == path.npos ? slash : slash - begin);
        // Refusing a leading dot shuts out ".." as well as hidden names.
        if (part.empty() || part.starts_with('.') || part.find_first_not_of(plain) != part.npos) return false;
    }
    // Counts the parts below the folder: google-fonts/a/b/c/d.woff2 has four and is refused.
    return parts <= 3;
}

}  // namespace

DesignResult<std::string> load_bundled_font(const std::string& path) {
    if (!is_bundled_path(path)) {
        return fail(DesignError(
            "bad_args",
            "번들 글꼴 경로는 google-fonts/이름.woff2 처럼 앱에 넣은 글꼴의 상대 경로여야 합니다."));
    }
    const auto asset = asset_get("/" + path);
    if (asset && is_font_file(*asset->bytes)) return *asset->bytes;
    return fail(DesignError("not_found", fill("번들 글꼴이 없습니다: {}", path)));
}

// ---- Unpacked

namespace {

using PageFont = DesignResult<std::shared_ptr<const std::string>>;

PageFont unpack_page_font(const std::string& path) {
    // The pages' own interface fonts are split into pieces with a few letters each.
    if (path.starts_with("studio-fonts/")) {
        return fail(DesignError("invalid_font", "글자가 일부만 든 글꼴 조각입니다.",
                                "google-fonts나 design-fonts에 있는 글꼴을 주세요."));
    }
    return std::make_shared<const std::string>(TRY(to_sfnt(TRY(load_bundled_font(path)))));
}

}  // namespace

PageFont load_page_font(const std::string& path) {
    // Large fonts take a third of a second to unpack, and are needed again for every new letter that somebody
    // types.
    constexpr size_t max_kept = 6;
    struct Kept {
        std::string path;
        // A failure is kept like a font and given out again while it stays in the list.
        std::shared_future<PageFont> font;
    };
    static std::mutex mutex;
    static std::deque<Kept> all;  // most recent first

    // Holds `path` by reference, which works because it runs before this function returns or not
    // at all.
    std::packaged_task<PageFont()> unpack([&] { return unpack_page_font(path); });
    std::shared_future<PageFont> font;
    bool is_new = false;
    {
        const std::lock_guard lock(mutex);
        auto known = std::ranges::find(all, path, &Kept::path);
        is_new = known == all.end();
        if (is_new) known = all.insert(known, {path, unpack.get_future()});
        // Moves the known entry to the front: A, B, C becomes C, A, B when C is asked for.
        std::rotate(all.begin(), known, known + 1);
        if (all.size() > max_kept) all.pop_back();
        font = all.front().font;
    }
    // Runs outside the lock, so that requests for other fonts don't wait for it.
    if (is_new) unpack();
    return font.get();
}

// ---- Cut down

namespace {

template <auto destroy>
struct Destroy {
    void operator()(auto* object) const { destroy(object); }
};
using Blob = std::unique_ptr<hb_blob_t, Destroy<hb_blob_destroy>>;
using Face = std::unique_ptr<hb_face_t, Destroy<hb_face_destroy>>;
using SubsetInput = std::unique_ptr<hb_subset_input_t, Destroy<hb_subset_input_destroy>>;

}  // namespace

DesignResult<std::string> cut_font(std::string_view font, std::string_view text) {
    // HarfBuzz reads the caller's memory in place, so `font` must outlive the faces; the result is
    // copied out at the end.
    const Blob blob(
        hb_blob_create(font.data(), unsigned(font.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    const Face whole(hb_face_create(blob.get(), 0));
    const SubsetInput wanted(hb_subset_input_create_or_fail());
    hb_set_t* letters = hb_subset_input_unicode_set(wanted.get());
    for (size_t at = 0; at < text.size();) hb_set_add(letters, next_char(text, at));
    // Keeps tabular figures, small capitals and everything else that a style may ask for.
    hb_set_t* features = hb_subset_input_set(wanted.get(), HB_SUBSET_SETS_LAYOUT_FEATURE_TAG);
    hb_set_clear(features);
    // Inverting an empty set gives every tag. Without clearing it first, HarfBuzz's default
    // features would be the ones dropped.
    hb_set_invert(features);

    // A null result passes through the next steps and leaves the size at 0, which ends in the
    // error below.
    const Face cut(hb_subset_or_fail(whole.get(), wanted.get()));
    const Blob bytes(cut ? hb_face_reference_blob(cut.get()) : nullptr);
    unsigned size = 0;
    const char* data = bytes ? hb_blob_get_data(bytes.get(), &size) : nullptr;
    if (size) return std::string(data, size);
    return fail(DesignError("invalid_font", "글꼴에서 글자를 떼어 내지 못했습니다."));
}

}  // namespace app
