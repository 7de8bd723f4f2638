/*
 * Keeps a dictionary of brands and terms in the database and finds entries by any of their names.
 * Names are reduced to comparison keys, and a map from key to entry ID is kept in memory for each
 * kind. Adding an answer reads these keys again within a transaction, merges it into the entry
 * that matches or inserts a new one, and then drops the kept map so that the next search loads it
 * anew. Entries are read as JSON objects through one shared query, which also collects their links
 * and counts their videos. Separate tables connect entries to each other and to the videos in
 * which they were heard.
 */
#include "video_store/dictionary.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "video_store/json_rows.h"
#include "video_store/kept.h"

namespace app {

using namespace stage;

namespace {

// Must have the same order as the columns of entry_query, because values are matched to names by
// position. `said` has to stay last, since query_entries cuts the list off before it.
constexpr JsonColumn entry_columns[] = {
    {"id", ColumnKind::Whole},
    {"kind"},
    {"name"},
    {"name_en"},
    {"name_native"},
    {"country"},
    {"category"},
    {"meaning"},
    {"aliases", ColumnKind::List},
    {"sources", ColumnKind::List},
    {"status"},
    {"updated_at", ColumnKind::Whole},
    {"videos", ColumnKind::Whole},
    {"related", ColumnKind::List},
    {"said", ColumnKind::List},  // only for a video
};

// Has no FROM on purpose: the caller's text goes on with one, or with another column first. It
// must name dict_entries `d`, which the subqueries refer to.
constexpr std::string_view entry_query = R"(
SELECT d.id, d.kind, d.name, d.name_en, d.name_native, d.country, d.category, d.meaning, d.aliases,
  d.sources, d.status, d.updated_at, (SELECT COUNT(*) FROM video_terms t WHERE t.entry_id = d.id),
  (SELECT COALESCE(json_group_array(json_object('id', l.to_id, 'name', x.name, 'label', l.label)), '[]')
   FROM dict_links l JOIN dict_entries x ON x.id = l.to_id WHERE l.from_id = d.id))";

// `rest` completes entry_query and must begin with a space or a comma.
VideoAnswer<std::vector<JsonValue>> query_entries(Database& database, std::string_view rest,
                                                  const std::vector<SqlValue>& values = {}) {
    std::vector<JsonValue> entries;
    for (const SqlRow& row : TRY(query_videos(database, std::string(entry_query) += rest, values))) {
        // The row's width decides which columns apply: the plain list has 14, and with `said`
        // there are 15.
        entries.push_back(TRY(read_json_row(JsonColumns(entry_columns).first(row.size()), row)));
    }
    return entries;
}

// The members of a model's answer. An update fills in those that are still empty.
constexpr JsonColumn answer_columns[] = {{"name"},    {"name_en"},  {"name_native"},
                                         {"country"}, {"category"}, {"meaning"}};

// These exact texts are stored in the status column, and load_dictionary_names sorts by the first.
// Changing them here would leave existing rows and that query behind.
constexpr std::string_view confirmed = "확인됨", unconfirmed = "확인 필요";

std::string texts_json(std::span<const std::string> texts) {
    return json_text(JsonValue::Array(texts.begin(), texts.end()));
}

// ---- Finding entries

using EntryKeys = std::unordered_map<std::string, int64_t>;  // the lowest ID for each key
// One map for each kind, used by find_dict_entry and dropped by upsert_dict_entry.
Kept<EntryKeys>& kept = *new Kept<EntryKeys>;  // never destroyed, since workers may outlive main

// Collects the keys of the names, foreign names and aliases of one kind. Since the rows come in
// the order of their IDs and try_emplace never replaces a key, the oldest entry keeps a name that
// several share.
VideoAnswer<EntryKeys> load_entry_keys(Database& database, const std::string& kind) {
    EntryKeys keys;
    for (const SqlRow& row : TRY(query_videos(
             database,
             "SELECT id, key, name_en, name_native, aliases FROM dict_entries WHERE kind = ?1 ORDER BY id",
             {kind}))) {
        int64_t id = 0;
        std::string key, name_en, name_native, aliases;
        TRY(read_row(row, id, key, name_en, name_native, aliases));
        // This column already holds the comparison key of `name`, written by insert_entry. The
        // others have to be converted here.
        keys.try_emplace(key, id);
        keys.try_emplace(comparison_key(name_en), id);
        keys.try_emplace(comparison_key(name_native), id);
        // Aliases that can't be parsed count as none, so one bad row doesn't make the whole
        // dictionary unusable.
        for (const std::string& alias : texts_at(parse_json(aliases).value_or(JsonValue()), {})) {
            keys.try_emplace(comparison_key(alias), id);
        }
    }
    // Empty names and names of pure punctuation all have the key "". Without this, they would
    // match each other's entries.
    keys.erase("");
    return keys;
}

// Looks at all names instead of stopping at the first match, so the result doesn't depend on their
// order. If "리" belongs to entry 3 and "levis" to entry 1, the result is 1.
std::optional<int64_t> find_lowest(const EntryKeys& entries, std::span<const std::string> names) {
    std::optional<int64_t> lowest;
    for (const std::string& name : names) {
        const auto at = entries.find(comparison_key(name));
        if (at != entries.end() && (!lowest || at->second < *lowest)) lowest = at->second;
    }
    return lowest;
}

// ---- Merging

void add_aliases(std::vector<std::string>& aliases, const std::vector<std::string>& more) {
    // Compares by key but keeps the spelling that came first: with "redwing" stored, "Red Wing" is
    // dropped. New keys are added as well, so repetitions within `more` are dropped too.
    std::vector<std::string> keys;
    for (const std::string& alias : aliases) keys.push_back(comparison_key(alias));
    for (const std::string& alias : more) {
        std::string key = comparison_key(alias);
        if (std::ranges::find(keys, key) != keys.end()) continue;
        keys.push_back(std::move(key));
        aliases.push_back(alias);
    }
}

// Sources with the same address are the same.
void add_sources(JsonValue::Array& sources, const JsonValue::Array& more) {
    // The stored source wins: if "a" is known with title "1", another "a" with title "2" changes
    // nothing. Added ones are compared with those that follow.
    for (const JsonValue& source : more) {
        const JsonValue& url = json_at(source, {"url"});
        const auto is_same = [&](const JsonValue& other) { return json_at(other, {"url"}) == url; };
        if (std::ranges::none_of(sources, is_same)) sources.push_back(source);
    }
}

// Fills in empty members, adds to lists, and never removes a confirmation.
VideoAnswer<void> merge_entry(Database& database, int64_t id, const JsonValue& answer, int64_t now) {
    constexpr JsonColumn columns[] = {
        {"aliases", ColumnKind::List}, {"sources", ColumnKind::List}, {"status"}};
    // The caller has just found this ID within the same transaction, so the first row exists.
    const auto stored = TRY(read_json_rows(database, columns, "FROM dict_entries WHERE id = ?1", {id}));
    std::vector<std::string> aliases = texts_at(stored[0], {"aliases"});
    add_aliases(aliases, texts_at(answer, {"aliases"}));
    JsonValue::Array sources = list_at(stored[0], {"sources"});
    add_sources(sources, list_at(answer, {"sources"}));
    const bool is_confirmed =
        text_at(stored[0], {"status"}) == confirmed || text_at(answer, {"status"}) == confirmed;

    // The order fixes the parameter numbers: ?1 is the ID, ?2 to ?6 are the five answer columns
    // after `name`, and ?7 to ?10 are the values added at the end. If answer_columns grows, the
    // numbers in the UPDATE must move along.
    std::vector<SqlValue> values = {id};
    std::string fills;
    // Skips `name`, so an entry keeps its first name and the stored key stays right. Another
    // spelling is only used to find it.
    for (const JsonColumn& column : std::span(answer_columns).subspan(1)) {
        values.push_back(column_value(column.kind, json_at(answer, {column.name})));
        // The value was just added, so the size is its parameter number: `name_en` is the second
        // value and becomes ?2. A stored "Red Wing" stays when the answer says "RW", while an
        // empty country becomes "미국".
        fills += fill("{} = CASE WHEN {} = '' THEN ?{} ELSE {} END, ", column.name, column.name,
                      values.size(), column.name);
    }
    values.insert(values.end(), {texts_json(aliases), json_text(std::move(sources)),
                                 std::string(is_confirmed ? confirmed : unconfirmed), now});
    TRY(query_videos(
        database,
        fill("UPDATE dict_entries SET {}aliases = ?7, sources = ?8, status = ?9, updated_at = ?10 "
             "WHERE id = ?1",
             fills),
        values));
    return {};
}

VideoAnswer<int64_t> insert_entry(Database& database, const std::string& kind, const JsonValue& answer,
                                  int64_t now) {
    // A status other than the exact confirmed text is stored as unconfirmed, so a model can't
    // bring in a third one.
    const bool is_confirmed = text_at(answer, {"status"}) == confirmed;
    // The listed columns take the six values in the same order, and the answer_columns are read
    // from the answer itself.
    TRY(insert_json_row(
        database, "dict_entries", "kind, key, aliases, sources, status, updated_at",
        {kind, comparison_key(text_at(answer, {"name"})), texts_json(texts_at(answer, {"aliases"})),
         json_text(list_at(answer, {"sources"})), std::string(is_confirmed ? confirmed : unconfirmed), now},
        answer_columns, answer));
    int64_t id = 0;
    // SQLite remembers the last row ID for each connection, so this must follow the insert on the
    // same database, with no other insert between them.
    TRY(read_row(TRY(query_videos(database, "SELECT last_insert_rowid()"))[0], id));
    return id;
}

}  // namespace

