// Reads the pages that pack_pages.cpp packed into the program.
#include <brotli/decode.h>

#include <map>
#include <mutex>

#include "platform/asset_store.h"

// Only the addresses of these two matter: they enclose the pack.
extern "C" const char packed_pages_begin[], packed_pages_end[];

namespace app {

namespace {

struct Entry {
    std::string_view packed;
    size_t size = 0;
    std::shared_ptr<const std::string> bytes = nullptr;  // unpacked at the first request
};

// The lock guards the unpacked bytes of the entries. Everything else stays as pack() built it.
struct Pack {
    std::mutex lock;
    std::map<std::string, Entry, std::less<>> entries;
    std::vector<std::string> script_hashes;
};

// Cuts off the text before `end`, and `end` itself: "12 40 /a" with a space gives "12" and leaves
// "40 /a". If `end` doesn't occur, takes everything.
std::string_view take_until(std::string_view& text, char end) {
    const std::string_view part = text.substr(0, text.find(end));
    text.remove_prefix(std::min(part.size() + 1, text.size()));
    return part;
}

size_t take_number(std::string_view& text) {
    return std::strtoull(std::string(take_until(text, ' ')).c_str(), nullptr, 10);
}

// The pack begins with a line for each script's hash and for each file: its offset, packed size, size and
// key. After an empty line come the files.
Pack& pack() {
    // Built by the first caller and never destroyed, so threads that still run while the program
    // ends can use it.
    static Pack& pack = *[] {
        auto* made = new Pack;
        const std::string_view all(packed_pages_begin, packed_pages_end);
        // The head keeps the newline of its last line, so that each line ends with one. The second
        // newline is skipped below, and the files' offsets count from the byte after it.
        std::string_view head = all.substr(0, all.find("\n\n") + 1);
        const std::string_view files = all.substr(head.size() + 1);
        while (!head.empty()) {
            std::string_view line = take_until(head, '\n');
            if (line.starts_with('\'')) {
                made->script_hashes.emplace_back(line);
                continue;
            }
            // These are evaluated from left to right, in the order of the numbers in the line.
            // What remains of the line is the key, which may therefore contain spaces.
            const size_t begin = take_number(line), packed = take_number(line), size = take_number(line);
            made->entries[std::string(line)] = {files.substr(begin, packed), size};
        }
        return made;
    }();
    return pack;
}

}  // namespace

std::shared_ptr<const std::string> find_stored_asset(const std::string& key) {
    // Held while unpacking too, so that two requests for a file don't both unpack it.
    std::lock_guard guard(pack().lock);
    const auto at = pack().entries.find(key);
    if (at == pack().entries.end()) return nullptr;
    Entry& entry = at->second;
    if (entry.bytes) return entry.bytes;
    std::string bytes(entry.size, 0);
    size_t size = entry.size;
    const auto done =
        BrotliDecoderDecompress(entry.packed.size(), reinterpret_cast<const uint8_t*>(entry.packed.data()),
                                &size, reinterpret_cast<uint8_t*>(bytes.data()));
    // A failure isn't stored, so the next request tries again.
    if (done != BROTLI_DECODER_RESULT_SUCCESS || size != entry.size) return nullptr;
    return entry.bytes = std::make_shared<const std::string>(std::move(bytes));
}

std::filesystem::path stored_asset_folder() {
    return {};
}

std::vector<std::string> stored_script_hashes() {
    // Needs no lock, because the list doesn't change once pack() has returned.
    return pack().script_hashes;
}

}  // namespace app
