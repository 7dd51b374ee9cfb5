/*
 * Builds a dome around the viewer once and recolours it for each position of the sun. The vertices
 * run from the zenith through the sky rings to a ground ring and the bottom, an order that
 * IndexOf, MakeIndices and Update share. Update sets up a Daylight, which holds a distribution
 * each for luminance and the two chromaticities, asks it for the colour of each sky vertex, paints
 * the rest with the ground and uploads the whole buffer.
 */
#include "renderer/scene/QzMapPreethamSkyDome.h"

#include <algorithm>
#include <array>
#include <numbers>

#include "geometry/Angle.h"

using namespace Qz::math;
using std::numbers::pi;

namespace {

// From the zenith to a degree below the horizon, so that no gap opens above the map.
constexpr double domeAngle = toRadians(91.0);
constexpr uint32_t maxPhiSteps = 1024;
constexpr uint32_t maxVertices = 65535;
constexpr double exposure = 0.16;

// The five coefficients of a Perez distribution, each as factor of the turbidity and constant.
using PerezTable = std::array<std::array<double, 2>, 5>;
// The factors of the turbidity squared, the turbidity and 1, each a cubic in the sun's angle.
using ZenithTable = std::array<std::array<double, 4>, 3>;

// clang-format off
constexpr PerezTable luminancePerez = {{
    {0.1787, -1.4630}, {-0.3554, 0.4275}, {-0.0227, 5.3251}, {0.1206, -2.5771}, {-0.0670, 0.3703}}};
constexpr PerezTable xPerez = {{
    {-0.0193, -0.2592}, {-0.0665, 0.0008}, {-0.0004, 0.2125}, {-0.0641, -0.8989}, {-0.0033, 0.0452}}};
constexpr PerezTable yPerez = {{
    {-0.0167, -0.2608}, {-0.0950, 0.0092}, {-0.0079, 0.2102}, {-0.0441, -1.6537}, {-0.0109, 0.0529}}};
constexpr ZenithTable xZenith = {{{0.00166, -0.00375, 0.00209, 0},
                                  {-0.02903, 0.06377, -0.03203, 0.00394},
                                  {0.11693, -0.21196, 0.06052, 0.25886}}};
constexpr ZenithTable yZenith = {{{0.00275, -0.00610, 0.00317, 0},
                                  {-0.04214, 0.08970, -0.04153, 0.00516},
                                  {0.15346, -0.26756, 0.06670, 0.26688}}};
// clang-format on

double zenithLuminance(double turbidity, double sunTheta) {
  // With the sun on the horizon chi is 0 and the tangent drops out: a turbidity of 2 leaves 2.4192
  // - 0.431 = 1.9882.
  const double chi = (4.0 / 9 - turbidity / 120) * (pi - 2 * sunTheta);
  return (4.0453 * turbidity - 4.9710) * std::tan(chi) - 0.2155 * turbidity + 2.4192;
}

double zenithChromaticity(const ZenithTable& table, double turbidity, double sunTheta) {
  double sum = 0;
  for (const auto& cubic : table) {
    double factor = 0;
    // Horner's scheme twice, the cubic inside and the turbidity outside. For x at a sun angle of 0
    // and a turbidity of 2, only the last coefficients count: 0.00394 * 2 + 0.25886 = 0.26674.
    for (const double coefficient : cubic) factor = factor * sunTheta + coefficient;
    sum = sum * turbidity + factor;
  }
  return sum;
}

// How one of the three values of a colour varies over the sky.
class Distribution {
 public:
  Distribution(const PerezTable& table, double turbidity, double sunTheta, double atZenith) {
    for (size_t i = 0; i < c_.size(); ++i) c_[i] = table[i][0] * turbidity + table[i][1];
    // At the zenith cosTheta is 1 and the angle from the sun equals the sun's own. At runs here
    // while the scale is still 1, so the coefficients must be in place first; afterwards it gives
    // atZenith for that point.
    scale_ = atZenith / At(1, sunTheta);
  }

  // Theta is the angle from the zenith, gamma that from the sun.
  double At(double cosTheta, double gamma) const {
    return scale_ * (1 + c_[0] * std::exp(c_[1] / cosTheta)) *
           (1 + c_[2] * std::exp(c_[3] * gamma) + c_[4] * std::pow(std::cos(gamma), 2));
  }

