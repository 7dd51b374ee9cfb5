/*
 * Turns a serialized protobuf message into plain structures, first the mandatory files and then
 * the regions with theirs. It is all or nothing: a broken message, a count beyond the stored
 * regions or a file name that isPlainName refuses discards what was read so far.
 */
#include "engine/regions/RegionDefinitions.h"

#include "engine/regions/regionaldef.pb.h"
#include "foundation/util/PlainName.h"

namespace micro {

using Qz::Foundation::isPlainName;

std::optional<RegionDefinitions> RegionDefinitions::parse(const std::string& bytes) {
  rgn::RegionalDefinition message;
  // The partial parse lets missing required fields pass, so IsInitialized has to ask for them.
  if (!message.ParsePartialFromString(bytes) || !message.IsInitialized()) return std::nullopt;
  const rgn::Regional& regional = message.regional();
  // The count bounds the loop over the regions below: with 3 stored, a count of 2 reads the first
  // two, and 4 would run past the end.
  if (regional.count() > regional.regions_size()) return std::nullopt;

  RegionDefinitions definitions;
  definitions.mandatoryTotalSize = message.mandatory().totalsize();
  for (const rgn::File& file : message.mandatory().file()) {
    if (!isPlainName(file.name())) return std::nullopt;
    definitions.mandatory.push_back({file.size(), file.name(), file.md5()});
  }
  for (int i = 0; i < regional.count(); ++i) {
    const rgn::Region& stored = regional.regions(i);
    RegionInfo& region = definitions.regions.emplace_back();
    region.id = stored.id();
    region.totalSize = stored.totalsize();
    region.name = stored.name();
    region.displayName = stored.dispname();
    region.description = stored.desp();
    for (const rgn::File& file : stored.file()) {
      if (!isPlainName(file.name())) return std::nullopt;
      region.fileNames.push_back(file.name());
      region.fileSizes.push_back(file.size());
      region.fileMd5s.push_back(file.md5());
    }
  }
  return definitions;
}

}  // namespace micro
