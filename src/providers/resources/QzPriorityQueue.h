#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <utility>

// Items by their priority, the highest first, and then by their arrival; each at most once.
template <class Item>
class QzPriorityQueue {
 public:
  // An item that waits can only be raised: it then goes behind those of its new priority.
  bool Push(const Item& item, int priority) {
    const auto waiting = m_locations.find(item);
    if (waiting != m_locations.end() && PriorityOf(waiting->second) >= priority) return false;
    Remove(item);
    const Place place(-int64_t{priority}, m_arrivals++);
    m_locations.emplace(item, place);
    m_items.emplace(place, item);
    return true;
  }

  std::optional<Item> Pop() {
    if (m_items.empty()) return std::nullopt;
    Item item = m_items.begin()->second;
    Remove(item);
    return item;
  }

  // The priority that it had.
  std::optional<int> Remove(const Item& item) {
    const auto node = m_locations.extract(item);
    if (!node) return std::nullopt;
    m_items.erase(node.mapped());
    return PriorityOf(node.mapped());
  }

  bool IsEmpty() const { return m_items.empty(); }

 private:
  using Place = std::pair<int64_t, uint64_t>;
  static int PriorityOf(const Place& place) { return static_cast<int>(-place.first); }

  std::map<Place, Item> m_items;
  std::map<Item, Place> m_locations;
  uint64_t m_arrivals = 0;
};