 private:
  std::array<double, 5> c_{};
  double scale_ = 1;
};

// Into 0 to 1; what is no number gives 0.
double saturate(double value) { return value > 0 ? std::min(value, 1.0) : 0; }

// The sky for one position of the sun. What doesn't depend on the vertex is worked out once, in
// the constructor.
class Daylight {
 public:
  Daylight(double sunTheta, double sunPhi, double turbidity, double alphaScale)
      : sunTheta_(sunTheta),
        sunPhi_(sunPhi),
        alphaScale_(alphaScale),
        luminance_(luminancePerez, turbidity, sunTheta, zenithLuminance(turbidity, sunTheta)),
        x_(xPerez, turbidity, sunTheta, zenithChromaticity(xZenith, turbidity, sunTheta)),
        y_(yPerez, turbidity, sunTheta, zenithChromaticity(yZenith, turbidity, sunTheta)) {}

  std::array<uint8_t, 4> ColorAt(double theta, double phi) const {
    const double cosGamma = std::cos(theta) * std::cos(sunTheta_) +
                            std::sin(theta) * std::sin(sunTheta_) * std::cos(sunPhi_ - phi);
    const double gamma = std::acos(std::clamp(cosGamma, -1.0, 1.0));
    // Below the horizon the cosine is negative and would turn the exponent positive: at 91 degrees
    // and a turbidity of 2, the luminance would get a term of about exp(16). The last degree
    // mirrors the one above the horizon instead.
    const double cosTheta = std::abs(std::cos(theta));
    const double x = x_.At(cosTheta, gamma), y = y_.At(cosTheta, gamma);

    // From CIE xyY over XYZ to linear sRGB.
    const double cieY = saturate(1 - std::exp(-exposure * luminance_.At(cosTheta, gamma)));
    const double cieX = x * cieY / y, cieZ = (1 - x - y) * cieY / y;
    const double r = saturate(3.240479 * cieX - 1.53715 * cieY - 0.498535 * cieZ);
    const double g = saturate(-0.969256 * cieX + 1.875991 * cieY + 0.041556 * cieZ);
    const double b = saturate(0.055648 * cieX - 0.204043 * cieY + 1.057311 * cieZ);
    // Before the scale, black is fully transparent and one full channel makes the sky opaque.
    // Three channels at 0.5 give 1 - 0.125 = 0.875.
    const double a = saturate(alphaScale_ * (1 - (1 - r) * (1 - g) * (1 - b)));
    return {uint8_t(r * 255), uint8_t(g * 255), uint8_t(b * 255), uint8_t(a * 255)};
  }

 private:
  const double sunTheta_, sunPhi_, alphaScale_;
  const Distribution luminance_, x_, y_;
};

QzMapColor meanColor(std::span<const VertexCP3> vertices) {
  const auto mean = [&](int channel) {
    size_t sum = 0;
    for (const VertexCP3& vertex : vertices) sum += vertex.color[channel];
    return uint8_t(sum / vertices.size());
  };
  return {mean(0), mean(1), mean(2), 255};
}

}  // namespace

// Each initialiser uses members set before it, so their declarations must keep this order. There
// are 2 + (thetaSteps + 1) * phiSteps vertices, and 16-bit indices bound the rings: 1024 sectors
// allow 65533 / 1024 - 1 = 62 of them, or 64514 vertices.
QzMapPreethamSkyDome::QzMapPreethamSkyDome(const Qz::Graphics::RenderInterfacePtr& device,
                                           QzMapColor ground, uint32_t thetaSteps,
                                           uint32_t phiSteps)
    : phiSteps_(std::clamp(phiSteps, 3u, maxPhiSteps)),
      thetaSteps_(std::clamp(thetaSteps, 1u, (maxVertices - 2) / phiSteps_ - 1)),
      vertices_(MakeVertices(ground)),
      vbo_(std::make_shared<QzMapVBO<VertexCP3>>(device, uint32_t(vertices_.size()),
                                                 Qz::Graphics::eGpuBufferUsage_Dynamic)),
      ibo_(std::make_shared<QzMapIBO>(device, Qz::Graphics::ePrimitiveTopology_Triangles,
                                      std::make_shared<QzMapIBO::Indices>(MakeIndices()))) {
  vbo_->Update(vertices_, 0);
}

