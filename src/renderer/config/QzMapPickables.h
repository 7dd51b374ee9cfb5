#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "renderer/config/QzMapEnums.h"

// What a search under a screen point finds. The kinds are told apart by their run-time type, and a
// host derives its own to attach data to an annotation.
class QzMapPickable {
 public:
  explicit QzMapPickable(int64_t id = 0) : id_(id) {}
  virtual ~QzMapPickable() = default;
  int64_t Id() const { return id_; }

 private:
  int64_t id_;
};

using QzMapPickablePtr = std::shared_ptr<const QzMapPickable>;

// The host's handles: numbers in the dress of pointers, never dereferenced. Null names nothing.
struct QzMapAnnotationHandle;
struct QzMapCanvasModelHandle;
using QzMapAnnotationId = const QzMapAnnotationHandle*;
using QzMapCanvasModelId = const QzMapCanvasModelHandle*;

struct AnnotationSearchResult {
  static constexpr float unset = std::numeric_limits<float>::max();

  float distance = unset;       // pixels from the point; 0 inside
  float innerDistance = unset;  // from the eye; 0 inside a screen annotation
  float hitX = unset;           // pixels inside the graphic
  float hitY = unset;
  float hitU = unset;  // fractions of the graphic's size
  float hitV = unset;
  eQzMapLayer layer = eAnnotationLayer_NoLayer;
  QzMapAnnotationId annotation = nullptr;
  QzMapPickablePtr pickable;
};

class QzMapPickableTile : public QzMapPickable {
 public:
  enum eTileStatus : int32_t { eTileStatus_OnMap = 0, eTileStatus_OffMap = 2 };

  explicit QzMapPickableTile(eTileStatus status) : status_(status) {}
  eTileStatus Status() const { return status_; }

 private:
  eTileStatus status_;
};

class QzMapPickableLatLon : public QzMapPickable {
 public:
  QzMapPickableLatLon(double latitude, double longitude, int id = 0)
      : QzMapPickable(id), latitude_(latitude), longitude_(longitude) {}
  double Latitude() const { return latitude_; }
  double Longitude() const { return longitude_; }

 private:
  double latitude_;
  double longitude_;
};

class QzMapPickableRoute : public QzMapPickable {
 public:
  explicit QzMapPickableRoute(std::string routeName) : routeName_(std::move(routeName)) {}
  const std::string& RouteName() const { return routeName_; }

 private:
  std::string routeName_;
};

class QzMapPickableTrafficIncident : public QzMapPickable {
 public:
  QzMapPickableTrafficIncident(int severity, bool laneClosed, std::string incidentType,
                               eQzMapLayer layer, std::string crossStreet, std::string message,
                               int id = 0)
      : QzMapPickable(id),
        severity_(severity),
        laneClosed_(laneClosed),
        incidentType_(std::move(incidentType)),
        layer_(layer),
        crossStreet_(std::move(crossStreet)),
        message_(std::move(message)) {}

  int Severity() const { return severity_; }
  bool LaneClosed() const { return laneClosed_; }
  const std::string& IncidentType() const { return incidentType_; }
  eQzMapLayer Layer() const { return layer_; }
  const std::string& CrossStreet() const { return crossStreet_; }
  const std::string& Message() const { return message_; }

 private:
  int severity_;
  bool laneClosed_;
  std::string incidentType_;
  eQzMapLayer layer_;
  std::string crossStreet_;
  std::string message_;
};

// Stands for the icons gathered under one. Each search that hits it writes the list anew, while
// the host may still read an earlier result on another thread: hence the lock.
class QzMapPickableGroupIcon : public QzMapPickable {
 public:
  std::vector<QzMapPickablePtr> GetMembers() const {
    std::lock_guard lock(mutex_);
    return members_;
  }
  void SetMembers(std::vector<QzMapPickablePtr> members) const {
    std::lock_guard lock(mutex_);
    members_.swap(members);
  }

 private:
  mutable std::mutex mutex_;
  mutable std::vector<QzMapPickablePtr> members_;
};
