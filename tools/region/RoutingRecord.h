#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "region/Bytes.h"

namespace region {

// What a route search reads of a road or a shortcut, as it is stored.
struct RoutingRecord {
  struct End {
    bool isConnected = false;
    bool arrivesForward = false;         // how the next edge comes to the node
    int32_t nextSet = 0, nextIndex = 0;  // less the record's own
    uint32_t heading = 0;
    uint16_t level = 0;
    std::vector<uint32_t> restrictions;  // for those who drive towards this end, by their ids
  };

  End from, to;
  std::vector<std::pair<uint32_t, std::string>> periods;  // of restrictions, by their ids
  int32_t utcOffset = 0;                                  // of the periods
  uint32_t length = 1;
  uint8_t upLinkStatus = 0;  // 0: no shortcut begins or ends with it
  uint16_t upLinkSet = 0;
  uint32_t upLinkIndex = 0;

  bool hasRestrictions() const { return !from.restrictions.empty() || !to.restrictions.empty(); }
  bool hasLevels() const { return from.level != 0 || to.level != 0; }
  bool hasUpLink() const { return upLinkStatus != 0; }

  // The fixed part. The word holds the properties that many edges share; each is stored once.
  void packHead(Bytes& out, uint32_t wordIndex, uint32_t downLinkCount = 0) const;
  // The parts that are there, which the word must tell.
  void packOptions(Bytes& out) const;
};

// Position of a road in a forbidden way, its id and its type, as one word.
uint32_t restrictionWord(uint32_t position, uint32_t id, uint32_t type, bool hasPeriod);

}  // namespace region
