// Messages are fixed patterns with "{}" wherever a value is inserted.
#pragma once

#include <concepts>
#include <initializer_list>
#include <string>
#include <string_view>

#include "base/text/number_text.h"

namespace stage {

// A value as written in a sentence: texts unchanged, numbers without an exponent.
class MessageValue {
  public:
    MessageValue(std::string_view text) : view_(text) {}
    MessageValue(const char* text) : view_(text) {}
    MessageValue(const std::string& text) : view_(text) {}
    MessageValue(double number) : text_(sentence_number(number)), view_(text_) {}
    MessageValue(float number) : text_(sentence_number(number)), view_(text_) {}
    template <std::integral T>
    MessageValue(T number) : text_(std::to_string(number)), view_(text_) {}
    MessageValue(const MessageValue&) = delete;

    std::string_view view() const { return view_; }

  private:
    std::string text_;
    std::string_view view_;
};

std::string fill_pattern(std::string_view pattern, std::initializer_list<MessageValue> values);

// Replaces each "{}" once, from left to right. Inserted texts may contain "{}" themselves, and other braces
// are kept.
template <class... Values>
std::string fill(std::string_view pattern, const Values&... values) {
    return fill_pattern(pattern, {MessageValue(values)...});
}

// Puts a text in double quotes, with \" \\ \n \r \t \0 and \u{7f} for invisible characters. This is an
// object, since calling a function with a std::string would find std::quoted instead.
struct Quoted {
    std::string operator()(std::string_view text) const;
};
inline constexpr Quoted quoted;

}  // namespace stage
