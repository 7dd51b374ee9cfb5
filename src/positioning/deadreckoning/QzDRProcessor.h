#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "positioning/deadreckoning/QzCalibrator.h"
#include "positioning/deadreckoning/QzDRCalibType.h"
#include "positioning/deadreckoning/QzDRKalmanFilter.h"
#include "positioning/deadreckoning/QzDRLogWriter.h"
#include "positioning/deadreckoning/QzDRShapeMatchUtil.h"
#include "positioning/deadreckoning/QzDRVelocityCorrection.h"
#include "positioning/deadreckoning/QzGPSData.h"
#include "positioning/deadreckoning/QzMatchFeedback.h"
#include "positioning/deadreckoning/QzMemDRLocAccessor.h"
#include "positioning/deadreckoning/QzZuper.h"
#include "positioning/geometry/QzMath.h"
#include "positioning/model/QzNavParameters.h"

namespace CPNL {

// Carries the position through times without fixes. The vehicle's speed and turning rate add up to
// a raw track; a filter estimates how far that is off, as long as there are fixes or matched
// positions to compare it with; the track less this error is the output.
//
// The engine has one only while dead reckoning is switched on, and calls it under its lock. All
// times are milliseconds of one clock.
class QzDRProcessor {
 public:
  using Clock = uint32_t (*)();

  // The base folder gets the logs and the place where the next run starts.
  explicit QzDRProcessor(const QzNavParameters& parameters, const std::string& baseFolder = ".",
                         Clock clock = QzMath::GetTickCount);
  // Stores the place.
  ~QzDRProcessor();
  QzDRProcessor(const QzDRProcessor&) = delete;
  QzDRProcessor& operator=(const QzDRProcessor&) = delete;

  // A fix. Moves a match that didn't follow the vehicle ahead.
  void Run(const TxVehicleLocation& fix, QzMatchFeedback& match);
  void RunYAW(double radiansPerSecond, uint32_t time, const QzMatchFeedback& match);
  void RunVSS(double kilometresPerHour, uint32_t time, const QzMatchFeedback& match);
  void Run(uint32_t gear, uint32_t time) { m_Gear = {gear, time}; }  // 1: reverse

  // The newest position; false when it was taken already. Fields that dead reckoning doesn't know
  // stay as they are.
  bool Output(TxVehicleLocation& location, QzDRCalibType& type);
  // The same without its correction. Call it before Output.
  bool OutputRawDR(TxVehicleLocation& location) const;

  // After each cycle: the matched position and the engine's.
  void BufferDRMM(const TxVehicleLocation& matched, const TxVehicleLocation& current);

 private:
  void Begin(const QzMatchFeedback& match);
  // Not before there is a fix, or a while without one.
  bool MayStart() const;
  // Runs what the new input allows. Until there is a trusted place the output is the best guess.
  bool Proc();
  void ProcWithoutFix();
  bool IsSensorDataTimeSync();
  bool IsGpsRawDRTimeSync();

  bool IsGpsValid() const;
  void CheckGps();

  void ProcessInitialization();
  bool IsSusResumeCase() const;
  void InitPlace(const QzGPSData& source);

  void ProcessZup();
  void ProcessRawDR();
  void ProcessSensorDR();
  void ProcessCalibration();
  void ProcessMMDRCalibration();
  void ProcessKFDR(bool updateHeading);
  // The track was moved: the errors that the filter knows are void.
  void ResetFilter();
  // Fixes and road agree, so that the speeds can be compared.
  bool IsSpeedComparable() const;

  void SetOutput(const QzGPSData& location);
  void SetBestGuess();
  void StoreMMLocation() const;

  const QzNavParameters m_Parameters;
  const std::string m_strBaseFolder;
  const Clock m_Clock;
  const QzMemDRLocation m_Stored;  // by the run before
  std::optional<uint32_t> m_nStartTick;

  // Input
  QzVssData m_RawVss;
  QzVssData m_Vss;  // scaled
  QzYawData m_Yaw;
  QzGearData m_Gear;
  QzGPSData m_Gps;
  QzGPSData m_PrevGps;
  QzCalibMatch m_Match;
  QzMatchHistory m_History;
  bool m_bVssUpdated = false;
  bool m_bYawUpdated = false;
  bool m_bGpsUpdated = false;
  int32_t m_nJumpCount = 0;
  int32_t m_nStuckCount = 0;

  // The track
  bool m_bInitialized = false;
  bool m_bRawDRDone = false;  // and waits for a fix of its moment
  uint32_t m_nSyncTime = 0;   // of the last pair of samples
  int32_t m_nDeltaTime = 0;   // since the pair before
  uint32_t m_nLastCalibTime = 0;
  QzGPSData m_RawDR;
  QzGPSData m_CalibRef;
  QzGPSData m_KFDR;  // corrected
  double m_dHeldHeading = 0;
  double m_dGyroBias;
  int32_t m_nHeadingJumpCount = 0;
  QzDRCalibType m_nCalibType = DR_CALIB_NONE;

  QzZuper m_Zuper;
  QzCalibrator m_Calibrator;
  QzDRKalmanFilter m_KF;
  KFStates m_KFStates;
  QzDRShapeMatchUtil m_ShapeMatch;
  QzDRVelocityCorrection m_VelocityCorrection;

  // Output
  QzGPSData m_Location;
  QzGPSData m_RawLocation;
  bool m_bOutputReady = false;

  QzDRLogWriter m_GpsLog;
  QzDRLogWriter m_RawDRLog;
  QzDRLogWriter m_KFLog;
};

}  // namespace CPNL