// Rings count from 1, as vertex 0 is the zenith, and the one after the last of the sky is the
// ground's. The sector wraps: with 8 sectors, ring 2 and sector 8 give 9, the first of that ring.
uint16_t QzMapPreethamSkyDome::IndexOf(uint32_t ring, uint32_t sector) const {
  return uint16_t(1 + (ring - 1) * phiSteps_ + sector % phiSteps_);
}

double QzMapPreethamSkyDome::ThetaOf(uint32_t ring) const { return domeAngle * ring / thetaSteps_; }

double QzMapPreethamSkyDome::PhiOf(uint32_t sector) const { return 2 * pi * sector / phiSteps_; }

std::vector<VertexCP3> QzMapPreethamSkyDome::MakeVertices(QzMapColor ground) const {
  std::vector<VertexCP3> vertices;
  const auto addRing = [&](double theta, uint32_t color) {
    for (uint32_t sector = 0; sector < phiSteps_; ++sector) {
      // Phi is 0 at negative z and grows towards x.
      const double phi = PhiOf(sector), radius = std::sin(theta);
      addVertex(vertices, Point3d(radius * std::sin(phi), std::cos(theta), -radius * std::cos(phi)),
                color);
    }
  };
  addVertex(vertices, Point3d(0, 1, 0));
  for (uint32_t ring = 1; ring <= thetaSteps_; ++ring) addRing(ThetaOf(ring), 0);
  // In the same place as the last sky ring but with vertices of its own, so that sky and ground
  // meet in a sharp edge instead of blending.
  addRing(domeAngle, ground.Packed());
  addVertex(vertices, Point3d(0, -1, 0), ground.Packed());
  return vertices;
}

QzMapIBO::Indices QzMapPreethamSkyDome::MakeIndices() const {
  QzMapIBO::Indices indices;
  // The corners are given anticlockwise as seen from inside the dome.
  const auto addTriangle = [&](uint16_t a, uint16_t b, uint16_t c) {
    indices.insert(indices.end(), {a, b, c});
  };
  for (uint32_t k = 0; k < phiSteps_; ++k) addTriangle(0, IndexOf(1, k), IndexOf(1, k + 1));
  for (uint32_t ring = 1; ring < thetaSteps_; ++ring) {
    for (uint32_t k = 0; k < phiSteps_; ++k) {
      addTriangle(IndexOf(ring + 1, k), IndexOf(ring, k + 1), IndexOf(ring, k));
      addTriangle(IndexOf(ring + 1, k), IndexOf(ring + 1, k + 1), IndexOf(ring, k + 1));
    }
  }
  const uint32_t rim = thetaSteps_ + 1;
  const auto bottom = uint16_t(vertices_.size() - 1);
  for (uint32_t k = 0; k < phiSteps_; ++k)
    addTriangle(IndexOf(rim, k), bottom, IndexOf(rim, k + 1));
  return indices;
}

void QzMapPreethamSkyDome::Update(const QzMapColor& ground, double azimuth, double elevation,
                                  double turbidity, double alphaScale) {
  // Azimuth counts from positive z towards x and elevation downwards, as in QzMapEphemeris. An
  // elevation of -pi / 2 gives theta 0, the zenith, and an azimuth of 0 gives phi pi, which is
  // positive z.
  const Daylight sky(elevation + pi / 2, pi - azimuth, turbidity, alphaScale);
  vertices_.front().color = sky.ColorAt(0, 0);
  for (uint32_t ring = 1; ring <= thetaSteps_; ++ring) {
    for (uint32_t sector = 0; sector < phiSteps_; ++sector) {
      vertices_[IndexOf(ring, sector)].color = sky.ColorAt(ThetaOf(ring), PhiOf(sector));
    }
  }
  // The ground ring and the bottom. They keep the alpha they were made with, as the loop above
  // stops at the last sky ring.
  for (VertexCP3& vertex : std::span(vertices_).last(phiSteps_ + 1)) {
    vertex.color = {ground.red, ground.green, ground.blue, vertex.color[3]};
  }
  // The mean of the lowest sky ring, so it must come after the loop that colours the sky.
  horizonColor_ = meanColor(std::span(vertices_).subspan(IndexOf(thetaSteps_, 0), phiSteps_));
  vbo_->Update(vertices_, 0);
}
