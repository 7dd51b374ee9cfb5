#include "mapdb/codecs/PrefixTrie.h"

namespace Qz::MapDb {

void PrefixTrie::Clean() { nodes_.assign(1, Node()); }

uint32_t PrefixTrie::FindOrAddChild(uint32_t parent, uint8_t symbol) {
  uint32_t previous = 0, at = nodes_[parent].child;
  while (at != 0 && nodes_[at].symbol < symbol) {
    previous = at;
    at = nodes_[at].next;
  }
  if (at != 0 && nodes_[at].symbol == symbol) return at;

  const auto added = static_cast<uint32_t>(nodes_.size());
  nodes_.push_back({.symbol = symbol, .next = at});
  (previous == 0 ? nodes_[parent].child : nodes_[previous].next) = added;
  return added;
}

bool PrefixTrie::AddWord(std::string_view word, uint32_t weight) {
  if (word.empty()) return false;
  std::vector<uint32_t> path{0};
  for (const char symbol : word)
    path.push_back(FindOrAddChild(path.back(), static_cast<uint8_t>(symbol)));

  Node& last = nodes_[path.back()];
  const bool isNew = !last.isEnd;
  last.isEnd = true;
  last.weight += weight;
  for (const uint32_t node : path) {
    nodes_[node].count += isNew;
    nodes_[node].total += weight;
  }
  return true;
}

void PrefixTrie::GetWordList(std::set<std::string>& words) const {
  words.clear();
  for (uint32_t key = 0; key < GetWordCount(); ++key) {
    std::string word;
    GetWord(word, key);
    words.insert(std::move(word));
  }
}

void PrefixTrie::GetMatchable(std::string_view query, std::vector<uint32_t>& numbers) const {
  const PrefixMatch match = Match(query);
  if (match.longest != PrefixMatch::noMatch && !match.isWord())
    numbers.push_back(match.longest + 1);
  for (uint32_t i = 0; i < match.count(); ++i) numbers.push_back(match.first + i + 1);
}

bool PrefixTrie::BuildPrefix(PrefixTrie& other, uint32_t parts) const {
  other.Clean();
  if (parts <= 1) return false;
  const uint32_t limit = GetTotalWeight() / parts + (GetTotalWeight() % parts != 0);
  std::string path;
  uint32_t handedOut = 0;
  for (uint32_t at = nodes_[0].child; at != 0; at = nodes_[at].next)
    if (!HandOut(at, limit, path, other, handedOut)) return false;
  return true;
}

// Gives the node's beginning the weight that the ones below it left over, if that is enough.
bool PrefixTrie::HandOut(uint32_t node, uint32_t limit, std::string& path, PrefixTrie& other,
                         uint32_t& handedOut) const {
  const Node& here = nodes_[node];
  if (here.total < limit) return true;
  path += static_cast<char>(here.symbol);
  uint32_t below = 0;
  for (uint32_t at = here.child; at != 0; at = nodes_[at].next)
    if (!HandOut(at, limit, path, other, below)) return false;
  const uint32_t rest = here.total - below;
  if (rest >= limit) {
    other.AddWord(path, rest);
    below += rest;
  }
  path.pop_back();
  handedOut += below;
  return true;
}

bool PrefixTrie::BuildPrefixEx(PrefixTrie& other, uint32_t limit) const {
  other.Clean();
  std::string path;
  return GroupLevel(0, limit, path, other);
}

// Sums up the light children until they reach the limit, and enters the heavy ones.
bool PrefixTrie::GroupLevel(uint32_t parent, uint32_t limit, std::string& path,
                            PrefixTrie& other) const {
  uint32_t sum = nodes_[parent].weight;
  std::string last = path;  // the beginning that the sum goes to
  const auto flush = [&] {
    const bool isAdded = sum == 0 || other.AddWord(last, sum);
    sum = 0;
    return isAdded;
  };
  if (sum >= limit && !flush()) return false;
  for (uint32_t at = nodes_[parent].child; at != 0; at = nodes_[at].next) {
    path += static_cast<char>(nodes_[at].symbol);
    if (nodes_[at].total >= limit) {
      if (!GroupLevel(at, limit, path, other)) return false;
    } else {
      sum += nodes_[at].total;
      last = path;
      if (sum >= limit && !flush()) return false;
    }
    path.pop_back();
  }
  return flush();
}

}  // namespace Qz::MapDb
