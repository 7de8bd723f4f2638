/*
 * Builds JSON text by writing through raw pointers into a buffer kept larger than its text. Names
 * and values go through begin_value, which adds the separator and reserves room for their longest
 * form; then the bytes are written unchecked and `end_` is moved past them. `depth_`, `empty_` and
 * `after_key_` carry the layout from call to call, so a key needs its value next and an opened
 * bracket its closing one.
 */
#include "base/json/write.h"

#include <charconv>
#include <cmath>
#include <cstring>

#include "base/text/number_text.h"

namespace stage {
namespace {

constexpr size_t drain_size = 1 << 16;

bool needs_escape(char c) {
    // Without the cast, bytes from 0x80 up would be negative where char is signed, and UTF-8 text
    // would be escaped.
    return uint8_t(c) < 0x20 || c == '"' || c == '\\';
}

char* append_escape(char* at, char c) {
    constexpr std::string_view meant = "\"\\\b\f\n\r\t", written = "\"\\bfnrt", digits = "0123456789abcdef";
    *at++ = '\\';
    if (size_t index = meant.find(c); index != std::string_view::npos) {
        *at++ = written[index];
        return at;
    }
    for (char digit : {'u', '0', '0', digits[uint8_t(c) >> 4], digits[c & 15]}) *at++ = digit;
    return at;
}

char* append_quoted(char* at, std::string_view text) {
    *at++ = '"';
    for (char c : text) {
        if (needs_escape(c)) [[unlikely]] {
            at = append_escape(at, c);
        } else {
            *at++ = c;
        }
    }
    *at++ = '"';
    return at;
}
// The longest that a text can get when quoted.
constexpr size_t quoted_size(std::string_view text) {
    return text.size() * 6 + 2;
}

}  // namespace

JsonWriter::JsonWriter(JsonStyle style, Drain drain) : style_(style), drain_(std::move(drain)) {}

void JsonWriter::grow(size_t bytes) {
    // Must be taken before the resize, which can move the buffer and leave `end_` dangling.
    size_t used = this->used();
    // Memory that is never touched costs nothing; copying does.
    buffer_.resize_and_overwrite(std::max(buffer_.size() * 8, used + bytes + 4096),
                                 [](char*, size_t size) { return size; });
    end_ = buffer_.data() + used;
    limit_ = buffer_.data() + buffer_.size();
}

char* JsonWriter::new_line(char* at) {
    if (!style_.pretty) return at;
    *at++ = '\n';
    std::memset(at, ' ', depth_ * 2);
    return at + depth_ * 2;
}

char* JsonWriter::begin_value(size_t bytes) {
    if (after_key_) {
        after_key_ = false;
        return room(bytes);
    }
    // Checked only before a new name or element, so a piece can be longer than `drain_size`. The
    // buffer is then reused from its start.
    if (drain_ && used() >= drain_size) {
        drain_({buffer_.data(), end_});
        end_ = buffer_.data();
    }
    // The extra bytes are for a comma, a line break and the indentation.
    char* at = room(bytes + depth_ * 2 + 2);
    if (depth_ == 0) return at;
    if (!empty_) *at++ = ',';
    empty_ = false;
    return new_line(at);
}

void JsonWriter::open(char bracket) {
    char* at = begin_value(1);
    *at = bracket;
    end_ = at + 1;
    ++depth_;
    empty_ = true;
}

void JsonWriter::close(char bracket) {
    // Lowered first, so that the bracket lines up with the line that opened it. An empty container
    // stays on one line, as [].
    --depth_;
    char* at = room(depth_ * 2 + 2);
    if (!empty_) at = new_line(at);
    *at = bracket;
    end_ = at + 1;
    empty_ = false;
}

void JsonWriter::key(std::string_view name) {
    char* at = append_quoted(begin_value(quoted_size(name) + 2), name);
    *at++ = ':';
    if (style_.pretty) *at++ = ' ';
    end_ = at;
    after_key_ = true;
}

void JsonWriter::text(std::string_view text) {
    end_ = append_quoted(begin_value(quoted_size(text)), text);
}

void JsonWriter::word(std::string_view word) {
    char* at = begin_value(word.size());
    std::memcpy(at, word.data(), word.size());
    end_ = at + word.size();
}

// Enough for both extremes: 18446744073709551615 has 20 digits, and -9223372036854775808 has 19
// and a sign.
constexpr size_t integer_size = 20;
void JsonWriter::write_signed(int64_t value) {
    char* at = begin_value(integer_size);
    end_ = std::to_chars(at, at + integer_size, value).ptr;
}
void JsonWriter::write_unsigned(uint64_t value) {
    char* at = begin_value(integer_size);
    end_ = std::to_chars(at, at + integer_size, value).ptr;
}

template <class Float>
void JsonWriter::write_number(Float value) {
    if (!std::isfinite(value)) {
        // Null is written even after a refusal, so the layout state stays consistent for the calls
        // that follow.
        if (!style_.not_finite.empty()) refuse(style_.not_finite);
        return null();
    }
    scratch_.clear();
    append_json_number(scratch_, value);
    word(scratch_);
}
void JsonWriter::number(double value) {
    write_number(value);
}
void JsonWriter::number(float value) {
    if (style_.singles_as_doubles) return number(double(value));
    write_number(value);
}

std::string JsonWriter::take() {
    // Cuts off the reserved but unwritten tail.
    buffer_.resize(used());
    end_ = limit_ = nullptr;
    return std::move(buffer_);
}

}  // namespace stage
