// Keeps shaped texts from frame to frame.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

namespace stage {

struct ShapedText;

class ShapeCache {
  public:
    std::shared_ptr<const ShapedText> find(const std::string& key);
    void keep(std::string key, std::shared_ptr<const ShapedText> text);
    void clear();

  private:
    using Texts = std::unordered_map<std::string, std::shared_ptr<const ShapedText>>;
    std::mutex mutex_;
    // When there are too many newer texts, they become the older ones, which are dropped. Anything that is
    // used becomes newer again, and so is kept.
    Texts newer_, older_;
    size_t newer_bytes_ = 0;
};

}  // namespace stage
