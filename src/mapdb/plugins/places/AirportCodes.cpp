#include <string>
#include <vector>

#include "mapdb/attributes/AttrAirport.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/places/Families.h"

namespace Qz::MapDb {
namespace {

// Airports are found by the first letter of their codes.
struct FirstLetters : NoCommonData {
  bool KeysForQuery(const char* query, AttrKeys& keys) const {
    if (!query) return true;
    const char first =
        *query >= 'a' && *query <= 'z' ? static_cast<char>(*query - 'a' + 'A') : *query;
    return keys.add(static_cast<uint8_t>(first));
  }
  bool KeysForAttribute(OrvikReader* reader, const FeatureId& id, AttrKeys& keys) const {
    AttrAirport* value = nullptr;
    return FindAttribute(reader, id, PlombSymbol::ATTRNAME_AIRPORT_CODE, value) == 0 &&
           value->GetName() && KeysForQuery(value->GetName(), keys);
  }
};

class AirportCodeStd : public AttrValueOf<AirportCodeStd, AttrAirport, FirstLetters> {
 public:
  static constexpr AttrEncoding attrEncoding{"AirportCode", 0x3000000, "Airport", true};

  static bool Walk(const Context&, BitSpan& bits, AirportCodeStd* value) {
    const std::string_view code = ReadZeroEnded(bits);
    if (value) value->code_ = code;
    return true;
  }
  void Clear() { code_.clear(); }
  const char* GetName() const override { return code_.empty() ? nullptr : code_.c_str(); }

  bool FromPlomb(const char* text, size_t length) override {
    if (!text || length == 0) return false;
    code_.assign(text, length);
    return true;
  }
  bool ToPlomb(OutputStream* out) override { return WriteText(out, code_); }

 private:
  std::string code_;
};

}  // namespace

std::vector<RegisterAttrImpl> AirportCodePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<AirportCodeStd>>()};
}

}  // namespace Qz::MapDb
