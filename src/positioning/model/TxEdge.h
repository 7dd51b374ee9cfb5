#pragma once

#include <cstdint>
#include <vector>

#include "positioning/common/Owned.h"
#include "positioning/model/AdminBuffer.h"
#include "positioning/model/QzBoundingBox.h"
#include "positioning/model/TxEdgeAdas.h"
#include "positioning/model/TxEdgeNode.h"
#include "positioning/model/TxIndex.h"
#include "positioning/model/TxStreetName.h"

namespace CPNL {

struct TxPoint {
  int32_t m_nLat = 0;
  int32_t m_nLon = 0;

  bool operator==(const TxPoint&) const = default;
};

// An alert point on an edge.
struct TxHazardSpot {
  int32_t m_nId0 = 0;
  int32_t m_nId1 = 0;
  int32_t m_nOffset = 0;  // from the edge's first point
  int32_t m_nValue = 0;
  int32_t m_nDirection = 0;  // 0 and 3 both, 1 along the edge, 2 against it
};

struct TxEdgeAttribute {
  int16_t m_nRoadType = -1;
  // 0 travel only against the digitised direction, 1 only along it, 2 both ways; 3 and 4 (unknown)
  // may be travelled both ways but have no followers.
  int8_t m_nRoadDir = 4;
  int8_t m_nGrade = -1;
  int16_t m_nStartHeading = -1;  // of the first piece

  // Speeds; the first positive one of m_nTimeSpeed, F, B and default gives the time cost.
  int16_t m_nDefaultSpeed = 0;
  int16_t m_nSpeedLimitF = 0;  // along the digitised direction
  int16_t m_nSpeedLimitB = 0;  // against it
  int16_t m_nTimeSpeed = 0;

  uint8_t m_nFormOfWay = 1;
  bool m_bNoSample = false;  // the electronic horizon takes no samples here
  bool m_bBorder = false;    // an end lies near the tile's border or beyond

  Owned<AdminBuffer> m_pAdmin;
};

// A piece of road: a polyline with its attributes and, once linked, a node at each end. Its owner
// fills in points, speeds and length and calls Resolve, which derives the rest.
class TxEdge : public QzBoundingBox, public TxMultiStreetName, public TxEdgeAttribute {
 public:
  int32_t m_nEdgeID = -1;
  std::vector<TxPoint> m_vPoints;
  // For each point the length of the piece that begins there; 0 for the last one.
  std::vector<double> m_vPointDist;
  int16_t m_nCosLat = 0;     // times 8192
  int16_t m_nDelay = 0;      // seconds at the end of the edge
  int32_t m_nExtraCost = 0;  // 1/16 second, spread over the edge
  int32_t m_nTimeCost = 0;   // 1/16 second
  double m_dLength = 0;      // of the shape
  int32_t m_nLength = 0;     // as the producer gives it, for times and distances on routes
  std::vector<TxHazardSpot> m_vHazardSpots;
  std::vector<RIndex> m_vRouteIndex;
  TxIndex m_FeatureID;
  int64_t m_nTileID = 0;
  Owned<TxEdgeLink> m_pLink;
  Owned<TxEdgeAdas> m_pAdas;

  TxEdge() = default;
  // The copy has detached nodes of its own if the source has nodes.
  TxEdge(const TxEdge& other);
  // Never assign to an edge that others are linked with.
  TxEdge& operator=(const TxEdge& other) = default;
  ~TxEdge() = default;

  int PointsCount() const { return static_cast<int>(m_vPoints.size()); }
  bool IsIndexValid(int i) const { return i >= 0 && i < PointsCount(); }

  // Derives lengths, box, start heading, cosine and time cost from the points, if there are any.
  void Resolve();
  // Derives the time cost and returns it.
  int ResolveTimeCost();
  void CalcBoundingBox();
  // The length from a point to the end, resolved first if need be.
  int GetRestLength(int from);

  // From points that each tell the way from the one before to absolute ones, and back.
  void ConvertPointToAbsolute();
  void ConvertPointToRelative();
  // The bytes that a value, and a coordinate's difference, take in packed data.
  static int CalcLength(int value);
  static int CalcPointLength(int value);

  // Whether the other edge follows this one by its lists of connected edges.
  bool IsConnect(const TxEdge& other) const;
  // Makes the link block if there is none and attaches both nodes to this edge.
  void InitLink();
};

}  // namespace CPNL
