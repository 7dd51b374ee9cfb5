#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace micro {

struct PoiCategoryNode {
  static constexpr int32_t noId = 32767;  // the root's, and so the parent of the broadest ones

  bool isShown = false;
  int32_t id = noId, parentId = noId;
  std::string name;
};

// A category with the narrower ones in it; valid as long as its tree is not loaded again.
struct PoiCategoryItem {
  int32_t id;
  std::string_view name;
  bool isShown;
  std::span<const PoiCategoryItem> children{};
};

// The categories of places. Places bear only the narrowest ones, the leaves.
class PoiCategoryTree {
 public:
  static constexpr int cannotOpen = -2;

  PoiCategoryTree() = default;
  PoiCategoryTree(const PoiCategoryTree&) = delete;
  PoiCategoryTree& operator=(const PoiCategoryTree&) = delete;

  // From a header and lines such as "101,100,1,Restaurant": id, parent, shown unless empty, name.
  // 0 on success.
  int Initialize(const std::string& path);

  // Appends the leaves at or below a category. One that is not known is its own leaf.
  void QueryCategory(int32_t id, std::vector<int32_t>& ids) const;
  const PoiCategoryItem* GetRoot() const { return items_.empty() ? nullptr : items_.data(); }

 private:
  void AddToCategoryNodeTable(std::string_view line);
  void BuildCategoryItemTree();
  std::span<const PoiCategoryNode> ChildrenOf(int32_t id) const;

  std::vector<PoiCategoryNode> nodes_;  // by parent, then by id
  std::vector<PoiCategoryItem> items_;  // the root, then one for each node
};

}  // namespace micro