std::string comparison_key(std::string_view text) {
    std::string key;
    // next_char moves `at` forward, so the loop has no step of its own.
    for (size_t at = 0; at < text.size();) {
        const char32_t c = next_char(text, at);
        const auto category = u_charType(UChar32(c));
        // Includes characters such as "½" and "²", which aren't alphabetic and would otherwise be
        // lost.
        const bool is_number =
            category == U_DECIMAL_DIGIT_NUMBER || category == U_LETTER_NUMBER || category == U_OTHER_NUMBER;
        // Drops spaces, punctuation and combining accents, so "Dr. Martens 1460" becomes
        // "drmartens1460".
        if (!is_number && !u_isUAlphabetic(UChar32(c))) continue;
        append_char(key, char32_t(u_tolower(UChar32(c))));
        // u_tolower returns a single character, here a plain "i". The dot is added to get the full
        // lower case, so "İzmir" and "izmir" have different keys.
        if (c == U'İ') key += "\u0307";  // the only letter whose lower case takes two characters
    }
    return key;
}

// The comparison in ORDER BY gives 1 or 0, so DESC puts confirmed entries first, and the latest
// first among equals. A limit of 0 gives none.
VideoAnswer<std::vector<std::string>> load_dictionary_names(Database& database, int64_t limit) {
    std::vector<std::string> hints;
    for (const SqlRow& row : TRY(query_videos(database,
                                              "SELECT name, name_en, name_native FROM dict_entries "
                                              "ORDER BY status = '확인됨' DESC, updated_at DESC LIMIT ?1",
                                              {limit}))) {
        std::string names[3], hint;
        TRY(read_row(row, names[0], names[1], names[2]));
        for (const std::string& name : names) {
            // The separator comes only before a later name, so an entry without a native name
            // gives "레드윙 / Red Wing" with nothing after it.
            if (!name.empty()) hint += (hint.empty() ? "" : " / ") + name;
        }
        hints.push_back(std::move(hint));
    }
    return hints;
}

