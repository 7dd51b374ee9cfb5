/*
 * Copies the map's descriptive texts out of an XML element, each from a setting of a named child.
 */
#include "engine/config/MapDataInfo.h"

namespace micro {

int MapDataInfo::Initialize(const Qz::MapDb::OrvikConfigHandle& element) {
  const auto read = [&element](const char* child, const char* setting, std::string& text) {
    if (const char* const value = element.GetChildHandle(child).GetSetting(setting)) text = value;
  };
  read("Country", "value", countryValue);
  read("Country", "name", countryName);
  read("Vendor", "value", vendorValue);
  read("Vendor", "name", vendorName);
  read("CopyRight", "value", copyright);
  read("data_release_version", "value", releaseVersion);
  read("data_content_version", "value", contentVersion);
  // Without the element an old format version would survive a second call, so it is emptied; an
  // element that merely lacks "value" keeps it.
  if (element.GetChildHandle("data_format_version").IsEmpty()) formatVersion.clear();
  read("data_format_version", "value", formatVersion);
  return 1;
}

}  // namespace micro
