#include "base/json/write.h"

#include <charconv>
#include <cmath>
#include <cstring>

#include "base/number_text.h"

namespace stage {
namespace {

constexpr size_t drain_size = 1 << 16;

bool needs_escape(char c) {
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

}  // namespace

JsonWriter::JsonWriter(JsonStyle style, Drain drain) : style_(style), drain_(std::move(drain)) {}

// Room for so many more bytes.
char* JsonWriter::room(size_t bytes) {
    if (buffer_.size() - used_ < bytes) {
        buffer_.resize_and_overwrite(std::max(buffer_.size() * 2, used_ + bytes + 4096),
                                     [](char*, size_t size) { return size; });
    }
    return buffer_.data() + used_;
}

void JsonWriter::open(char bracket) {
    begin_value();
    *room(1) = bracket;
    ++used_;
    ++depth_;
    empty_ = true;
}

void JsonWriter::close(char bracket) {
    --depth_;
    if (!empty_) new_line();
    *room(1) = bracket;
    ++used_;
    empty_ = false;
}

void JsonWriter::new_line() {
    if (!style_.pretty) return;
    size_t indent = size_t(depth_) * 2;
    char* at = room(indent + 1);
    *at = '\n';
    std::memset(at + 1, ' ', indent);
    used_ += indent + 1;
}

// What stands between a value or a name and what came before it.
void JsonWriter::begin_value() {
    if (after_key_) {
        after_key_ = false;
        return;
    }
    if (depth_ == 0) return;
    if (!empty_) {
        *room(1) = ',';
        ++used_;
        if (drain_ && used_ >= drain_size) {
            drain_({buffer_.data(), used_});
            used_ = 0;
        }
    }
    empty_ = false;
    new_line();
}

void JsonWriter::key(std::string_view name) {
    begin_value();
    append_quoted(name);
    char* at = room(2);
    *at = ':';
    at[1] = ' ';
    used_ += style_.pretty ? 2 : 1;
    after_key_ = true;
}

void JsonWriter::text(std::string_view text) {
    begin_value();
    append_quoted(text);
}

void JsonWriter::append_quoted(std::string_view text) {
    char* begin = room(text.size() * 6 + 2);
    char* at = begin;
    *at++ = '"';
    for (char c : text) {
        if (needs_escape(c)) [[unlikely]] {
            at = append_escape(at, c);
        } else {
            *at++ = c;
        }
    }
    *at++ = '"';
    used_ += size_t(at - begin);
}

void JsonWriter::word(std::string_view word) {
    begin_value();
    std::memcpy(room(word.size()), word.data(), word.size());
    used_ += word.size();
}

void JsonWriter::write_signed(int64_t value) {
    begin_value();
    char* at = room(24);
    used_ += size_t(std::to_chars(at, at + 24, value).ptr - at);
}
void JsonWriter::write_unsigned(uint64_t value) {
    begin_value();
    char* at = room(24);
    used_ += size_t(std::to_chars(at, at + 24, value).ptr - at);
}

template <class Float>
void JsonWriter::write_number(Float value) {
    if (!std::isfinite(value)) {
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
    buffer_.resize(used_);
    used_ = 0;
    return std::move(buffer_);
}

}  // namespace stage
