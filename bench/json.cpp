// link: stage-doc
// Scanning a document of 20 MB must take at most as long as RapidJSON takes to parse the same text.
#include <rapidjson/document.h>

#include "best_time.h"
#include "sample_document.h"
#include "stage-doc/file/file.h"

int main() {
    const std::string text = stage::write_document_text(sample_document(10000)).value();
    const double parse = best_time([&] {
        rapidjson::Document document;
        document.Parse(text.data(), text.size());
        return document.HasParseError();
    });
    const double scan = best_time([&] { return !stage::scan_json(text); });
    std::printf("%.1f MB: RapidJSON %.1f ms\n", double(text.size()) / 1e6, parse);
    return !compare("scan", scan, 1, parse);
}
