/*
 * Loads a table of categories and answers which leaves lie below one of them. Initialize fills
 * nodes_ and sorts it by parent, so that the children of a category are neighbours and ChildrenOf
 * can find them by binary search. BuildCategoryItemTree then lays out items_ in the same order,
 * one place further on because of the root.
 */
#include "search/places/PoiCategoryTree.h"

#include <algorithm>
#include <set>
#include <utility>

#include "mapdb/plomb/PlombObject.h"
#include "search/places/LineFile.h"

namespace micro {
namespace {

constexpr size_t longestCategoryLine = 255;

// An empty parent field thus puts a category directly below the root.
int32_t StrToCategoryID(std::string_view text) {
  return text.empty() ? PoiCategoryNode::noId : Qz::MapDb::ReadPlombInt(text);
}

}  // namespace

int PoiCategoryTree::Initialize(const std::string& path) {
  items_.clear();
  bool isHeader = true;
  const bool isRead = forEachLine(path, longestCategoryLine, [&](std::string_view line) {
    if (!std::exchange(isHeader, false)) AddToCategoryNodeTable(line);
  });
  std::ranges::stable_sort(
      nodes_, {}, [](const PoiCategoryNode& node) { return std::pair(node.parentId, node.id); });
  if (!isRead) return cannotOpen;
  BuildCategoryItemTree();
  return 0;
}

void PoiCategoryTree::AddToCategoryNodeTable(std::string_view line) {
  std::string_view id, parent, shown;
  // The name is what is left of the line, so it may hold commas itself.
  if (takeField(line, ',', id) && takeField(line, ',', parent) && takeField(line, ',', shown))
    nodes_.push_back(
        {!shown.empty(), StrToCategoryID(id), StrToCategoryID(parent), std::string(line)});
}

void PoiCategoryTree::BuildCategoryItemTree() {
  items_.push_back({PoiCategoryNode::noId, "ROOT", false});
  for (const PoiCategoryNode& node : nodes_) items_.push_back({node.id, node.name, node.isShown});
  // The spans point into items_, so they are taken only after the last push_back, which could move
  // the items. Children at nodes_ 3 and 4 are items_ 4 and 5.
  for (PoiCategoryItem& item : items_)
    if (const auto children = ChildrenOf(item.id); !children.empty())
      item.children = {items_.data() + 1 + (children.data() - nodes_.data()), children.size()};
}

std::span<const PoiCategoryNode> PoiCategoryTree::ChildrenOf(int32_t id) const {
  return {std::ranges::lower_bound(nodes_, id, {}, &PoiCategoryNode::parentId),
          std::ranges::upper_bound(nodes_, id, {}, &PoiCategoryNode::parentId)};
}

void PoiCategoryTree::QueryCategory(int32_t id, std::vector<int32_t>& ids) const {
  std::set<int32_t> expanded;  // a file may hold a cycle
  for (std::vector<int32_t> stack{id}; !stack.empty();) {
    const int32_t top = stack.back();
    stack.pop_back();
    if (!expanded.insert(top).second) continue;
    const auto children = ChildrenOf(top);
    if (children.empty()) ids.push_back(top);
    for (const PoiCategoryNode& child : children) stack.push_back(child.id);
  }
}

}  // namespace micro