// Searches the kept map and reads the database only if there is none for this kind.
VideoAnswer<std::optional<int64_t>> find_dict_entry(Database& database, std::string_view kind,
                                                    std::span<const std::string> names) {
    const std::string key(kind);
    const auto entries =
        TRY(kept.get(database, {key}, [&](const auto&) -> VideoAnswer<Kept<EntryKeys>::Values> {
            // The map is const behind a shared pointer, so readers can share it without copying.
            auto keys = std::make_shared<const EntryKeys>(TRY(load_entry_keys(database, key)));
            return Kept<EntryKeys>::Values{{key, std::move(keys)}};
        }));
    return find_lowest(*entries.at(key), names);
}

// The path of every new answer into the dictionary: check it, find an entry or insert one, then
// forget the kept keys.
VideoAnswer<int64_t> upsert_dict_entry(Database& database, const JsonValue& answer, int64_t now) {
    // Anything but the exact "term" counts as a brand, even "Term" or a missing kind.
    const std::string kind = text_at(answer, {"kind"}) == "term" ? "term" : "brand";
    if (is_all_white_space(text_at(answer, {"name"}))) return fail(std::string("이름이 없는 항목"));
    std::vector<std::string> names = texts_at(answer, {"aliases"});
    // The search uses every name in the answer, so a foreign name alone can lead to an entry that
    // is stored under a Korean one.
    for (const char* name : {"name", "name_en", "name_native"}) names.emplace_back(text_at(answer, {name}));

    int64_t id = 0;
    // Search and write share a transaction, so two workers that learn the same name at once don't
    // both insert it. `id` is set from inside.
    TRY(in_video_transaction(database, [&]() -> VideoAnswer<void> {
        // Read again, because the cache may lack an entry that was committed a moment ago.
        const EntryKeys entries = TRY(load_entry_keys(database, kind));
        if (const auto found = find_lowest(entries, names)) {
            id = *found;
            return merge_entry(database, id, answer, now);
        }
        id = TRY(insert_entry(database, kind, answer, now));
        return {};
    }));
    // Comes after the commit. If it came earlier, another worker could load the old keys again and
    // keep them. A merge needs it too, since it can add aliases and names.
    kept.forget(kind);
    return id;
}

