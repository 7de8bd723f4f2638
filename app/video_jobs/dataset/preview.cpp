/*
 * Builds the same kind of chunk document that is uploaded and measures it, searches it for leaks
 * and lists the facts left out of it. Nothing is stored.
 */
#include <unordered_set>

#include "base/json/member.h"
#include "video_jobs/dataset/export.h"
#include "video_store/enrich_data.h"
#include "video_store/jobs.h"
#include "video_text/chunk_document.h"
#include "video_text/clean_rules.h"
#include "video_text/hidden_names.h"

namespace app {

using namespace stage;

namespace {

std::vector<std::string> dropped_facts(const JsonValue& data, const HiddenNameFilter& filter) {
    std::unordered_set<size_t> kept;
    // Numbers are zero-based positions in the dataset's facts: if 0 and 2 of four facts are kept,
    // the texts of 1 and 3 are returned.
    for (const KeptFact& fact : kept_dataset_facts(data)) kept.insert(fact.number);
    std::vector<std::string> dropped;
    const JsonValue::Array& facts = list_at(data, {"dataset", "facts"});
    for (size_t i = 0; i < facts.size(); ++i) {
        if (!kept.contains(i)) dropped.push_back(scrub_hidden_names(filter, text_at(facts[i], {"text"})));
    }
    return dropped;
}

}  // namespace

VideoAnswer<FinalPreview> preview_final_dataset(const std::string& id) {
    // Called for its check alone: an id that can't name a job folder ends the preview here.
    TRY(video_job_dir(id));
    Database database = TRY(open_main_db());
    VideoChunkDocument document = TRY(build_video_chunks(database, id));
    const HiddenNameFilter names = compile_hidden_name_filter(TRY(load_hidden_names(database)));
    const JsonValue enrich = TRY(load_video_enrich(database, id));
    const JsonValue& data = json_at(enrich, {"data"});

    JsonWriter out;
    write_json(out, document);
    const std::string text = out.take();
    FinalPreview preview;
    // Counts bytes of the JSON text, not characters.
    preview.bytes = text.size();
    preview.chunks = document.chunks.size();
    preview.warnings = find_dataset_leaks(parse_json(text).value(), names);
    preview.dropped = dropped_facts(data, names);
    // Without a `final` record the version is 0, so the video counts as unpolished.
    preview.polished = whole_at(data, {"final", "v"}) > 1;
    // Moving empties the document, so it has to be written out and its chunks counted before this.
    preview.dataset = std::move(document.dataset);
    preview.title = std::move(document.title);
    return preview;
}

}  // namespace app
