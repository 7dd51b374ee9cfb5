/*
 * Looks up the keys of the street names that begin with a given prefix. Streets prepares the
 * codec, the sorted names and, for each prefix, its text and its query pattern, so that only the
 * search itself is timed. keysForPrefix() goes round the prefixes with either findKeys() or
 * searchNames().
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "mapdb/common/CachedInputStream.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/text/Query.h"
#include "region/Sets.h"
#include "region/Town.h"
#include "support/TemporaryFolder.h"

// The index keys for a street that is being typed, in a town of 200,000 roads, against a binary
// search over the sorted names.
namespace {

using namespace Qz::MapDb;

class Streets {
 public:
  Streets() {
    const region::Region town = region::Town{316, 316}.make();
    const region::Sets sets(town, region::Index::Flat, false);
    const std::vector<region::Column>& columns = sets.find("ST")->columns;
    const region::Column& column = *std::find_if(
        columns.begin(), columns.end(), [](const auto& c) { return c.name == "Street Name"; });
    for (const RegisterAttrImpl& plugin : RegisterNamesAttrs())
      if (plugin.name == column.encoding && plugin.version == column.version)
        codec_.reset(plugin.create());
    load(column.common);

    for (const region::Street& street : town.streets) names_.push_back(street.name);
    // The binary search needs sorted names, and std::unique removes only equal neighbours, so the
    // sort has to come first.
    std::sort(names_.begin(), names_.end());
    names_.erase(std::unique(names_.begin(), names_.end()), names_.end());
    for (size_t i = 0; i < names_.size(); i += 7)  // letter by letter, as somebody types
      for (size_t length = 1; length <= names_[i].size(); ++length) {
        // A name gives one prefix for each of its bytes: Elm gives E, El and Elm. prefixes_ and
        // patterns_ grow together, so one index fits both.
        StreetQuery query(QueryType::Prefix);
        query.name = names_[i].substr(0, length);
        prefixes_.push_back(query.name);
        patterns_.push_back(query.ToQuery());
      }
  }

  size_t count() const { return prefixes_.size(); }

  void findKeys(size_t i, AttrKeys& keys) const {
    codec_->KeysForQuery(patterns_[i].c_str(), keys);
  }
  void searchNames(size_t i, AttrKeys& keys) const {
    const std::string& prefix = prefixes_[i];
    // Sorted names with the same prefix stand side by side. Among Elm, Elmwood and Oak, the prefix
    // El starts at 0 and gives the keys 0 and 1; Oak ends the loop, as does a refusal by add().
    const auto first = std::lower_bound(names_.begin(), names_.end(), prefix);
    for (auto at = first; at != names_.end() && at->starts_with(prefix); ++at)
      if (!keys.add(static_cast<uint32_t>(at - names_.begin()))) break;
  }

 private:
  void load(const std::string& common) {
    const support::TemporaryFolder folder;
    support::writeFile(folder.path("common"), common);
    FullCacheInputStream stream;
    stream.Open(folder.path("common"));
    codec_->ReadCommonData(&stream, 0);
  }

  std::unique_ptr<AttrImplBase> codec_;
  std::vector<std::string> names_, prefixes_, patterns_;
};

template <void (Streets::*find)(size_t, AttrKeys&) const>
void keysForPrefix(benchmark::State& state) {
  static const Streets streets;
  AttrKeys keys;
  size_t i = 0, found = 0;
  for (auto _ : state) {
    keys.clear();
    (streets.*find)(i, keys);
    found += keys.size();
    i = (i + 1) % streets.count();
  }
  // Divided by the iterations: 300 keys in 100 rounds are shown as 3.
  state.counters["keys"] =
      benchmark::Counter(static_cast<double>(found), benchmark::Counter::kAvgIterations);
}

BENCHMARK(keysForPrefix<&Streets::findKeys>)->Name("street_keys_for_prefix/ours");
BENCHMARK(keysForPrefix<&Streets::searchNames>)->Name("street_keys_for_prefix/reference");

}  // namespace
