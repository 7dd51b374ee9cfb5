/*
 * Turns feature ids, alone or in lists, pairs and links, into short texts and back. The readers
 * cut the text with Split, outermost separator first, and hand the pieces down until
 * PlombFeatureId reads "set,index"; the writers build the same nesting from the inside out. The
 * form is judged by the number of pieces alone: a field that holds no number reads as 0 and is not
 * refused.
 */
#include "mapdb/plomb/PlombFeatureIds.h"

namespace Qz::MapDb {
namespace {

using PlombStringSpliter::Split;

bool isAbsent(const FeatureId& id) { return id.featSet == noFeatSet || id.index == noFeatIndex; }

// An empty first field or index means that there is no id.
FeatureId readId(std::string_view featSet, std::string_view index) {
  if (featSet.empty() || index.empty()) return {};
  return {static_cast<uint16_t>(ReadPlombInt(featSet)), ReadPlombIndex(index)};
}

// "id:number"
bool readPair(std::string_view text, PlombFeatureId& id, int32_t& number) {
  const auto pieces = Split(text, ':');
  // "3,1045:2" gives the pieces "3,1045" and "2". On failure neither id nor number has changed,
  // which the callers rely on to keep their old state.
  if (pieces.size() != 2 || !id.FromString(pieces[0])) return false;
  number = ReadPlombInt(pieces[1]);
  return true;
}

}  // namespace

bool PlombFeatureId::FromString(std::string_view text) {
  const auto pieces = Split(text, ',');
  if (pieces.size() != 2) return false;
  id_ = {static_cast<uint16_t>(ReadPlombInt(pieces[0])), ReadPlombIndex(pieces[1])};
  return true;
}

std::string PlombFeatureId::ToString() const {
  return std::to_string(id_.featSet) + ',' + std::to_string(id_.index);
}

bool PlombMultiFeatureIds::FromString(std::string_view text) {
  // Empty text still yields one empty piece, which is no id, so it is refused.
  for (const std::string_view piece : Split(text, '!')) {
    PlombFeatureId id;
    if (!id.FromString(piece)) return false;
    ids_.push_back(id.Get());
  }
  return true;
}

std::string PlombMultiFeatureIds::ToString() const {
  // Wrapping the id gives a list entry the same form as a single id.
  return JoinPlomb(ids_, '!', [](const FeatureId& id) { return PlombFeatureId(id).ToString(); });
}

bool PlombDoubleFeatureIds::FromString(std::string_view text) {
  const auto pieces = Split(text, ',');
  if (pieces.size() < 3) return false;
  first_ = readId(pieces[0], pieces[1]);
  // "3,1045,1046" shares set 3 between both ids; "3,1045,4,1046" gives 3,1045 and 4,1046. Fields
  // behind the fourth are ignored.
  second_ = pieces.size() == 3 ? readId(pieces[0], pieces[2]) : readId(pieces[2], pieces[3]);
  return true;
}

std::string PlombDoubleFeatureIds::ToString() const {
  const auto index = [](const FeatureId& id) {
    return id.index == noFeatIndex ? std::string() : std::to_string(id.index);
  };
  // The set comes from the second id when the first is absent, as in "3,,1046".
  return std::to_string((isAbsent(first_) ? second_ : first_).featSet) + ',' + index(first_) + ',' +
         index(second_);
}

bool PlombUplinkRef::FromString(std::string_view text) {
  int32_t status = 0;
  if (!readPair(text, id_, status)) return false;
  status_ = static_cast<uint8_t>(status);
  return true;
}

std::string PlombUplinkRef::ToString() const {
  return id_.ToString() + ':' + std::to_string(status_);
}

bool PlombDirectedEdge::FromString(std::string_view text) {
  int32_t flag = 0;
  if (!readPair(text, id_, flag)) return false;
  // A number other than 0 counts as true, so ":7" is written back as ":1".
  isSameDirection_ = flag != 0;
  return true;
}

std::string PlombDirectedEdge::ToString() const {
  return id_.ToString() + (isSameDirection_ ? ":1" : ":0");
}

bool PlombDownLinks::FromString(std::string_view text) {
  // Unlike PlombMultiFeatureIds, reading replaces the old edges; those before a bad piece stay.
  edges_.clear();
  for (const std::string_view piece : Split(text, '^')) {
    PlombDirectedEdge edge;
    if (!edge.FromString(piece)) return false;
    edges_.push_back(edge);
  }
  return true;
}

}  // namespace Qz::MapDb
