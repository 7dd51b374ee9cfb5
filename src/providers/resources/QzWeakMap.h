#pragma once

#include <list>
#include <memory>
#include <utility>

// Finds requests again that others keep alive. Its owner guards it.
template <class Key, class Object>
class QzWeakMap {
 public:
  // It hides older entries of the key.
  void insert(Key key, const std::shared_ptr<Object>& object) {
    entries_.remove_if([](const auto& entry) { return entry.second.expired(); });
    entries_.emplace_front(std::move(key), object);
  }

  std::shared_ptr<Object> find(const Key& key) const {
    for (const auto& [itsKey, object] : entries_)
      if (itsKey == key) return object.lock();
    return nullptr;
  }

 private:
  std::list<std::pair<Key, std::weak_ptr<Object>>> entries_;
};
