// Keeps the end of a long text in limited memory.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

namespace stage {

class TailText {
  public:
    explicit TailText(size_t limit) : limit_(limit) {}

    void append(std::string_view more) {
        more.remove_prefix(more.size() - std::min(more.size(), limit_));
        // By cutting only at twice the limit, each byte is moved just once.
        if (text_.size() + more.size() > 2 * limit_) text_.erase(0, text_.size() - limit_);
        text_ += more;
    }
    std::string text() const { return text_.substr(text_.size() - std::min(text_.size(), limit_)); }

  private:
    size_t limit_;
    std::string text_;
};

}  // namespace stage
