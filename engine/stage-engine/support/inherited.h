// Values that depend on a layer and all groups around it. Each is computed only once, since chains of groups
// can be long.
#pragma once

#include <functional>
#include <unordered_map>

#include "stage-engine/support/rules.h"

namespace stage {

template <class Value>
class Inherited {
  public:
    using Step = std::function<Value(const Value& around, const DocLayer& layer)>;
    Inherited(const DocVersion& document, Value outermost, Step step)
        : document_(document), outermost_(outermost), step_(std::move(step)) {}

    Value of(const DocLayer& layer) {
        std::vector<const DocLayer*> unknown;
        const DocLayer* at = &layer;
        for (; at && !known_.contains(at); at = parent_of(*at)) unknown.push_back(at);
        Value value = at ? known_.at(at) : outermost_;
        for (size_t i = unknown.size(); i-- > 0;) known_[unknown[i]] = value = step_(value, *unknown[i]);
        return value;
    }
    Value around(const DocLayer& layer) {
        const DocLayer* parent = parent_of(layer);
        return parent ? of(*parent) : outermost_;
    }

  private:
    const DocLayer* parent_of(const DocLayer& layer) const {
        return layer.parent ? find_layer(document_, *layer.parent) : nullptr;
    }

    const DocVersion& document_;
    const Value outermost_;
    const Step step_;
    std::unordered_map<const DocLayer*, Value> known_;
};

}  // namespace stage
