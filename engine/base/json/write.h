// Writes JSON text.
#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace stage {

struct JsonStyle {
    bool pretty = false;  // one line for each member and element, indented by two spaces
    // Writes 32-bit numbers with the digits of their 64-bit value.
    bool singles_as_doubles = false;
    // The error for numbers that aren't finite. If empty, they are written as null.
    std::string_view not_finite = {};
};

class JsonWriter {
  public:
    // With a drain, the text is passed on piece by piece instead of being kept.
    using Drain = std::function<void(std::string_view)>;
    explicit JsonWriter(JsonStyle style = {}, Drain drain = {});

    void begin_object() { open('{'); }
    void end_object() { close('}'); }
    void begin_array() { open('['); }
    void end_array() { close(']'); }
    // The value must follow.
    void key(std::string_view name);

    void null() { word("null"); }
    void boolean(bool value) { word(value ? "true" : "false"); }
    void text(std::string_view text);
    void integer(std::integral auto value) {
        if constexpr (std::signed_integral<decltype(value)>) {
            write_signed(value);
        } else {
            write_unsigned(value);
        }
    }
    void number(double value);
    void number(float value);

    // Notes why the values can't be written. The first reason is kept, and the text must not be used.
    void refuse(std::string_view reason) {
        if (refusal_.empty()) refusal_ = reason;
    }
    std::string_view refusal() const { return refusal_; }

    // Returns the whole text, or with a drain the rest of it.
    std::string take();

  private:
    void open(char bracket);
    void close(char bracket);
    void word(std::string_view word);
    void write_signed(int64_t value);
    void write_unsigned(uint64_t value);
    template <class Float>
    void write_number(Float value);

    // Makes room for this many bytes after the text. Moving `end_` adds what is written there.
    char* room(size_t bytes) {
        if (size_t(limit_ - end_) < bytes) grow(bytes);
        return end_;
    }
    void grow(size_t bytes);
    size_t used() const { return end_ ? size_t(end_ - buffer_.data()) : 0; }
    // The same, after writing whatever separates the next value or name from the one before.
    char* begin_value(size_t bytes);
    char* new_line(char* at);

    JsonStyle style_;
    Drain drain_;
    std::string buffer_;
    char* end_ = nullptr;  // end of the text in the buffer
    char* limit_ = nullptr;
    std::string scratch_;
    std::string_view refusal_;
    uint32_t depth_ = 0;
    bool empty_ = true;       // the innermost array or object has nothing in it yet
    bool after_key_ = false;  // the next value belongs to a name
};

}  // namespace stage
