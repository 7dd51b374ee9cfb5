#pragma once

#include <cstddef>
#include <list>
#include <unordered_map>
#include <utility>

namespace Qz::MapDb {

// Values by key, in the order of their last use. It bounds nothing itself: the owner looks at
// size() and takes the oldest out. Used by one thread at a time.
template <typename Key, typename Value>
class LruCache {
 public:
  LruCache() = default;
  LruCache(const LruCache&) = delete;
  LruCache& operator=(const LruCache&) = delete;

  // The value of the key, or null. With touch it becomes the most recently used one. Valid until
  // the key leaves the cache.
  Value* find(const Key& key, bool touch = true) {
    // Reads come in runs of one or two keys, so the newest two are tried before the index.
    auto entry = entries_.begin();
    for (int probes = 2; probes > 0 && entry != entries_.end(); --probes, ++entry)
      if (entry->first == key) return used(entry, touch);
    const auto found = index_.find(key);
    return found == index_.end() ? nullptr : used(found->second, touch);
  }

  // Puts a value in front. The caller has made sure that the key is not there yet.
  Value* insert(const Key& key, Value value) {
    entries_.emplace_front(key, std::move(value));
    index_[key] = entries_.begin();
    return &entries_.front().second;
  }

  // Takes the value out that was not used for the longest time. The cache is not empty.
  Value pop_back() {
    Value value = std::move(entries_.back().second);
    index_.erase(entries_.back().first);
    entries_.pop_back();
    return value;
  }

  void erase(const Key& key) {
    const auto found = index_.find(key);
    if (found == index_.end()) return;
    entries_.erase(found->second);
    index_.erase(found);
  }

  void clear() {
    index_.clear();
    entries_.clear();
  }

  size_t size() const { return index_.size(); }
  bool empty() const { return index_.empty(); }

  // Pairs of key and value, the most recently used first.
  auto begin() const { return entries_.begin(); }
  auto end() const { return entries_.end(); }

 private:
  using Entries = std::list<std::pair<Key, Value>>;

  Value* used(typename Entries::iterator entry, bool touch) {
    if (touch && entry != entries_.begin()) entries_.splice(entries_.begin(), entries_, entry);
    return &entry->second;
  }

  Entries entries_;  // the most recently used first
  std::unordered_map<Key, typename Entries::iterator> index_;
};

}  // namespace Qz::MapDb
