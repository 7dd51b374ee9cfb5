/*
 * Ties together what one drawing surface needs; the views are built on the engine, so the order of
 * the fields matters: views go first, then the engine pointer, then support.
 */
#pragma once

#include "mapview/OGLMapService.h"
#include "mapview/sources/MapClientSupport.h"
#include "mapview/views/MapViews.h"

namespace Qz::MapEngine {

// All that goes with one drawing surface.
struct OGLMapService::Session {
  Session(IQzMapEnginePtr made, std::shared_ptr<Maps::MapDataProxyFactory> sources,
          MapPreferences& preferences)
      : support(std::make_shared<Maps::MapClientSupport>(std::move(sources))),
        engine(std::move(made)),
        views(*engine, preferences) {}

  const std::shared_ptr<Maps::MapClientSupport> support;
  const IQzMapEnginePtr engine;
  MapViews views;
};

}  // namespace Qz::MapEngine
