/*
 * Turns what was learned about a video into chunks of text and a JSON dataset, both with hidden
 * names removed. `build_video_chunks` leads: it loads the video, collects the chunks, prepares the
 * filter and scrubs the chunks. Only then does it build the dataset, which takes in the scrubbed
 * chunks and some fields of the document. The document's summary and title are cut from the
 * finished dataset. A step that fails ends the build with its error.
 */
#include "video_text/chunk_document.h"

#include <algorithm>
#include <filesystem>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "video_steps/learned.h"
#include "video_store/channels/channel_marker.h"
#include "video_store/dictionary.h"
#include "video_store/domains.h"
#include "video_store/enrich_data.h"
#include "video_text/clean_rules.h"
#include "video_text/hidden_names.h"
#include "video_tools/download.h"

namespace app {

using namespace stage;

namespace {

constexpr size_t max_tags = 60;

// Loaded once and then only read. Views and pointers to its texts are used while chunks and
// dataset are built, so it has to live until the end.
struct KnownVideo {
    JsonValue job, data;
    std::vector<JsonValue> terms;  // from the dictionary
    std::string domain;
    std::vector<std::string> tags;
};

// Returns the text from the last clean-up, or else the original one.
std::string_view polished_text(const JsonValue& data, std::string_view key) {
    const std::string_view polished = text_at(data, {"final", key});
    return is_all_white_space(polished) ? text_at(data, {"dataset", key}) : polished;
}

// The user's own tags come first.
std::vector<std::string> tags_of(const JsonValue& job, const JsonValue& data) {
    std::vector<std::string> tags = texts_at(job, {"user_tags"});
    // The tags lie in named groups, each a list. Elements that aren't texts are skipped, as are
    // tags that are already in the list.
    if (const auto* groups = json_at<JsonValue::Object>(data, {"dataset", "tags"})) {
        for (const auto& [name, group] : *groups) {
            for (const JsonValue& tag : list_at(group, {})) {
                const auto* text = tag.get<std::string>();
                if (text && std::ranges::find(tags, *text) == tags.end()) tags.push_back(*text);
            }
        }
    }
    // Cuts from the end, so the user's tags are the last to go: with 10 of them and 70 others, 50
    // of the others stay.
    if (tags.size() > max_tags) tags.resize(max_tags);
    return tags;
}

VideoAnswer<KnownVideo> load_known_video(Database& database, const std::string& id, JobState state) {
    LearnedJob learned = TRY(load_learned_job(database, id, state));
    KnownVideo video;
    video.job = std::move(learned.job);
    video.data = std::move(learned.data);
    video.terms = TRY(load_job_dictionary_terms(database, id));
    video.domain = knowledge_domain(text_at(video.job, {"domain"})).id;
    // Reads the job and data from `video`, so both must have been moved there before.
    video.tags = tags_of(video.job, video.data);
    return video;
}

// The order of the calls is the order of the chunks. Each part adds nothing or more to the same
// list, and an empty list tells `build_video_chunks` that there is nothing to show yet.
VideoChunks collect_chunks(const KnownVideo& video) {
    VideoChunks chunks;
    const std::string_view summary = polished_text(video.data, "summary");
    // Without a summary, the category and tags get no chunk either.
    if (!summary.empty()) {
        const std::string tags = string_items_joined(JsonValue::Array(video.tags.begin(), video.tags.end()));
        push_video_chunk(chunks, "summary", "summary", "요약",
                         join_nonblank_parts(
                             {polished_text(video.data, "category"), summary, fill("태그: {}", tags)}, "\n"));
    }
    for (const KeptFact& kept : kept_dataset_facts(video.data)) {
        // The ID uses the number that came with the fact rather than a counter in this loop, so
        // fact 3 is "f3" whatever was added before it.
        const std::string_view about = text_at(*kept.fact, {"about"});
        push_video_chunk(chunks, fill("f{}", kept.number), "fact", about,
                         join_nonblank_parts({about, text_at(*kept.fact, {"text"})}, ": "));
    }
    if (video.domain == "fashion") add_item_chunks(chunks, video.job, video.data);
    add_record_chunks(chunks, video.data);
    add_comment_chunks(chunks, video.data);
    add_term_chunks(chunks, video.terms);
    return chunks;
}

// ---- Removing names

VideoAnswer<HiddenNameFilter> load_filter(Database& database, const JsonValue& job) {
    const std::filesystem::path folder = text_at(job, {"dir"});
    // The video's info is only read from an absolute folder. Otherwise `info` is null and the
    // uploader's ID is an empty text.
    const JsonValue info = folder.is_absolute() ? read_video_info(folder) : JsonValue();
    // Stores the names of this video's channel before the list is loaded below. In the other
    // order, the filter would miss the names that are new with this video. It also means that
    // building chunks writes to the database.
    TRY(add_hidden_names(database,
                         channel_name_variants({std::string(text_at(job, {"channel"}))},
                                               {std::string(text_at(info, {"uploader_id"}))}),
                         "auto"));
    return compile_hidden_name_filter(TRY(load_hidden_names(database)));
}

// Changes all texts within the value, but not the names of members.
JsonValue scrub_json_value(const HiddenNameFilter& filter, JsonValue value) {
    // Numbers, flags and null match none of the three cases and are returned unchanged. Elements
    // are moved out and back, so nested values aren't copied at each level.
    if (auto* text = value.get<std::string>()) *text = scrub_hidden_names(filter, *text);
    if (auto* elements = value.get<JsonValue::Array>()) {
        for (JsonValue& element : *elements) element = scrub_json_value(filter, std::move(element));
    }
    if (auto* members = value.get<JsonValue::Object>()) {
        for (auto& [name, member] : *members) member = scrub_json_value(filter, std::move(member));
    }
    return value;
}

std::vector<std::string> scrubbed_tag_list(const HiddenNameFilter& filter,
                                           const std::vector<std::string>& tags) {
    std::vector<std::string> scrubbed;
    for (const std::string& tag : tags) {
        std::string text = scrub_hidden_names(filter, tag);
        // A tag that is blank once the names are gone is dropped.
        if (!is_all_white_space(text)) scrubbed.push_back(std::move(text));
    }
    return scrubbed;
}

// Leaves out the sources of a product's facts and its picture.
JsonValue public_item_fields(const JsonValue& items) {
    // Only fields in this list are shown, so a new field of an item stays out of the dataset until
    // it is added here.
    constexpr std::string_view fields[] = {"brand",    "name",  "model",       "era",  "origin",
                                           "material", "facts", "description", "look", "status"};
    JsonValue::Object shown;
    if (!items.get<JsonValue::Object>()) return shown;
    for (const auto& [id, item] : *items.get<JsonValue::Object>()) {
        JsonValue::Object known;
        for (std::string_view field : fields) {
            const JsonValue& value = json_at(item, {field});
            // Null stands for a missing field, and "-" for a look that a photo didn't show.
            // Neither says anything about the product.
            if (value != JsonValue() && value != JsonValue("-")) known[field] = value;
        }
        // An item with none of these fields still appears, as an empty object.
        shown[id] = std::move(known);
    }
    return shown;
}

JsonValue people_of(const JsonValue& comments) {
    const JsonValue& analysis = json_at(comments, {"analysis"});
    // The counts are only given together with an analysis. Without one, the whole entry is null.
    if (!analysis.get<JsonValue::Object>()) return nullptr;
    return JsonValue::Object{{"likes", json_at(comments, {"likes"})},
                             {"views", json_at(comments, {"views"})},
                             {"comments", json_at(comments, {"total"})},
                             {"analysis", analysis}};
}

JsonValue without_sheets(JsonValue record) {
    if (auto* members = record.get<JsonValue::Object>()) members->erase("contact_sheets");
    return record;
}

// The terms join the dataset after it was scrubbed, so their texts are scrubbed here. `kind` is
// copied as it is.
JsonValue terms_of(const HiddenNameFilter& filter, const std::vector<JsonValue>& terms) {
    JsonValue::Array entries;
    for (const JsonValue& term : terms) {
        JsonValue::Object entry{{"kind", json_at(term, {"kind"})}};
        for (const char* key : {"name", "name_en", "name_native", "meaning"})
            entry[key] = scrub_json_value(filter, json_at(term, {key}));
        entries.push_back(std::move(entry));
    }
    return entries;
}

// Copies the texts unchanged and relies on `build_video_chunks` having scrubbed them.
JsonValue chunks_json(const VideoChunks& chunks) {
    JsonValue::Array list;
    for (const VideoChunk& chunk : chunks) {
        list.push_back(JsonValue::Object{
            {"id", chunk.id}, {"kind", chunk.kind}, {"label", chunk.label}, {"text", chunk.text}});
    }
    return list;
}

// IDs, kinds and markers are the program's own words. They are added after names were removed, which could
// damage them.
JsonValue neutral_dataset(const HiddenNameFilter& filter, const KnownVideo& video,
                          const VideoChunkDocument& document) {
    const JsonValue& data = video.data;
    JsonValue::Array facts;
    for (const KeptFact& kept : kept_dataset_facts(data)) facts.push_back(*kept.fact);
    JsonValue searched = JsonValue::Object{
        {"category", polished_text(data, "category")},
        {"facts", std::move(facts)},
        {"items", public_item_fields(json_at(data, {"items"}))},
        {"people", people_of(json_at(data, {"comments"}))},
        {"summary", polished_text(data, "summary")},
        {"tags", json_at(data, {"dataset", "tags"})},
        {"title", video_display_title(data)},
    };
    for (const LearnedRecord& record : learned_records)
        (*searched.get<JsonValue::Object>())[record.key] = without_sheets(json_at(data, {record.key}));
    // Everything put into `searched` above passes through the filter, and nothing added below
    // does. A new member with words from the video therefore belongs above this line.
    searched = scrub_json_value(filter, std::move(searched));
    // Taken only now, because the assignment replaces the object and a reference from before would
    // no longer be valid.
    auto& members = *searched.get<JsonValue::Object>();
    members["ad"] = document.ad;
    members["channel"] = document.channel;
    members["chunks"] = chunks_json(document.chunks);
    members["domain"] = document.domain;
    members["duration"] = json_at(video.job, {"duration"});
    members["form"] = 2;
    members["terms"] = terms_of(filter, video.terms);
    members["video"] = json_at(video.job, {"id"});
    return searched;
}

// What the user or a check decided takes precedence over the first guess.
bool is_ad(const JsonValue& data) {
    const auto* checked = json_at<bool>(data, {"ad", "value"});
    // A checked value of false also wins over a guess of true; the guess only counts if there is
    // no checked flag.
    return checked ? *checked : flag_at(data, {"dataset", "ad"});
}

std::string first_sentence(std::string_view text) {
    size_t end = text.size();
    // A mark that isn't found gives npos, the largest number, so the minimum ignores it. "Blue
    // coat. Two pockets" becomes "Blue coat".
    for (std::string_view mark : {"\n", "。", "."}) end = std::min(end, text.find(mark));
    return std::string(trim_white_space(text.substr(0, end)));
}

}  // namespace

// Each kind of record brings its own function for making chunks, so a new kind only needs an entry
// in `learned_records`.
void add_record_chunks(VideoChunks& chunks, const JsonValue& data) {
    for (const LearnedRecord& record : learned_records)
        record.add_chunks(chunks, json_at(data, {record.key}));
}

std::string video_display_title(const JsonValue& data) {
    // The neutral title wins over the dataset's, and blank ones are passed over. Without a title,
    // the first sentence of the summary has to do, or the category if that is empty, cut to 50
    // characters instead of 80.
    for (const std::string_view title :
         {text_at(data, {"neutral_title"}), text_at(data, {"dataset", "title"})}) {
        if (!is_all_white_space(title)) return std::string(truncate_chars(trim_white_space(title), 80));
    }
    std::string sentence = first_sentence(text_at(data, {"dataset", "summary"}));
    if (sentence.empty()) sentence = text_at(data, {"dataset", "category"});
    return std::string(truncate_chars(sentence, 50));
}

VideoAnswer<VideoChunkDocument> build_video_chunks(Database& database, const std::string& id,
                                                   JobState state) {
    const KnownVideo video = TRY(load_known_video(database, id, state));
    VideoChunkDocument document;
    document.chunks = collect_chunks(video);
    // Checked before the filter is loaded, so a video without content adds no names to the
    // database.
    if (document.chunks.empty())
        return fail(std::string("아직 정리하지 않은 영상이에요. 먼저 정리해 주세요"));

    const HiddenNameFilter filter = TRY(load_filter(database, video.job));
    // IDs and kinds are left alone. This has to happen before `neutral_dataset` copies the chunks.
    for (VideoChunk& chunk : document.chunks) {
        chunk.label = scrub_hidden_names(filter, chunk.label);
        chunk.text = scrub_hidden_names(filter, chunk.text);
    }
    document.ad = is_ad(video.data);
    document.category = polished_text(video.data, "category");
    document.channel = channel_marker(text_at(video.job, {"channel"}));
    document.domain = video.domain;
    // Reads the chunks, ad, channel and domain from the document, so those must be set by now.
    document.dataset = neutral_dataset(filter, video, document);
    // Cut after scrubbing: a cut through the middle of a name could leave a piece that the filter
    // doesn't recognise.
    document.summary = truncate_chars(text_at(document.dataset, {"summary"}), 1900);
    document.tags = scrubbed_tag_list(filter, video.tags);
    document.title = truncate_chars(text_at(document.dataset, {"title"}), 290);
    return document;
}

}  // namespace app
