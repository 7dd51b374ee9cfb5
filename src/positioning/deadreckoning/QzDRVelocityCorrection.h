#pragma once

#include <Eigen/Core>
#include <cstdint>
#include <vector>

#include "positioning/deadreckoning/QzGPSData.h"

namespace CPNL {

// Learns the factor that turns the speed of the wheels' sensor into the speed by GPS. The first
// long straight drive gives a first factor from the distance driven; a cloud of speed pairs, which
// fades slowly, refines it from then on.
class QzDRVelocityCorrection {
 public:
  // A factor of 1 means that none is known.
  explicit QzDRVelocityCorrection(double factor);

  double GetVelocityScaleFactor() const { return m_dVelocityScaleFactor; }

  // The straight drive: fixes, and the positions by the sensors after and before each step between
  // them.
  void AddGps(const QzGPSData& fix);
  void AddSensorData(const QzGPSData& current, const QzGPSData& previous);
  // Ends the drive.
  void Reset();

  // Metres per second, the sensor's as it came.
  void UpdateVelocityObservation(double gpsSpeed, double sensorSpeed);

 private:
  struct Moment {
    uint32_t m_nTimeTag;
    double m_dSpeed;
  };
  struct Step {
    Moment m_Current;
    Moment m_Previous;
  };

  void Learn(double factor);
  void CaculateVelocityScaleFactorUsingDistanceDiff();
  double GetGPSDist() const;
  double GetSensorDist() const;

  double m_dVelocityScaleFactor;
  bool m_bCollecting;  // only while the factor is 1

  // The drive so far.
  QzGPSData m_FirstFix;
  QzGPSData m_LastFix;
  int32_t m_nFixes = 0;
  int32_t m_nMovingFixes = 0;
  std::vector<Step> m_vSteps;

  Eigen::VectorXd m_SpeedGrid;
  Eigen::VectorXd m_DiffGrid;
  Eigen::MatrixXd m_Density;  // a row for each speed, a column for each difference
};

}  // namespace CPNL
