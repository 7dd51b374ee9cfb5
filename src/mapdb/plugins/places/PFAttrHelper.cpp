#include "mapdb/plugins/places/PFAttrHelper.h"

#include <cstdio>

#include "mapdb/attributes/AttrCategories.h"
#include "mapdb/attributes/AttrPhoneNumber.h"
#include "mapdb/attributes/AttrSingleName.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"

namespace Qz::MapDb {

bool PFAttrHelper::ReadSizedStringFromBuffer(BitSpan& in, std::string* text) {
  return ReadText(in, in.read(8), text);
}

bool PFAttrHelper::ReadText(BitSpan& in, uint32_t size, std::string* text) {
  if (!text || size > in.left() / 8) return in.skip(size_t{8} * size);
  text->resize(size);
  return in.copy(text->data(), size);
}

bool PFAttrHelper::ReadVString(BitSpan& in, std::string* text) {
  if (!text) return in.skip(VString::BitsSize(in));
  VString read;
  if (!read.FromBits(in)) return false;
  *text = std::move(read);
  return true;
}

void PFAttrHelper::WriteSizedStringToBuffer(BitWriter& out, std::string_view text) {
  text = text.substr(0, 255);
  out.write(static_cast<uint32_t>(text.size()), 8);
  out.writeBytes(text);
}

int32_t PFAttrHelper::GetFeatureCategoryId(OrvikReader* reader, const FeatureId& id,
                                           const char* attrName) {
  AttrCategoryId* value = nullptr;
  FindAttribute(reader, id, attrName, value);
  return value ? value->GetCategoryId() : AttrCategoryComposition::noCategory;
}

bool PFAttrHelper::GetFeaturePhoneNumber(OrvikReader* reader, const FeatureId& id,
                                         std::string& text) {
  AttrPhoneNumber* value = nullptr;
  FindAttribute(reader, id, PlombSymbol::ATTRNAME_PHONE_NUMBER, value);
  const char* const* numbers = nullptr;
  const bool hasNumber = value && value->GetPhoneNumber(&numbers) > 0;
  text = hasNumber ? numbers[0] : "";
  return hasNumber;
}

bool PFAttrHelper::GetBrandName(OrvikReader* reader, const FeatureId& id, SingleName& name) {
  AttrSingleName* value = nullptr;
  if (FindAttribute(reader, id, PlombSymbol::ATTRNAME_NAME, value) != 0) return false;
  if (!value->GetName()) {
    std::printf(
        "\n[Warning]<PFAttrHelper::GetBrandName> drop a empty brand name. Its fid=<%u,%u>\n",
        static_cast<unsigned>(id.featSet), static_cast<unsigned>(id.index));
    return false;
  }
  const char* const tag = value->GetLangTag();
  name = {value->GetName(), tag ? tag : ""};
  return true;
}

}  // namespace Qz::MapDb
