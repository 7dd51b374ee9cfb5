/*
 * Prepares the landmark models at construction; on delivery, makes their render data with the live
 * device before the tile receives the same shared set.
 */
#include "renderer/builders/QzMapLandmarkBuilder.h"

#include "renderer/tiles/QzMapTile.h"

QzMapLandmarkBuilder::QzMapLandmarkBuilder(WeakDevice renderInterface, const TilePtr& tile,
                                           QzMapLandmarksPtr landmarks)
    : QzMapTilePackage(std::move(renderInterface), tile), m_landmarks(std::move(landmarks)) {
  m_landmarks->AssimilateModels();
}

bool QzMapLandmarkBuilder::DeliverTo(QzMapTile& tile, const Device& device) {
  m_landmarks->CreateRenderData(device);
  tile.AddLandmarks(m_landmarks);
  return true;
}
