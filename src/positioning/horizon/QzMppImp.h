#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "positioning/horizon/EdgeTravel.h"
#include "positioning/horizon/Junction.h"
#include "positioning/horizon/MppMessage.h"
#include "positioning/horizon/QzMpp.h"
#include "positioning/horizon/QzMppLogWriter.h"
#include "positioning/horizon/StepProfile.h"

namespace CPNL {

// An edge of the path, in the direction of travel. m_dOffset is how far the path covers it.
//
// Places on the path have an offset of their own, in the engine's unit of distance. It begins 45
// units behind the vehicle's place at the time when the path was built.
struct MppPathEdge : QzSnapNode {
  enum SampleKind { Shapes, Points, SampleKinds };

  int64_t m_nTileID = 0;                      // the edge itself may be gone
  double m_dEntry = 0;                        // where on the edge the path begins to cover it
  double m_dStart = 0;                        // the path offset of the edge's start
  std::array<int, SampleKinds> m_nSampled{};  // the pieces whose end was sampled

  MppPathEdge(const QzSnapNode& node, double start);

  const TxEdge& Edge() const { return *m_pNode->m_pQzEdge; }
  double Begin() const { return m_dStart + m_dEntry; }
  double End() const { return m_dStart + Edge().m_dLength; }
  double Length() const { return End() - Begin(); }
};

// The implementation, by subject: QzMppImp.cpp keeps the path under the vehicle, MppPath.cpp grows
// it, MppStubs.cpp tells its junctions, MppProfiles.cpp its edges and their shape, MppMessages.cpp
// makes the messages.
class QzMppImp {
 public:
  explicit QzMppImp(TxNavEngineUser* user) : m_pUser(user) {}

  TxRouteManager* m_pRoutes = nullptr;
  TxTileManager* m_pTiles = nullptr;
  TxIndicator* m_pIndicator = nullptr;
  QzMppLogWriter m_Log;

  void Configure(const QzMppConfiguration& configuration);
  void UpdateMpp(const TxVehicleLocation& location, const QzSnapCandidate& candidate, int status,
                 int time);
  void SendMessageWhenOffRoad(const TxVehicleLocation& location, int status);
  void ClearMpp();
  bool UsesTile(int64_t id) const;

 private:
  // Everything that a new path begins with.
  struct PathState {
    std::vector<MppPathEdge> m_vEdges;  // the first one is under the vehicle
    double m_dAhead = 0;                // how far the path is known to reach beyond the vehicle
    double m_dPosition = 45;            // the vehicle's path offset
    double m_dLastPartial = 0;          // what the last expansion added on the last edge
    double m_dDescribedEnd = 0;         // the offset of the last segment message
    bool m_bDescribed = false;          // there was one
  };
  // What the last cycle's fix was like.
  struct Fix {
    int32_t m_nTime = 0;
    TxPoint m_Matched;
    TxPoint m_Measured;
    int32_t m_nSpeed = 0;
    int32_t m_nRelativeHeading = 0;
    int32_t m_nStatus = 0;
  };
  struct ShapeSample {
    double m_dOffset;
    EdgeTravel::Shape m_Shape;
  };
  struct PointSample {
    double m_dOffset;
    TxPoint m_Point;
  };
  enum Counter {
    PositionCounter,
    MetadataCounter,
    StubCounter,
    ProfileShortCounter,
    ProfileLongCounter,
    VehicleSegmentCounter,
    SegmentCounter,
    Counters
  };

  // ---- The cycle
  bool IsConfigured();
  void StoreFix(const TxVehicleLocation& location, const QzSnapCandidate& candidate, int status,
                int time);
  // Whether the vehicle has turned round on the path's first edge or drives the other way than the
  // path does there, for good.
  bool HasTurned(const MppPathEdge& place) const;
  // The edge of the path that the vehicle is on, or the end of the list.
  std::vector<MppPathEdge>::iterator FindOnPath(const QzSnapNode& node);
  void ConstructMpp(const QzSnapNode& node, int time);
  void ReverseMpp();
  void SendPosition(int time);
  void SendNewCountry(int time);
  void SendMetadataInTime(int time);
  const TxEdge* FindEdgeAround(const TxVehicleLocation& location) const;
  void LogKmlInfo();

