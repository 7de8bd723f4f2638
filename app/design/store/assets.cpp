#include "design/store/assets.h"

#include <algorithm>
#include <mutex>
#include <unordered_set>

#include "base/message.h"
#include "base/sha256.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "design/store/place.h"
#include "files/file_kinds.h"
#include "media/cache.h"
#include "media/stills.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Separate from the lock for designs, so that neither waits for the other.
std::unique_lock<std::mutex> lock_assets() {
    static std::mutex lock;
    return std::unique_lock(lock);
}

DesignError asset_not_found_error(std::string_view hash) {
    return {"not_found", fill("자산이 없습니다: {}", hash)};
}

std::string asset_file(std::string_view hash, std::string_view extension) {
    return std::string(hash) + "." + std::string(extension);
}

// Stores the asset. Returns whether it existed already.
DesignResult<bool> place_asset(const fs::path& path, std::string_view bytes) {
    const auto found = TRY(check_design_file(path));
    if (found && found->size == bytes.size()) {
        std::error_code ignored;  // its age is only reset if that is possible
        fs::last_write_time(path, fs::file_time_type::clock::now(), ignored);
        return true;
    }
    const auto written = write_design_file_atomic(path, bytes, found.has_value());
    if (written) return false;
    if (!found && written.error() == std::errc::file_exists) return true;
    return fail(DesignError(written.error()));
}

}  // namespace

DesignError asset_too_large_error() {
    return {"too_large", "자산이 1GB를 넘습니다."};
}

DesignResult<PutAsset> put_asset(const fs::path& path, std::string_view bytes) {
    if (bytes.empty()) return fail(DesignError("invalid_asset", "빈 파일입니다."));
    if (bytes.size() > max_asset_bytes) return fail(asset_too_large_error());
    const auto sniffed = sniff_asset(bytes);
    if (!sniffed) {
        return fail(
            DesignError("unsupported",
                        "png · jpg · webp · gif · svg · mp4 · mov · webm · wav · mp3만 넣을 수 있습니다."));
    }
    PutAsset asset;
    asset.hash = digest_hex(sha256(bytes));
    asset.size = bytes.size();
    if (const auto& size = sniffed->size) asset.width = (*size)[0], asset.height = (*size)[1];
    const std::string file = asset_file(asset.hash, extension_of(sniffed->kind));
    asset.mime = find_file_kind(file)->mime;
    asset.file = "assets/" + file;
    asset.path = to_utf8((path / asset.file).native());

    const DesignFolder root = TRY(DesignFolder::make(path));
    const DesignFolder assets = TRY(DesignFolder::make(root / "assets"));
    const auto lock = lock_assets();
    asset.existed = TRY(place_asset(assets / file, bytes));
    return asset;
}

DesignResult<std::string> find_asset_by_hash(const fs::path& path, const std::string& hash) {
    if (!is_design_hash(hash)) {
        return fail(DesignError("bad_args", "자산 해시는 64자리 소문자 16진이어야 합니다."));
    }
    const DesignFolder root = TRY(DesignFolder::open(path));
    const DesignFolder assets = TRY(DesignFolder::open(root / "assets"));
    for (std::string_view extension : design_asset_extensions) {
        const fs::path file = assets / asset_file(hash, extension);
        if (!TRY(check_design_file(file))) continue;
        if (auto bytes = TRY(read_design_file(file))) return *std::move(bytes);
        break;
    }
    return fail(asset_not_found_error(hash));
}

// ---- Pictures for the web view

namespace {

// Kept with what is made from media. The hash names the content, so no change of a source can outdate it.
CacheJob shown_job(const std::string& hash) {
    return new_cache_job("design-" + hash, {});
}
constexpr const char* shown_kind = "shown";

}  // namespace

