#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "mapdb/codecs/BitSpan.h"
#include "mapdb/codecs/FeatureId.h"
#include "mapdb/common/Bits.h"
#include "mapdb/records/SingleName.h"

namespace Qz::MapDb {

class OrvikReader;

// What the attributes of places share.
namespace PFAttrHelper {

// A sized string is a byte with its length, then its bytes. The text may be null; false, with a
// failed span, when the string is not all there.
bool ReadSizedStringFromBuffer(BitSpan& in, std::string* text);
bool ReadText(BitSpan& in, uint32_t size, std::string* text);  // the same without the length
bool ReadVString(BitSpan& in, std::string* text);              // see VString
void WriteSizedStringToBuffer(BitWriter& out, std::string_view text);  // the first 255 bytes

// These look up an attribute of a feature; the reader may be null. 0x7FFF for no category; false
// for no phone number, which leaves an empty text, and for no name.
int32_t GetFeatureCategoryId(OrvikReader* reader, const FeatureId& id, const char* attrName);
bool GetFeaturePhoneNumber(OrvikReader* reader, const FeatureId& id, std::string& text);
bool GetBrandName(OrvikReader* reader, const FeatureId& id, SingleName& name);

}  // namespace PFAttrHelper
}  // namespace Qz::MapDb
