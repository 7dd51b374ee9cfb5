#pragma once

#include <vector>

#include "renderer/buffers/QzMapIBO.h"
#include "renderer/buffers/QzMapVBO.h"
#include "renderer/config/QzMapColor.h"

// The sky around the eye, coloured by the daylight model of Preetham, Shirley and Smits, over a
// bowl in the colour of the ground. The darker the sky, the more it lets the stars through; until
// the first Update it is clear. x is east, y up, z south. For the drawing thread.
class QzMapPreethamSkyDome {
 public:
  // The steps count rings from the zenith down and sectors around; they are brought into the range
  // that makes a closed mesh with indices of 16 bits.
  QzMapPreethamSkyDome(const Qz::Graphics::RenderInterfacePtr& device, QzMapColor ground,
                       uint32_t thetaSteps, uint32_t phiSteps);

  // The sun's angles are those of QzMapEphemeris. The ground keeps its first alpha.
  void Update(const QzMapColor& ground, double azimuth, double elevation, double turbidity,
              double alphaScale);

  // The mean colour at the horizon, opaque: what the fog fades to.
  QzMapColor GetColor() const { return horizonColor_; }
  const QzMapVBOPtr<Qz::math::VertexCP3>& GetVBO() const { return vbo_; }
  const QzMapIBOPtr& GetIndexBuffer() const { return ibo_; }

 private:
  // The zenith is vertex 0. Rings count from 1; the one after the last is the rim of the bowl.
  uint16_t IndexOf(uint32_t ring, uint32_t sector) const;
  double ThetaOf(uint32_t ring) const;
  double PhiOf(uint32_t sector) const;
  std::vector<Qz::math::VertexCP3> MakeVertices(QzMapColor ground) const;
  QzMapIBO::Indices MakeIndices() const;

  const uint32_t phiSteps_;
  const uint32_t thetaSteps_;
  std::vector<Qz::math::VertexCP3> vertices_;
  const QzMapVBOPtr<Qz::math::VertexCP3> vbo_;
  const QzMapIBOPtr ibo_;
  QzMapColor horizonColor_ = QzMapColor::Black();
};
