/*
 * Saves a server's notes with vectors for those about a topic, and reads them back in the same
 * order. The vectors are made first and matched to the notes by order, since embed_notes skips the
 * other kinds. Questions are kept as JSON text in one column.
 */
#include "video_chat/knowledge/store.h"

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "video_tools/python/text_vectors.h"

namespace app {

using namespace stage;

namespace {

// Longer bodies are cut for the vector only; the full body is stored.
constexpr size_t most_embedded_chars = 2000;  // for the body of a note

VideoAnswer<std::vector<Vector>> embed_notes(const std::vector<KnowledgeNote>& notes) {
    std::vector<std::string> texts;
    for (const KnowledgeNote& note : notes) {
        if (note.kind == "note")
            texts.push_back(
                fill("{}\n{}\n{}", note.title, note.about, truncate_chars(note.body, most_embedded_chars)));
    }
    // Without topic notes there is nothing to embed, so embed_texts isn't called.
    return texts.empty() ? std::vector<Vector>() : embed_texts(texts);
}

// Text that isn't valid JSON gives no questions rather than an error.
std::vector<NoteQuestion> read_questions(std::string_view text) {
    std::vector<NoteQuestion> questions;
    const JsonValue list = parse_json(text).value_or(JsonValue());
    for (const JsonValue& question : list_at(list, {}))
        questions.push_back({std::string(text_at(question, {"q"})), whole_at(question, {"likes"})});
    return questions;
}

}  // namespace

VideoAnswer<void> store_local_knowledge(const std::string& slug, const std::vector<KnowledgeNote>& notes) {
    // Done before the transaction, so that a failure keeps the old notes and the slow step doesn't
    // hold up the database.
    const std::vector<Vector> vectors = TRY(embed_notes(notes));
    Database database = TRY(open_main_db());
    const int64_t now = int64_t(unix_time_ms());
    return in_video_transaction(database, [&]() -> VideoAnswer<void> {
        // Deletion and insertion share a transaction, so that a failed insertion doesn't leave the
        // server with part of its notes.
        TRY(query_videos(database, "DELETE FROM local_knowledge WHERE mcp = ?1", {slug}));
        auto vector = vectors.begin();
        for (size_t i = 0; i < notes.size(); ++i) {
            const KnowledgeNote& note = notes[i];
            JsonWriter questions;
            write_json(questions, note.questions);
            SqlValue bytes;
            // The iterator moves on only for topic notes. For persona, note, note, glossary, the
            // two vectors go to positions 1 and 2, and the others get null.
            if (note.kind == "note" && vector != vectors.end()) bytes = SqlBlob{vector_bytes(*vector++)};
            TRY(query_videos(database,
                             "INSERT INTO local_knowledge (mcp, position, kind, title, about, body, "
                             "questions, vec, built_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9)",
                             {slug, int64_t(i), note.kind, note.title, note.about, note.body,
                              questions.take(), std::move(bytes), now}));
        }
        return {};
    });
}

VideoAnswer<std::vector<StoredKnowledgeNote>> read_local_knowledge(Database& database,
                                                                   const std::string& slug) {
    std::vector<StoredKnowledgeNote> notes;
    for (SqlRow& row : TRY(query_videos(database,
                                        "SELECT kind, title, about, body, questions, vec FROM "
                                        "local_knowledge WHERE mcp = ?1 ORDER BY position",
                                        {slug}))) {
        StoredKnowledgeNote stored;
        std::string questions;
        TRY(read_row(row, stored.note.kind, stored.note.title, stored.note.about, stored.note.body,
                     questions));
        stored.note.questions = read_questions(questions);
        const auto* bytes = std::get_if<SqlBlob>(&row[5]);
        // Null is valid, as stored for notes without a vector; another type is an error.
        if (!bytes && !std::holds_alternative<std::monostate>(row[5])) return fail(wrong_column(5));
        if (bytes) stored.vector = vector_from_bytes(bytes->bytes);
        notes.push_back(std::move(stored));
    }
    return notes;
}

}  // namespace app
