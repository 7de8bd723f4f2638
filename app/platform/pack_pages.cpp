// Packs the pages for asset_pack.cpp: pack_pages FOLDER OUT CACHE. Unchanged files come from the cache,
// because good compression of large files is slow.
#include <brotli/encode.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <set>

#include "base/files.h"
#include "base/message.h"
#include "base/parallel.h"
#include "base/sha256.h"
#include "platform/assets.h"

namespace fs = std::filesystem;
using namespace stage;

namespace {

// The key is the path below the folder with a leading slash, size is the length before packing,
// and hash stays empty except for scripts.
struct PackedFile {
    std::string key, packed, hash = {};
    size_t size = 0;
};

// Files that are compressed already are only wrapped.
int quality_of(std::string_view key) {
    const auto is_packed = [&](std::string_view extension) { return key.ends_with(extension); };
    constexpr std::string_view packed[] = {".woff2", ".webp", ".jpg", ".png", ".m4a"};
    return std::ranges::any_of(packed, is_packed) ? 1 : BROTLI_MAX_QUALITY;
}

// BrotliEncoderCompress reads size as the room in the buffer and overwrites it with the length
// used, hence the final resize.
std::string pack(std::string_view text, int quality) {
    size_t size = BrotliEncoderMaxCompressedSize(text.size());
    std::string packed(size, 0);
    if (!BrotliEncoderCompress(quality, BROTLI_DEFAULT_WINDOW, BROTLI_MODE_GENERIC, text.size(),
                               reinterpret_cast<const uint8_t*>(text.data()), &size,
                               reinterpret_cast<uint8_t*>(packed.data()))) {
        std::abort();
    }
    packed.resize(size);
    return packed;
}

// Runs in parallel for different files, so it changes only the entry it is given.
void read_and_pack(const fs::path& folder, const fs::path& cache, PackedFile& file) {
    const std::string text = read_file(folder.string() + file.key).value();
    const int quality = quality_of(file.key);
    // Named by content and quality: an edited file misses the cache, while a renamed one with the
    // same quality still hits.
    const std::string kept = cache / fill("{}-{}", digest_hex(sha256(text)), quality);
    file.size = text.size();
    // Taken from the unpacked text and before the early return, so scripts found in the cache get
    // a hash too.
    if (file.key.ends_with(".js")) file.hash = app::script_hash(text);
    if (auto packed = read_file(kept)) {
        file.packed = std::move(*packed);
        return;
    }
    file.packed = pack(text, quality);
    // A failed cache write is only reported, since the packed bytes are already in memory.
    if (const auto written = write_file(kept, file.packed); !written)
        std::fputs(written.error().c_str(), stderr);
}

}  // namespace

int main(int count, char** arguments) {
    // The count includes the program's own name.
    if (count != 4) return std::fputs("pack_pages FOLDER OUT CACHE\n", stderr), 2;
    const fs::path folder = arguments[1], cache = arguments[3];
    fs::create_directories(cache);
    std::vector<PackedFile> files;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        if (entry.is_regular_file())
            files.push_back({"/" + entry.path().lexically_relative(folder).string(), ""});
    }
    // Directory order is unspecified; sorting makes the same input give the same output.
    std::ranges::sort(files, {}, &PackedFile::key);
    // The list no longer grows here, so references to its entries stay valid across threads.
    parallel_for(files.size(), [&](size_t i) { read_and_pack(folder, cache, files[i]); });

    std::set<std::string> hashes;
    std::string head, body;
    for (const PackedFile& file : files) {
        if (!file.hash.empty()) hashes.insert(file.hash + "\n");
        // The offset is the body's length before this file is added: packed sizes 100 and 40 give
        // offsets 0 and 100, and a third file starts at 140. The key comes last on the line.
        head += fill("{} {} {} {}\n", body.size(), file.packed.size(), file.size, file.key);
        body += file.packed;
    }
    std::string all;
    for (const std::string& hash : hashes) all += hash;
    // Script hashes come first, sorted and without duplicates, then the file lines; an empty line
    // ends them, and offsets count from just after it.
    if (const auto written = write_file(arguments[2], all + head + "\n" + body); !written) {
        return std::fputs(written.error().c_str(), stderr), 1;
    }
    return 0;
}
