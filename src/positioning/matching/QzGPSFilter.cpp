/*
 * Predicts the state one second on, draws it towards the new fix by fixed gains and writes the
 * result back into the fix. Proc settles the heading first and derives the velocity from it, since
 * the correction works on the north and east parts. m_State follows the fixes even during a stop,
 * while m_LastOutput then keeps its position. After a longer gap, or when time runs back, the fix
 * itself becomes the state.
 */
#include "positioning/matching/QzGPSFilter.h"

#include <algorithm>
#include <cmath>

#include "positioning/geometry/QzMath.h"

namespace CPNL {

namespace {

constexpr double minHeadingSpeed = 10;

// A velocity's unit is a tenth of the position's in a second.
constexpr double velocityUnits = 10;

// How much of a difference between fix and prediction goes into the state along one axis: the
// steady state of a Kalman filter whose position and velocity have the same unit.
struct Gains {
  double position;
  double velocity;
  // These two work across: a difference in velocity also shifts the position, and one in position
  // also changes the velocity.
  double positionByVelocity;
  double velocityByPosition;
};

// Equal to the first row of the eastern gains, since at the equator a degree of longitude is about
// as long as one of latitude.
constexpr Gains northGains = {0.17358983, 0.7797717, 0.17271166, 0.00388601};

// To the east, by the nearest multiple of 5 degrees of latitude.
constexpr Gains eastGains[] = {
    {0.17358983, 0.7797717, 0.17271166, 0.00388601},
    {0.17392609, 0.77976569, 0.17328417, 0.00389889},
    {0.17494983, 0.77974731, 0.17501928, 0.00393793},
    {0.17670739, 0.77971552, 0.17797089, 0.00400434},
    {0.17928072, 0.77966845, 0.18223316, 0.00410025},
    {0.18279538, 0.77960315, 0.18794753, 0.00422882},
    {0.1874334, 0.77951519, 0.19531375, 0.00439456},
    {0.19345372, 0.77939798, 0.20460672, 0.00460365},
    {0.20122412, 0.77924166, 0.21620126, 0.00486453},
    {0.21127243, 0.7790311, 0.23060916, 0.00518871},
    {0.22437108, 0.77874243, 0.24853419, 0.00559202},
    {0.24168239, 0.7783364, 0.27095395, 0.00609646},
    {0.26502207, 0.77774503, 0.29923765, 0.00673285},
    {0.29736943, 0.77684268, 0.33529473, 0.00754413},
    {0.34393918, 0.77537668, 0.38164916, 0.00858711},
    {0.41466986, 0.77277935, 0.44074979, 0.00991687},
    {0.53066123, 0.76757574, 0.50898115, 0.01145208},
    {0.73996732, 0.75533439, 0.52738796, 0.01186623},
    {1.0, 0.73529412, 2.053e-05, 4.6e-07},
};

const Gains& EastGains(double latitude) {
  // Five degrees are 500000 units, and adding half of that rounds to the nearest row: 4830000, or
  // 48.3 degrees, gives 10, the row for 50 degrees.
  const size_t band = static_cast<size_t>((std::abs(latitude) + 250000) / 500000);
  return eastGains[std::min(band, std::size(eastGains) - 1)];
}

void Correct(double& position, int16_t& velocity, double measured, int16_t measuredVelocity,
             const Gains& gains) {
  // Both differences are taken before either value changes. With the northern gains, an offset of
  // 2 and a change of 10 shift the position by 0.35 + 0.17 = 0.52 and bring a velocity of 100 to
  // 107, as the fraction is cut off.
  const double offset = measured - position;
  const int change = measuredVelocity - velocity;
  position += gains.position * offset + gains.positionByVelocity * change / velocityUnits;
  velocity = static_cast<int16_t>(velocity + gains.velocity * change +
                                  gains.velocityByPosition * offset * velocityUnits);
}

}  // namespace

void QzGPSFilter::Restart(const TxVehicleLocation& fix) {
  m_State = m_LastOutput = fix;
  m_nStandingFixes = fix.m_nSpeed == 0;
  m_nLatchedHeading = fix.m_nHeading;
}

void QzGPSFilter::Proc(TxVehicleLocation& fix) {
  if (fix.m_nFixSource == restartSource) return Restart(fix);
  m_nStandingFixes = fix.m_nSpeed == 0 ? m_nStandingFixes + 1 : 0;
  UpdateLatchedHeading(fix);
  fix.m_nHeading = m_nLatchedHeading;
  fix.SpeedToVelocity();

  const int seconds = fix.m_nSecTimeTag - m_State.m_nSecTimeTag;
  // A state with time 0 counts as empty, so the fix fills it without being smoothed.
  if (m_State.m_nSecTimeTag == 0) {
    m_State = m_LastOutput = fix;
    return;
  }
  // A fix with the same time as the state leaves both stored states alone and receives the last
  // output again.
  if (seconds != 0) {
    m_State = seconds == 1 ? Smooth(fix) : fix;
    // The position comes from the last output, not from the state, or the output would creep along
    // with the state during a stop.
    const TxLocation held = m_LastOutput;
    m_LastOutput = m_State;
    if (IsStationary()) {
      m_LastOutput.m_nLat = held.m_nLat;
      m_LastOutput.m_nLon = held.m_nLon;
    }
  }
  fix = m_LastOutput;
}

void QzGPSFilter::UpdateLatchedHeading(const TxVehicleLocation& fix) {
  if (m_nLatchedHeading == -1 || fix.m_nSpeed > minHeadingSpeed) m_nLatchedHeading = fix.m_nHeading;
}

TxVehicleLocation QzGPSFilter::Smooth(const TxVehicleLocation& fix) const {
  TxVehicleLocation state = fix;
  state.m_nVn = m_State.m_nVn;
  state.m_nVe = m_State.m_nVe;
  state.m_nLat = m_State.m_nLat + m_State.m_nVn / velocityUnits;
  const double shrink = std::max(QzMath::GetCosLat(state.m_nLat) / 8192, 0.001);  // at the poles
  // Longitude steps grow as the shrink falls: at a shrink of 0.5 an eastern velocity of 100 adds
  // 10 / 0.5 = 20.
  state.m_nLon = m_State.m_nLon + m_State.m_nVe / velocityUnits / shrink;

  Correct(state.m_nLat, state.m_nVn, fix.m_nLat, fix.m_nVn, northGains);
  Correct(state.m_nLon, state.m_nVe, fix.m_nLon, fix.m_nVe, EastGains(fix.m_nLat));
  state.VelocityToSpeed();
  return state;
}

}  // namespace CPNL