  // ---- The path
  MppPreferences Preferences() const { return {m_Config, m_pRoutes, m_Now}; }
  void ExpandMpp(double length);
  bool ExpandMppInCIOrRA(double& added);
  TxEdgeNode* ChooseNext(const TxEdgeNode& node) const;
  bool Append(TxEdgeNode* node, double entry);
  double PathEnd() const {
    return m_Path.m_vEdges.back().m_dStart + m_Path.m_vEdges.back().m_dOffset;
  }
  const TxEdgeNode* NextNode(size_t i) const;
  const TxEdgeNode* PreviousEnd(size_t i) const;

  // ---- Junctions: those at the ends of the edges from `start` on.
  void CheckAndSendStub(size_t start);
  void SendStubsAt(const MppPathEdge& edge);
  int RightOfWay(const MppPathEdge& edge, const Junction& junction,
                 const std::vector<const TxEdge*>& branches) const;
  std::vector<const TxEdge*> BranchesInOtherTiles(const MppPathEdge& edge) const;

  // Speed limits ahead of the vehicle are told this much before their place.
  static constexpr double speedLimitLead = 45;

  // ---- Edges from `start` on
  void SendSegments(size_t start);
  void SendClosingSegment();
  void AddProfiles(const MppPathEdge& edge, double limitLead = speedLimitLead);
  void SendProfiles();
  void RepeatProfiles();
  // What the path has reached since the last time.
  void CollectSamples();
  void CollectSamples(MppPathEdge::SampleKind kind);
  void Sample(const MppPathEdge& edge, int from, int to, MppPathEdge::SampleKind kind,
              const TxEdgeNode* next, const TxEdgeNode* previous);
  bool Wants(MppPathEdge::SampleKind kind) const;
  void SendSamples();
  void SortAndSendPS();

  // ---- Messages; without an indicator there are none.
  void PositionMessage();
  void SegmentMessage(const TxEdgeNode* node, bool underVehicle, int probability);
  struct Stub {
    const TxEdge* m_pEdge;
    bool m_bFromEnd;  // it is entered at its last point
    int m_nRightOfWay = 3;
    int m_nTurnAngle = 0;
    int m_nProbability = 0;
    bool m_bLast = false;
    bool m_bOnPath = false;
  };
  void NewPathMessage(const QzSnapNode& node);
  void StubMessage(const Stub& stub, double offset);
  // Null when there is no edge.
  void MetadataMessage(const TxEdge* edge);
  void ProfileshortMessage(const ProfileShortMsg& profile);
  void ProfilelongMessage(double offset, int profileType, int coordinate);
  void SetRoad(MppMessage& message, const TxEdge* edge, bool against) const;
  void Send(MppMessage& message, Counter counter, int messageClass,
            const std::string& comment = {});
  int PathIndex() const;
  std::string PositionComment(int offset);

  TxNavEngineUser* m_pUser;
  QzMppConfiguration m_Config;
  bool m_bReported = false;  // that the configuration has no weights
  TimePoint m_Now;

  QzSnapNode m_Root;
  PathState m_Path;
  int32_t m_nConstructions = -1;  // the path's identity
  bool m_bConstructing = false;

  Fix m_Fix;
  int32_t m_nSmoothedSpeed = 0;
  int32_t m_nWantedLength = 0;
  bool m_bOffRoad = false;
  int32_t m_nPositionTime = 0;
  int32_t m_nMetadataTime = 0;
  int32_t m_nCountry = -1;

  std::vector<StepProfile> m_vProfiles = MakeProfiles();
  static std::vector<StepProfile> MakeProfiles();
  StepProfile& Profile(int type);
  struct Spot {
    double m_dOffset;
    int m_nValue;
    double m_dLength;
  };
  std::vector<Spot> m_vSpots;
  std::vector<ShapeSample> m_vShapes;
  std::vector<PointSample> m_vPoints;
  std::vector<ProfileShortMsg> m_vQueue;

  std::array<uint32_t, Counters> m_nCounters{};
  int m_nLastStubOffset = 0;
  std::vector<int> m_vPendingStubs;  // for the trace log
};

// Path offsets in metres.
int64_t MppMetres(double offset);

}  // namespace CPNL