VideoAnswer<void> upsert_video_term(Database& database, const std::string& job, int64_t entry,
                                    std::span<const std::string> said) {
    // Hearing an entry again in the same video replaces the list of forms and doesn't add to it:
    // after "갸" and then "거", only "거" is left.
    TRY(query_videos(database,
                     "INSERT INTO video_terms (job_id, entry_id, said) VALUES (?1, ?2, ?3) "
                     "ON CONFLICT(job_id, entry_id) DO UPDATE SET said = excluded.said",
                     {job, entry, texts_json(said)}));
    return {};
}

VideoAnswer<void> upsert_dict_link(Database& database, int64_t from, int64_t to, const std::string& label) {
    // A meaning may mention its own entry, which would otherwise be listed as related to itself.
    // This counts as success.
    if (from == to) return {};
    // There is one link for each pair and direction, and the last label wins.
    TRY(query_videos(database,
                     "INSERT INTO dict_links (from_id, to_id, label) VALUES (?1, ?2, ?3) "
                     "ON CONFLICT(from_id, to_id) DO UPDATE SET label = excluded.label",
                     {from, to, label}));
    return {};
}

VideoAnswer<std::vector<JsonValue>> list_dict_entries(Database& database) {
    return query_entries(database, " FROM dict_entries d ORDER BY d.kind, d.name");
}

VideoAnswer<std::vector<JsonValue>> load_job_dictionary_terms(Database& database, const std::string& job) {
    // Begins with a comma to add `said` as the 15th column, which query_entries then recognizes by
    // the row's width.
    return query_entries(database,
                         ", t.said FROM video_terms t JOIN dict_entries d ON d.id = t.entry_id "
                         "WHERE t.job_id = ?1 ORDER BY d.kind, d.name",
                         {job});
}

}  // namespace app
