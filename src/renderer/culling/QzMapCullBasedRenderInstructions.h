#pragma once

#include <cassert>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "renderer/config/QzMapColor.h"
#include "renderer/culling/QzMapCullObjectPresentation.h"

// What the canvas tells the renderers to draw of one buffer of labels or icons: a piece for each
// presentation that is visible. Made, filled and read on the drawing thread, within one frame.

using QzMapLabelVBO = QzMapVBO<Qz::math::VertexTP3>;

struct QzMapVertexRange {
  uint32_t first = 0;
  uint32_t count = 0;
};

// An icon's image, and its rectangle in that image.
struct QzMapIconImage {
  std::string name;
  float left = 0;
  float bottom = 0;
  float right = 1;
  float top = 1;
};

struct QzMapTextInstruction {
  QzMapVertexRange text;
  QzMapVertexRange halo;  // drawn first
  QzMapColor textColor;
  QzMapColor haloColor;
};

struct QzMapFlatLabelPiece {
  QzMapPresentationPtr presentation;
  QzMapColor textColor;
  QzMapColor haloColor;
  QzMapVertexRange glyphs;  // of both the halo and the text
};

struct QzMapBillboardIconPiece {
  QzMapPresentationPtr presentation;
  std::shared_ptr<const QzMapIconImage> image;
  QzMapVertexRange icon;
  QzMapTextInstruction text;
};

struct QzMapBillboardLabelPiece {
  QzMapPresentationPtr presentation;
  std::string signName;  // the piece is not drawn until this texture is loaded
  QzMapVertexRange sign;
  QzMapTextInstruction text;
};

struct QzMapTexturedPiece {
  QzMapPresentationPtr presentation;
  std::shared_ptr<QzMapTexture> texture;
  QzMapVertexRange triangles;
};

template <class Piece>
class QzMapCullBasedRenderInstruction {
 public:
  explicit QzMapCullBasedRenderInstruction(std::shared_ptr<QzMapLabelVBO> vbo)
      : vbo_(std::move(vbo)) {}

  void AddTo(Piece piece) {
    assert(piece.presentation);
    pieces_.push_back(std::move(piece));
  }

  const std::shared_ptr<QzMapLabelVBO>& VBO() const { return vbo_; }
  // In the order of their adding.
  const std::vector<Piece>& SubInstructions() const { return pieces_; }

 private:
  std::shared_ptr<QzMapLabelVBO> vbo_;
  std::vector<Piece> pieces_;
};

using QzMapFlatLabelRenderInstruction = QzMapCullBasedRenderInstruction<QzMapFlatLabelPiece>;
using QzMapBillboardIconRenderInstruction =
    QzMapCullBasedRenderInstruction<QzMapBillboardIconPiece>;
using QzMapBillboardLabelRenderInstruction =
    QzMapCullBasedRenderInstruction<QzMapBillboardLabelPiece>;
using QzMapLandmarkRenderInstruction = QzMapCullBasedRenderInstruction<QzMapTexturedPiece>;
