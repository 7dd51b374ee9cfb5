#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "mapdb/common/OrvikLastError.h"
#include "mapdb/files/OrvikFileManager.h"
#include "mapdb/query/OrvikReaderImpl.h"
#include "mapdb/query/ResultSet.h"

namespace Qz::MapDb {

// The way into a map database: queries, whose features a ResultSet hands out one by one, and the
// attributes of features. Borrowed from an OrvikDataset, or standalone with a database of its own.
// A reader and all that it hands out are used by one thread at a time.
class OrvikReader : public OrvikReaderImpl {
 public:
  OrvikReader(OrvikEnv* env, bool standalone);

  // Each binds the result set to a new query. 0 on success; 1 when the type has no attribute of
  // that name, the query then runs without the pattern; or a failure, and nothing is bound.
  // QueryParam.h tells what the arguments mean. Texts may be null.
  uint32_t Query(ResultSet& results, const FeatType& type, const BinRectangle& rectangle,
                 const char* attrName = nullptr, const char* pattern = nullptr,
                 const char* tags = nullptr);
  uint32_t Query(ResultSet& results, const FeatType& type, const BinBandHull& corridor,
                 const char* attrName = nullptr, const char* pattern = nullptr,
                 const char* tags = nullptr);
  uint32_t Query(ResultSet& results, const FeatType& type, bool skipPartial,
                 const char* attrName = nullptr, const char* pattern = nullptr,
                 const char* tags = nullptr);
  uint32_t Query(ResultSet& results, const FeatType& type, const BinPoint& point, int32_t minScore,
                 bool useFilter, double maxDistance, uint32_t perRoundCount, const char* attrName,
                 const char* pattern, const char* tags = nullptr);
  // Areas around a point, walked with ResultSet::NextContain.
  uint32_t QueryContain(ResultSet& results, const FeatType& type, const BinPoint& point);

  std::vector<AttributeKey> ListAttrNames(const FeatType& type) const;
  std::vector<FeatType> GetFeatTypeList() const;
  uint16_t GetFileNumber() const;
  std::vector<Note> GetNotes(uint16_t fileId);                               // none on any failure
  uint32_t GetFileNotes(const std::string& path, std::vector<Note>& notes);  // not supported
  OrvikLastError GetLastErrorInfo() const;

  // A data file's magic and size, and with full also its digest; a result code.
  static uint32_t VerifyFileIntegrity(const std::string& path, bool full);
  static uint32_t GetFileVersion(const std::string& path, bool& isFirstVersion, uint32_t& word4,
                                 uint32_t& word8, uint32_t& word12);
  static void GetEngineVersion(uint32_t& a, uint32_t& b, uint32_t& c, uint32_t& d);

 private:
  template <typename Initialize>
  uint32_t StartQuery(ResultSet& results, const char* tags, Initialize initialize);
};

}  // namespace Qz::MapDb
