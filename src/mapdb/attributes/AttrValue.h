#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "mapdb/codecs/BitSpan.h"
#include "mapdb/codecs/FeatureId.h"
#include "mapdb/common/OutputStream.h"
#include "mapdb/common/ResultCode.h"

namespace Qz::MapDb {

class OrvikReader;

// The decoded value of one attribute. A reader owns one object for each attribute of a feature set
// and decodes feature after feature into it, so a decode must not depend on what the object held
// before. Used on its reader's thread. Whoever looks a value up copies what he keeps.
class AttrValue {
 public:
  AttrValue() = default;
  AttrValue(const AttrValue&) = delete;
  AttrValue& operator=(const AttrValue&) = delete;
  virtual ~AttrValue() = default;

  virtual const char* TypeName() const = 0;
  virtual bool Copy(const AttrValue*) { return false; }

  // The text form that map tools use.
  virtual bool FromPlomb(const char* /*text*/, size_t /*length*/) { return false; }
  virtual bool ToPlomb(OutputStream* /*out*/) { return false; }

  // Decodes the field that begins at the span's position; the number of bits that it takes,
  // negative on failure. The span's data is the first attribute byte of the feature's record, its
  // end the record's end. The bytes stay valid for this call only, whatever is read meanwhile.
  virtual int32_t FromOrvik(const FeatureId& id, BitSpan field) = 0;
  // Writes the packed field; the number of bits written, -1 on failure.
  virtual int32_t ToOrvik(OutputStream* /*out*/) { return -1; }
  // Makes the value from the feature's other attributes; 0 on success.
  virtual uint32_t FromFeature(const FeatureId&) { return ResultCode::notSupported; }

  virtual int32_t GetRelevance(const char* /*pattern*/) { return -1; }
  virtual bool EqualTo(OrvikReader*, const FeatureId&) { return false; }
  virtual bool EqualToPlomb(const char* text, size_t length);

 protected:
  static bool WriteText(OutputStream* out, const std::string& text) {
    return out && out->WriteString(text.c_str()) >= 0;
  }
};

}  // namespace Qz::MapDb
