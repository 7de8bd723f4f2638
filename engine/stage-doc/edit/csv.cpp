/*
 * Splits text into records and fields in a single forward pass. parse_csv alternates between
 * skipping empty lines and reading a record, and stops at the first record whose field count
 * differs from that of the first. The reader carries its position and line number along for the
 * error text.
 */
#include "stage-doc/edit/csv.h"

#include "base/message.h"
#include "base/text/unicode.h"

namespace stage {
namespace {

bool is_line_end(char c) {
    return c == '\n' || c == '\r';
}

class CsvReader {
  public:
    explicit CsvReader(std::string_view text) : text_(text) {}

    // Skips empty lines, which aren't records.
    bool skip_to_record() {
        while (at_ < text_.size() && is_line_end(text_[at_])) skip_line_end();
        return at_ < text_.size();
    }

    CsvRecord record(size_t number) {
        // Notes the line and byte before reading, as the fields move both on.
        CsvRecord record = {{}, number, line_, at_};
        // Runs at least once and again after each comma, so `a,` gives two fields, the second one
        // empty.
        do {
            record.fields.emplace_back(trim_white_space(field()));
        } while (skip_comma());
        if (at_ < text_.size()) skip_line_end();
        return record;
    }

  private:
    bool skip_comma() {
        if (at_ == text_.size() || text_[at_] != ',') return false;
        ++at_;
        return true;
    }
    void skip_line_end() {
        // A CR LF pair is one line end; otherwise the line count would be too high.
        at_ += text_.substr(at_).starts_with("\r\n") ? 2 : 1;
        ++line_;
    }

    std::string field() {
        std::string field;
        bool quoted = at_ < text_.size() && text_[at_] == '"';
        if (quoted) ++at_;
        for (; at_ < text_.size(); ++at_) {
            char c = text_[at_];
            if (!quoted && (c == ',' || is_line_end(c))) break;
            // Line breaks inside quotes belong to the field but still count as lines.
            if (quoted && c == '\n') ++line_;
            if (quoted && c == '"') {
                // Two quotes stand for one; a single one ends the quoted part.
                if (!text_.substr(at_ + 1).starts_with('"')) {
                    // Reading goes on unquoted up to the next comma or line end, so `"a"b` gives
                    // ab.
                    quoted = false;
                    continue;
                }
                // Skips the first quote of a pair, and the second is appended: `"a""b"` gives a"b.
                ++at_;
            }
            field += c;
        }
        return field;
    }

    std::string_view text_;
    size_t at_ = 0, line_ = 1;
};

}  // namespace

Result<std::vector<CsvRecord>, std::string> parse_csv(std::string_view text) {
    std::vector<CsvRecord> records;
    CsvReader reader(text);
    while (reader.skip_to_record()) {
        CsvRecord record = reader.record(records.size());
        // The first record sets the count and is compared with itself.
        size_t count = records.empty() ? record.fields.size() : records.front().fields.size();
        if (record.fields.size() != count) {
            return fail(
                fill("CSV error: record {} (line: {}, byte: {}): found record with {} fields, but the "
                     "previous record has {} fields",
                     record.number, record.line, record.byte, record.fields.size(), count));
        }
        records.push_back(std::move(record));
    }
    return records;
}

}  // namespace stage
