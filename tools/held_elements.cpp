// A plugin for GCC 12 that reports every TRY inside braces which would lose the elements that the braces
// already hold.
//
// If such a TRY returns, the elements before it are never destroyed, whether they are written out or
// defaults: a lock, for example, would stay taken. To fix it, put the value into a variable before the
// braces. cmake/stage.cmake builds the plugin and always uses it.
#include <algorithm>
#include <vector>

#include "gcc-plugin.h"
// These headers must stay in this order.
#include "tree.h"

#include "cp/cp-tree.h"
#include "diagnostic.h"

int plugin_is_GPL_compatible;

namespace {

bool owns(tree type) {
    type = strip_array_types(type);
    return CLASS_TYPE_P(type) && TYPE_HAS_NONTRIVIAL_DESTRUCTOR(type);
}

tree find_return(tree* at, int*, void*) {
    return TREE_CODE(*at) == RETURN_EXPR ? *at : NULL_TREE;
}

void refuse(tree leaving) {
    warning_at(expansion_point_location(EXPR_LOCATION(leaving)), 0,
               "what stands before this in its braces is never destroyed");
}

// While a variable is filled element by element, a flag tells that the elements so far have to be destroyed
// if something is thrown.
std::vector<tree> flags;
// For arrays it is a counter that runs down after each element.
std::vector<tree> counters;

tree visit(tree* at, int* goes_deeper, void* seen) {
    if (TREE_CODE(*at) == CLEANUP_POINT_EXPR) {
        const size_t before = flags.size();
        cp_walk_tree(&TREE_OPERAND(*at, 0), visit, seen, static_cast<hash_set<tree>*>(seen));
        flags.resize(std::min(before, flags.size()));  // the counter of a complete array isn't reset
        *goes_deeper = 0;
    } else if (TREE_CODE(*at) == CONSTRUCTOR) {
        bool held = false;
        unsigned index;
        tree value;
        FOR_EACH_CONSTRUCTOR_VALUE(CONSTRUCTOR_ELTS(*at), index, value) {
            tree leaving = held ? cp_walk_tree_without_duplicates(&value, find_return, nullptr) : NULL_TREE;
            if (leaving) refuse(leaving);
            held = held || owns(TREE_TYPE(value));
        }
    } else if (TREE_CODE(*at) == TARGET_EXPR && TARGET_EXPR_CLEANUP(*at)) {
        if (TREE_CODE(TREE_TYPE(*at)) == BOOLEAN_TYPE) flags.push_back(TARGET_EXPR_SLOT(*at));
        if (CLEANUP_EH_ONLY(*at)) counters.push_back(TARGET_EXPR_SLOT(*at));
    } else if (TREE_CODE(*at) == PREDECREMENT_EXPR &&
               std::find(counters.begin(), counters.end(), TREE_OPERAND(*at, 0)) != counters.end()) {
        flags.push_back(TREE_OPERAND(*at, 0));
    } else if (TREE_CODE(*at) == MODIFY_EXPR) {
        std::erase(flags, TREE_OPERAND(*at, 0));
    } else if (TREE_CODE(*at) == RETURN_EXPR && !flags.empty()) {
        refuse(*at);
    }
    return NULL_TREE;
}

void check(void* data, void*) {
    tree function = static_cast<tree>(data);
    if (TREE_CODE(function) != FUNCTION_DECL || !DECL_SAVED_TREE(function)) return;
    flags.clear();
    counters.clear();
    hash_set<tree> seen;
    cp_walk_tree(&DECL_SAVED_TREE(function), visit, &seen, &seen);
}

}  // namespace

int plugin_init(plugin_name_args* info, plugin_gcc_version*) {
    register_callback(info->base_name, PLUGIN_PRE_GENERICIZE, check, nullptr);
    return 0;
}
