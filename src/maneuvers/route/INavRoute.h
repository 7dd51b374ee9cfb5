#pragma once

#include <string>
#include <vector>

#include "maneuvers/records/Records.h"
#include "mapdb/codecs/FeatureId.h"

// A picture or a sound of a junction.
struct NavJunctionMedia {
  int type = 0;
  std::string name;
  int format = 0;  // 1 OBJ, 2 TGA, 3 JPG, 4 GIF, 5 WAV, 6 BMP, 7 MTL

  bool operator==(const NavJunctionMedia&) const = default;
};

struct QZ_CAMERA {
  int latitude = 0, longitude = 0;  // 1e-5 degree
  int angle = -1, speedLimit = -1, speedCategory = -1;
};

// Something more that may be said about a maneuver.
struct NavInfoItem {
  enum Kind {
    MergedTwinTurn = 0,
    TwinTurn = 1,    // value: the turn type by which to keep among like turns
    StrongName = 3,  // bit 0 of the value: the next road's name must be told
    Bridge = 4,      // value: the edge's place in the maneuver, here and below
    Tunnel = 5,
    NamedBridge = 6,  // the whole maneuver is one
    NamedTunnel = 7,
  };
  int kind = 0, value = 0;

  bool operator==(const NavInfoItem&) const = default;
};

// One of the three roads that sum a route up.
struct VALID_SEGMENT {
  std::string name;
  int index = -1;
};

// What the map says about an edge besides what maneuvers are made from.
struct QzAttribute {
  Qz::MapDb::DirectedEdgeId id;
  int turnCost = 0;
  std::vector<unsigned> tmcIds = {};
  std::vector<NavJunctionMedia> junctionViews = {};
  std::vector<QZ_CAMERA> cameras = {};
};

// The maneuvers of one piece of a route. Edges are counted from the piece's start. An index that is
// out of range gives null or 0. For one thread at a time.
class INavRoute {
 public:
  virtual ~INavRoute() = default;

  virtual int GetSegmentCount() const = 0;
  virtual ruvadav::RUVADAV_SEGMENT* GetSegmentAt(int segment) = 0;
  virtual int GetEdgeCount() const = 0;
  virtual ruvadav::RUVADAV_EDGE* GetEdgeAt(int edge) = 0;
  virtual int GetQzFeatIdCount() const = 0;
  virtual QzAttribute* GetQzFeatIdAt(int edge) = 0;
  virtual int GetTimeRestricionId(int edge) = 0;
  virtual int GetTimeZoneIndex(int edge) = 0;
  // How many were written.
  virtual int GetTmcIds(int edge, unsigned* ids, int capacity) = 0;
  // Filled in the piece that ends a leg.
  virtual ruvadav::RUVADAV_ADDRESS* GetDestination() = 0;

  // These append, and give the size of the list then. The views are those at the segment's end.
  virtual int GetJunctionView(int segment, std::vector<NavJunctionMedia>& views) = 0;
  virtual int GetNavInfo(int segment, std::vector<NavInfoItem>& items) = 0;
  virtual int GetExit(int edge, RUVADAV_SIGNPOST& signpost) = 0;
  // Replaces the list with the cameras of the segment's edge at this offset; their number.
  virtual int GetCameraDataBySegment(int segment, int offset, std::vector<QZ_CAMERA>& cameras) = 0;
  // Writes three entries, the longest road first; how many name one.
  virtual int GetValidSegment(VALID_SEGMENT* three) = 0;
  virtual const std::vector<RUVADAV_SIGNPOST>* GetExit() const = 0;
};
