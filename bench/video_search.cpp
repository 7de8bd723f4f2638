// link: video_chat
// Searches 100,000 texts by meaning and by words, compared with reading their vectors from memory. Then
// compares the search after one video was analysed again with the very first one, which has to read
// everything.
#include <atomic>

#include "base/parallel.h"
#include "base/text/unicode.h"
#include "best_time.h"
#include "video_chat/index/chunk_index.h"
#include "video_chat/index/indexed_videos.h"
#include "video_store/job_rows.h"

using namespace app;
using stage::fail;

namespace {

// 100,000 vectors of 1024 floats take 4 KB each, about 400 MB together.
constexpr size_t videos = 2000, chunks = 50, size = 1024;

// The same seed gives the same vector. The numbers come from a generator whose product wraps
// around at 32 bits, which is defined for unsigned numbers.
Vector some_vector(uint32_t seed) {
    Vector vector(size);
    for (float& number : vector) {
        seed = seed * 1664525 + 1013904223;
        // The upper 24 bits fit exactly in a float and become a number from -0.5 to 0.5. 1024 of
        // these have a length of about 9.24, so dividing by 9.3 makes the vector about 1 long.
        number = (float(seed >> 8) / float(1 << 24) - 0.5f) / 9.3f;
    }
    return vector;
}

// Returns forty words made of a thousand syllables.
std::string some_text(uint32_t seed) {
    std::string text;
    for (size_t i = 0; i < 120; ++i) {
        seed = seed * 1664525 + 1013904223;
        // Takes every eleventh Hangul syllable. The last is 999 * 11 = 10,989 after the first,
        // still within the block of 11,172. Each has three bytes, so a word with its space has
        // ten.
        stage::append_char(text, U'가' + (seed >> 16) % 1000 * 11);
        if (i % 3 == 2) text += ' ';
    }
    return text;
}

VideoAnswer<void> fill_index(Database& database) {
    return in_video_transaction(database, [&]() -> VideoAnswer<void> {
        for (size_t i = 0; i < videos; ++i) {
            const std::string id = "v" + std::to_string(i);
            TRY(insert_video_job_row(database, {.id = id, .source = id, .dir = id}));
            // The 1024 and 50 repeat the constants above and must change with them. Titles use
            // seeds from 100,000 on, which no chunk has, and their 80 bytes are exactly eight
            // words, so no syllable is cut.
            TRY(query_videos(
                database,
                "INSERT INTO local_videos (job_id, title, domain, model, dims, chunks, built_at) "
                "VALUES (?1, ?2, 'food', '', 1024, 50, 1)",
                {id, some_text(uint32_t(videos * chunks + i)).substr(0, 80)}));
            for (size_t chunk = 0; chunk < chunks; ++chunk) {
                TRY(query_videos(
                    database,
                    "INSERT INTO local_chunks (job_id, chunk_id, kind, text, hash, vec) VALUES (?1, ?2, "
                    "'fact', ?3, '', ?4)",
                    {id, "f" + std::to_string(chunk), some_text(uint32_t(i * chunks + chunk)),
                     SqlBlob{vector_bytes(some_vector(uint32_t(i * chunks + chunk)))}}));
            }
        }
        return {};
    });
}

// Reads all bytes once, on all cores.
bool read_memory(const std::vector<Vector>& blocks) {
    std::atomic<uint64_t> total = 0;
    stage::parallel_for(blocks.size(), [&](size_t at) {
        const auto* words = reinterpret_cast<const uint64_t*>(blocks[at].data());
        uint64_t sums[8] = {};
        // Eight separate sums let the compiler use vector instructions. A block has 51,200 floats,
        // which are 25,600 words and divisible by 8, so the inner loop ends with the block.
        for (size_t i = 0; i < blocks[at].size() / 2; i += 8)
            for (size_t k = 0; k < 8; ++k) sums[k] += words[i + k];
        for (uint64_t sum : sums) total += sum;
    });
    // The result depends on the total, so the compiler can't leave out the reading.
    return total == 0;
}

bool is_fast(Database& database) {
    // Seed 7 also made chunk f7 of video v0, so the question has one exact match by meaning and
    // one by words.
    const Vector meaning = some_vector(7);
    const std::string words = some_text(7).substr(0, 100);
    const auto ask = [&] {
        // Both kinds of search must find all 20 they are asked for. Otherwise the times would mean
        // nothing, so the program stops.
        const auto found = find_chunks(database, meaning, words, 20);
        if (found->near.size() != 20 || found->alike.size() != 20) std::abort();
    };
    double first = 1e9, read = 1e9, question = 1e9, next = 1e9;
    // Has to come before any other question, as only the first has to read the whole index.
    keep_best(first, ask);
    // As many floats as the stored vectors have, one block for each video.
    const std::vector<Vector> blocks(videos, Vector(chunks * size, 1.5f));
    for (int i = 0; i < 50; ++i) {  // taking turns, since other programs slow down all three
        keep_best(read, [&] { return read_memory(blocks); });
        keep_best(question, ask);
        // Makes the next question take in this one video again. It comes after the plain question
        // is measured, and the question that follows restores the index for the next round.
        forget_indexed_video("v7");
        keep_best(next, ask);
    }
    std::printf("first question: %.1f ms, reading memory: %.1f ms\n", first, read);
    // Kept in a variable, and the second comparison stands before the &&, so both are made even if
    // one fails.
    const bool is_ranked_fast = compare("question", question, 2, read);
    return compare("question after one video", next, 2, question) && is_ranked_fast;
}

}  // namespace

int main() {
    char name[] = "/tmp/bench-XXXXXX";
    const std::filesystem::path folder = ::mkdtemp(name);
    auto database = open_main_db(folder / "mivex.db");
    const bool is_good = database && fill_index(*database) && is_fast(*database);
    std::filesystem::remove_all(folder);
    return !is_good;
}
