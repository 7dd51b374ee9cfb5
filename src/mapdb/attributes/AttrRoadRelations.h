#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/records/JunctionViewInfo.h"
#include "mapdb/records/LCInfo.h"
#include "mapdb/records/RoadRelations.h"
#include "mapdb/records/SRInfo.h"
#include "mapdb/records/TmcId.h"

// Each list getter gives the number of records and points at the first one, or at null; they last
// until the next decode.
namespace Qz::MapDb {

class AttrBF : public AttrValue {
 public:
  const char* TypeName() const override { return "BF"; }
  virtual uint32_t GetBFInfo(const BFInfo** records) const = 0;
};

class AttrTS : public AttrValue {
 public:
  const char* TypeName() const override { return "TS"; }
  virtual uint32_t GetTSInfo(const TSInfo** records) const = 0;
};

class AttrTB : public AttrValue {
 public:
  const char* TypeName() const override { return "TB"; }
  virtual uint32_t GetTBInfo(const TBInfo** records) const = 0;
};

class AttrGS : public AttrValue {
 public:
  const char* TypeName() const override { return "GS"; }
  virtual uint32_t GetGSInfo(const GSInfo** records) const = 0;
};

class AttrCT : public AttrValue {
 public:
  const char* TypeName() const override { return "CT"; }
  virtual uint32_t GetCTInfo(const CTInfo** records) const = 0;
};

class AttrSR : public AttrValue {
 public:
  const char* TypeName() const override { return "SR"; }
  virtual uint32_t GetSRInfo(const SRInfo** records) const = 0;
};

class AttrLC : public AttrValue {
 public:
  const char* TypeName() const override { return "LC"; }
  virtual uint32_t GetLCInfo(const LCInfo** records) const = 0;
};

class AttrJV : public AttrValue {
 public:
  const char* TypeName() const override { return "JV"; }
  virtual uint32_t GetJVInfo(const JunctionViewInfo** records) const = 0;
};

class AttrTmcId : public AttrValue {
 public:
  const char* TypeName() const override { return "TMCID"; }
  virtual uint32_t GetFwdTmcIds(const TmcId** ids) const = 0;
  virtual uint32_t GetBkdTmcIds(const TmcId** ids) const = 0;
};

// The codes as the supplier of the map wrote them.
class AttrTmcIdRaw : public AttrValue {
 public:
  const char* TypeName() const override { return "TMCID Raw"; }
  virtual const char* GetString() const = 0;
};

// A code as a packed number, 0 for none.
class AttrTmcIdTF : public AttrValue {
 public:
  const char* TypeName() const override { return "TMC Reference ID"; }
  virtual uint32_t GetTMCID() const = 0;
};

}  // namespace Qz::MapDb
