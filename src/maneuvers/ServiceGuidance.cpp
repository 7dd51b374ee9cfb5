#include "maneuvers/ServiceGuidance.h"

#include "engine/ReaderGuard.h"
#include "maneuvers/builder/DerurevuVov.h"
#include "routing/service/ServiceRouting.h"

namespace micro {

ServiceGuidance::ServiceGuidance() : builder_(std::make_unique<DerurevuVov>(abortFlag_)) {}

ServiceGuidance::~ServiceGuidance() = default;

ServiceGuidance* ServiceGuidance::GetInstance() {
  static auto* const instance = new ServiceGuidance;
  return instance;
}

int ServiceGuidance::Initialize() {
  OrvikConfigHandle settings;
  ServiceManager::GetInstance()->GetConfigHandle(ServiceId::guidance, settings);
  return builder_->Initialize(settings);
}

void ServiceGuidance::Reset() { builder_->Reset(); }

template <typename Generate>
int ServiceGuidance::WithReader(INavRoute** route, Generate generate) {
  abortFlag_ = false;
  const ReaderGuard reader(ServiceId::guidance);
  if (!reader) return GuidanceResult::noReader;
  std::unique_ptr<NavRoute> made;
  const int result = generate(*reader, made);
  *route = made.release();
  return result;
}

int ServiceGuidance::GeneratePartialGuidance(const BaseRouteInfo& info,
                                             const RouteOrigDestPoints& odPoints, int budget,
                                             INavRoute** piece, bool& more) {
  return WithReader(piece, [&](OrvikReader& reader, std::unique_ptr<NavRoute>& made) {
    return builder_->GeneratePartialGuidance(reader, info, odPoints, budget, made, more);
  });
}

int ServiceGuidance::GeneratePartialDivisionGuidance(const ruvadav::Segments& segments,
                                                     const ruvadav::Edges& edges,
                                                     const Location& vehicle,
                                                     ServiceRouting* routing, INavRoute** route,
                                                     int& covered) {
  // Before the reader, as whoever calculates a route takes the two.
  decltype(routing->LockSequence()) sequence;
  if (routing) sequence = routing->LockSequence();
  return WithReader(route, [&](OrvikReader& reader, std::unique_ptr<NavRoute>& made) {
    return builder_->GeneratePartialDivisionGuidance(reader, segments, edges, vehicle, routing,
                                                     made, covered);
  });
}

}  // namespace micro