std::string shown_asset(const std::string& hash, std::string asset) {
    const auto folder = editor_cache_dir();
    if (!folder) return shown_picture(asset).value_or(std::move(asset));
    auto shown = read_or_make(shown_job(hash), *folder, shown_kind, [&]() -> Result<MadeBytes, std::string> {
        if (auto picture = shown_picture(asset)) return MadeBytes(*std::move(picture));
        return fail(std::string("the web view can show the file itself"));
    });
    return shown ? *std::move(shown) : std::move(asset);
}

// ---- Collecting

namespace {

using Hashes = std::unordered_set<std::string>;

// Adds everything in the text that could be the hash of an asset, wherever it appears.
void add_hashes(std::string_view text, Hashes& hashes) {
    constexpr std::string_view digits = "0123456789abcdef";
    for (size_t at = text.find_first_of(digits); at != text.npos; at = text.find_first_of(digits, at)) {
        const size_t end = std::min(text.find_first_not_of(digits, at), text.size());
        if (end - at == hash_length) hashes.emplace(text.substr(at, end - at));
        at = end;
    }
}

// Includes designs that a backup has hard-linked; otherwise they would lose their pictures.
DesignResult<void> add_named(const DesignFolder& folder, Hashes& hashes) {
    for (const std::string& name : TRY(folder.names())) {
        if (!name.ends_with(design_ending)) continue;
        if (const auto text = TRY(read_linked_design(folder / name))) add_hashes(*text, hashes);
    }
    return {};
}

constexpr uint64_t new_for_ms = 10 * 60 * 1000;

bool is_new(const FileFacts& file) {
    return file.modified_ms + new_for_ms > unix_time_ms();
}

// Removes files that were still being written when the program was killed.
DesignResult<void> remove_unfinished(const DesignFolder& folder) {
    for (const std::string& name : TRY(folder.names())) {
        if (!name.starts_with(".tmp-")) continue;
        const auto facts = check_design_file(folder / name);
        if (facts && *facts && !is_new(**facts)) remove_design_file(folder / name);
    }
    return {};
}

std::optional<std::string> hash_of_file(const std::string& name) {
    const std::string hash = name.substr(0, hash_length);
    const auto is_it = [&](std::string_view extension) { return name == asset_file(hash, extension); };
    if (!is_design_hash(hash) || std::ranges::none_of(design_asset_extensions, is_it)) return std::nullopt;
    return hash;
}

}  // namespace

DesignResult<CollectedAssets> collect_assets(const fs::path& path, const std::vector<std::string>& keep,
                                             bool dry_run) {
    const auto lock = lock_assets();
    const DesignFolder root = TRY(DesignFolder::open(path));
    const DesignFolder assets = TRY(DesignFolder::open(root / "assets"));
    CollectedAssets collected;
    if (!assets) return collected;
    Hashes named(keep.begin(), keep.end());
    {
        const auto still = lock_designs();  // a design moved in the meantime would be missing from both lists
        TRY(add_named(root, named));
        TRY(add_named(TRY(DesignFolder::open(root / "trash")), named));
    }

    if (!dry_run) {
        const DesignFolder thumbnails = thumbnails_of(root);
        for (const DesignFolder* folder : {&root, &assets, &thumbnails}) TRY(remove_unfinished(*folder));
    }
    const auto cache = editor_cache_dir();
    for (const std::string& name : TRY(assets.names())) {
        const auto hash = hash_of_file(name);
        const auto facts = check_design_file(assets / name);
        if (!hash || !facts || !*facts) continue;
        if (is_new(**facts) || named.contains(*hash)) {
            ++collected.kept;
            continue;
        }
        std::error_code error;
        if (!dry_run) fs::remove(assets / name, error);
        if (error) return fail(DesignError(error));
        if (cache && !dry_run) fs::remove(cache_file(shown_job(*hash), *cache, shown_kind), error);
        collected.freed_bytes += (*facts)->size;
        collected.removed.push_back(*hash);
    }
    std::ranges::sort(collected.removed);
    return collected;
}

}  // namespace app
