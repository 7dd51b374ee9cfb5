/*
 * Turns feature sets into data files, and lists those in a group file. Both formats start with a
 * header of fixed size whose positions are left as zeros, go on with content and tables, and end
 * with an MD5 digest of all that precedes it; the positions are patched in once they are known. A
 * group file copies the digest from the end of each data file, so the data files have to be
 * complete before groupFile is called.
 */
#include "region/Database.h"

#include <algorithm>
#include <array>
#include <map>

#include "foundation/util/MD5.h"

namespace region {
namespace {

// Widths of zero-filled fields, end byte included: a type name has room for 14 characters, and
// padded cuts a longer one silently.
constexpr size_t typeSize = 15, attributeNameSize = 32, fileNameSize = 64, tagSize = 64;

// Covers everything written so far, so it has to come last, after all patches; a later change to
// the bytes would make the digest wrong.
void appendDigest(Bytes& out) {
  MD5 md5(out.data());
  out.append({reinterpret_cast<const char*>(md5.digest()), MD5::digestSize});
}

// All attributes that the engine may ask for. It numbers them by these lists, and takes a name that
// is missing here for a damaged database even where features simply have no such value.
const std::map<std::string, std::vector<std::string>>& attributeNames() {
  static const std::vector<std::string> shortcut = {"SC_RA", "ScExpand", "ShapeLine"};
  static const std::vector<std::string> area = {"ShapeRing", "ImgShareAttrs", "Name", "@4",
                                                "Partial Polygon"};
  static const std::map<std::string, std::vector<std::string>> names = {
      {"RF",
       {"ShapeLine", "RA", "Address", "Speed Limit", "Lane Information", "SR", "SP", "LC", "JV",
        "BF", "TB", "TS", "GS", "CT", "Cam Ids", "TMC ID", "Time Zone", "Edge Id"}},
      {"IRF", {"ShapeLine", "ImgRA", "Street Name", "TMC ID"}},
      {"ST", {"Street Name", "Ad Id", "Rd Ids", "Point Address", "Bounding Box"}},
      {"AD", {"Admin Info", "Bounding Box", "City Center", "Zip Code"}},
      {"CC", {"ShapePoint", "FID"}},
      {"PF",
       {"ShapePoint", "Name", "Category String", "Phone Number", "Address", "Actual Address",
        "Admin Area", "Zip Code"}},
      {"AF", area},
      {"AF_3", area},
      {"AF_6", area},
      {"AF_9", area},
      {"LF", {"ShapeLine", "Theme Code", "Name", "@4", "Partial Polyline"}},
      {"PLF", {"ShapePoint", "Font", "Name", "Category Type", "Country", "Direction"}},
      {"LLF",
       {"ShapeLine", "Font", "Name", "Category Type", "Country", "Direction", "Partial Polyline"}},
      {"SPF", {"ShapeLine", "Name", "Category Type", "Partial Polyline"}},
      {"SB", {"ShapeRing", "Name"}},
      {"Province", {"ShapeRing", "Name"}},
      {"ZipCenter", {"ShapePoint", "Zip Code", "Admin Info"}},
      {"AirPort",
       {"ShapePoint", "Airport Code", "Name", "Admin Info", "Admin Area", "Actual address",
        "Phone Number"}},
      {"CAM", {"ShapePoint", "Camera Info Comp"}},
      {"SC_2", shortcut},
      {"SC_3", shortcut},
      {"SC_4", shortcut},
      {"SC_5", shortcut}};
  return names;
}

std::string dataFile(const KeyBox& keyBox, const std::vector<const FeatureSet*>& sets) {
  // Where the two zero words lie that are patched below: four words of 4 bytes and the one for
  // notes come first, which makes 20 for the set table and 24 for the digest.
  constexpr size_t setTableField = 20, digestField = 24;

  Bytes out;
  out.u32(0x4F5256FE).u32(0x01000000).u32(0).u32(0);  // magic and version
  out.u32(0).u32(0).u32(0);                           // no notes; set table; digest
  std::vector<uint32_t> headers;
  for (const FeatureSet* set : sets) headers.push_back(set->write(out, keyBox));

  // The table comes after the sets because it holds what their write calls returned, in the same
  // order.
  out.patch32(setTableField, out.size());
  out.u16(static_cast<uint32_t>(sets.size()));
  for (size_t i = 0; i < sets.size(); ++i)
    out.padded(sets[i]->type, typeSize).u8(sets[i]->kind).u32(headers[i]);
  // Patched before the digest is computed, since the digest covers this word too.
  out.patch32(digestField, out.size());
  appendDigest(out);
  return out.data();
}

// Sorts by id, so that with ids running from 0 without gaps each set stands at the index equal to
// its id. dataFiles counts on that when it swaps the road set.
std::vector<const FeatureSet*> byNumber(const Sets& sets) {
  std::vector<const FeatureSet*> ordered;
  for (const auto& [type, set] : sets.all()) ordered.push_back(&set);
  std::ranges::sort(ordered, {}, &FeatureSet::id);
  return ordered;
}

}  // namespace

std::string dataFile(const Sets& sets) { return dataFile(sets.keyBox(), byNumber(sets)); }

std::vector<DataFile> dataFiles(const Sets& sets, const std::string& province) {
  const auto file = [&sets](const char* name, const std::vector<const FeatureSet*>& content,
                            const std::string& tag) {
    return DataFile{name, dataFile(sets.keyBox(), content), content.size(), tag};
  };
  std::vector<const FeatureSet*> main = byNumber(sets);
  // Drops the set with the highest id, which has to be "Province"; it gets a file of its own
  // below.
  if (!province.empty()) main.pop_back();
  std::vector<DataFile> files;
  if (sets.hasTwoRoadSets()) {
    // Works on copies, so the caller's sets keep their full filing. The list holds a pointer to
    // one of them, so the files are made before this block ends.
    FeatureSet west = *sets.find("RF"), east = west;
    west.filing = west.filing.only(false);
    east.filing = east.filing.only(true);
    main[west.id] = &west;
    files.push_back(file("demo.orvik", main, province));
    files.push_back(file("east.orvik", {&east}, province));
  } else {
    files.push_back(file("demo.orvik", main, province));
  }
  // The empty tag lets this file open at once, while the files of the province carry its name as
  // their tag.
  if (!province.empty()) files.push_back(file("provinces.orvik", {sets.find("Province")}, ""));
  return files;
}

std::string groupFile(const std::vector<DataFile>& files) {
  // The header has 16 bytes: the mark, the position 16 at which the file list starts, then at 8
  // and 12 the two positions patched below.
  constexpr size_t typesField = 8, digestField = 12;

  Bytes out;
  // The length is given because the mark's own zero byte would otherwise end the text after three
  // characters.
  out.append(std::string_view("PRG\0", 4)).u32(16).u32(0).u32(0);
  out.u16(static_cast<uint32_t>(files.size()));
  for (const DataFile& file : files) {
    out.padded(file.name, fileNameSize);
    // A data file ends with its digest, so its last bytes are copied instead of hashing it again.
    out.append(std::string_view(file.data).substr(file.data.size() - MD5::digestSize));
    out.u16(static_cast<uint32_t>(file.setCount)).u16(!file.tag.empty()).padded(file.tag, tagSize);
  }

  out.patch32(typesField, out.size());
  const auto& types = attributeNames();
  out.u16(static_cast<uint32_t>(types.size()));
  // The name lists begin right after the table, whose entries take 15 + 4 bytes. With the 23 types
  // above that is 437 bytes past this point.
  auto list = static_cast<uint32_t>(out.size() + types.size() * (typeSize + 4));
  for (const auto& [type, names] : types) {
    out.padded(type, typeSize).u32(list);
    // A list is one count byte and 32 bytes for each name, so the two names of "CC" move the next
    // list on by 65 bytes.
    list += static_cast<uint32_t>(1 + names.size() * attributeNameSize);
  }
  // Has to go through the types in the same order as the loop above, or the positions in the table
  // would point at the wrong lists.
  for (const auto& [type, names] : types) {
    out.u8(static_cast<uint32_t>(names.size()));
    for (const std::string& name : names) out.padded(name, attributeNameSize);
  }
  out.patch32(digestField, out.size());
  appendDigest(out);
  return out.data();
}

std::string groupFile(const std::string& dataFileName, const std::string& dataFile,
                      const Sets& sets) {
  return groupFile({{dataFileName, dataFile, sets.all().size()}});
}

}  // namespace region
