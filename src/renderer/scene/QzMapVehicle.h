#pragma once

#include <mutex>
#include <vector>

#include "renderer/camera/IQzMapVehicle.h"
#include "renderer/images/QzMapTextureLoader.h"
#include "renderer/scene/QzMapAccuracyRings.h"
#include "renderer/scene/QzMapRangeRings.h"

// A view's vehicle: it turns the host's fixes into smooth motion, and owns what is drawn around it.
// That geometry lies around the origin, in global units. Any thread may set and get the position in
// global coordinates; the rest is for the drawing thread.
class QzMapVehicle : public IQzMapVehicle {
 public:
  using DM5Position = Qz::math::DM5Position;
  using LatLonHeight = Qz::math::LatLonHeight;

  QzMapVehicle(Qz::Graphics::RenderInterfacePtr device, const QzMapConfPtr& conf,
               const QzMapTextureLoaderPtr& textureLoader);

  // Moves it without a heading and without a sample of its speed.
  void SetPosition(const DM5Position& position) override;
  // A fix. Headings are degrees, clockwise from north.
  void SetPosition(const LatLonHeight& position, float heading);
  // The road ahead leads from b towards a.
  void SetPosition(const LatLonHeight& position, float heading, const LatLonHeight& a,
                   const LatLonHeight& b);
  void SetElevationDM5(double elevation) override;
  // In global units.
  void SetAccuracyRadius(float radius) { accuracyRadius_.target = radius; }
  void SetRangeRadius(float meters1, float meters2);
  // Not accurate with a radius of 0 turns it off.
  void SetGPSAccuracyAnimation(bool accurate, double meters);
  void SetADIEndpoint(const Qz::math::Point3d& endpoint) { adiEndpoint_ = endpoint; }

  // Once a frame. The first call puts everything on its target.
  void Update(float seconds);

  DM5Position GetPositionDM5() const override;
  LatLonHeight GetPositionLatLonHeight() const;
  float GetHeading() const override { return Shown(heading_); }
  std::optional<float> GetPredictiveHeading() const override;
  float GetAccuracyRadius() const { return accuracyRadius_.smoothed; }
  float GetSpeed() const override;
  float GetScale() const override { return float(*modelScale_); }

  // The disc of accuracy: two triangles of side 1.
  const QzMapVBOPtr<Qz::math::VertexTP3>& GetSquareVBO() const { return squareVBO_; }
  const QzMapTexturePtr& GetAccuracyRadiusTexture() const { return accuracyTexture_; }
  QzMapRangeRings& GetRangeRings() { return rangeRings_; }
  // Once a frame: it moves them on.
  const std::deque<QzMapAccuracyRings::Ring>& GetAccuracyRings(float zoom);
  QzMapColor GetRingColor() const { return accuracyRings_.GetColor(); }

  // The line to the end point, a strip whose offsets ADIWidth is to scale.
  const QzMapVBOPtr<Qz::math::VertexTP2O>& GetADIVBO();
  QzMapColor ADIColor() const { return QzMapColor(*adiColor_); }
  float ADIWidth(float zoom) const;

 private:
  template <class T>
  struct Smoothed {
    T target{}, smoothed{};
  };
  struct Place {
    DM5Position global;
    LatLonHeight degrees;
  };

  template <class T>
  T Shown(const Smoothed<T>& value) const {
    return *disableSmoothing_ ? value.target : value.smoothed;
  }
  Place Target() const;
  float UnitsPerMeter() const;
  void SampleSpeed(const LatLonHeight& from, const LatLonHeight& to);
  void SmoothPosition(float share);
  void SmoothHeading(Smoothed<float>& heading, float share) const;

  const Qz::Graphics::RenderInterfacePtr device_;
  const QzMapParam<double> modelScale_;
  const QzMapParam<bool> disableSmoothing_, driveRightSide_;
  const QzMapParam<double> positionDamping_, headingDamping_, accuracyRadiusDamping_,
      predictiveHeadingDamping_, rangeRingsDamping_;
  const QzMapParam<std::string> adiColor_;
  const std::vector<QzMapParam<double>> adiWidths_;
  const QzMapTexturePtr accuracyTexture_;
  const QzMapVBOPtr<Qz::math::VertexTP3> squareVBO_;

  mutable std::mutex positionMutex_;
  Smoothed<Place> position_;

  bool firstUpdate_ = true;
  Smoothed<float> heading_, predictiveHeading_, accuracyRadius_;
  bool hasPredictiveHeading_ = false;

  float secondsSinceFix_ = 0;
  std::vector<float> speeds_;  // a ring of the last samples, in km/h
  size_t oldestSpeed_ = 0;

  QzMapRangeRings rangeRings_;
  QzMapAccuracyRings accuracyRings_;
  Qz::math::Point3d adiEndpoint_;
  Qz::math::Vec3d builtAdiLine_;
  QzMapVBOPtr<Qz::math::VertexTP2O> adiVBO_;
};
