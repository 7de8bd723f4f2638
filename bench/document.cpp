// link: stage-doc
// A document of 5,000 layers must be read in at most three times as long as RapidJSON takes to parse the same
// text, and written in at most the same time.
#include <rapidjson/document.h>

#include "best_time.h"
#include "sample_document.h"
#include "stage-doc/file/file.h"
#include "stage-doc/records/digest.h"

int main() {
    const stage::Project project = sample_document(5000);
    const std::string text = stage::write_document_text(project).value();
    const double parse = best_time([&] {
        rapidjson::Document document;
        document.Parse(text.data(), text.size());
        return document.HasParseError();
    });
    const double read = best_time([&] { return !stage::read_document_text(text); });
    const double write = best_time([&] { return !stage::write_document_text(project); });
    const double digest = best_time([&] { return !stage::hash_project_json(project); });
    std::printf("%.1f MB: RapidJSON %.1f ms, digest %.1f ms\n", double(text.size()) / 1e6, parse, digest);
    const bool in_time = compare("read", read, 3, parse);
    return !(compare("write", write, 1, parse) && in_time);
}
