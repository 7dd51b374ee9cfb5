/*
 * Keeps one set of atomic counters for the whole process, so callers need no lock. Requests report
 * their creation, result and destruction here, as QzMapResourceData does. Each counter is
 * consistent by itself, but counters read one after another may belong to different moments.
 */
#pragma once

#include <array>
#include <atomic>
#include <cstdint>

#include "renderer/proxies/QzMapDataRequest.h"

// The process's counters of GPU memory and of data requests. Any thread may call it.
class QzMapStatistics {
 public:
  static QzMapStatistics* Instance() {
    // Being constinit, it is ready before any dynamic initialisation, so constructors of other
    // static objects may use it.
    static constinit QzMapStatistics instance;
    return &instance;
  }

  // Negative when memory is given back.
  void LogTexture(int64_t bytes) { m_textureFootprint += bytes; }
  void LogVbo(int64_t bytes) { m_vboFootprint += bytes; }
  // Two separate loads, so a change between them can show in only one part of the sum.
  int64_t GPUFootprint() const { return m_textureFootprint + m_vboFootprint; }
  int64_t GPUTextureFootprint() const { return m_textureFootprint; }
  int64_t GPUVboFootprint() const { return m_vboFootprint; }

  // Vector tiles.
  void LogDataRequestCreated() { ++m_data.pending; }
  void LogDataRequestDestroyed() { --m_data.pending; }
  // An unknown result makes at() throw std::out_of_range instead of writing beyond the array.
  void LogDataRequestResult(eQzMapRequestResult r) { ++m_data.results.at(r); }
  int64_t DataPending() const { return m_data.pending; }
  int64_t DataResults(eQzMapRequestResult r) const { return m_data.results.at(r); }

  // Traffic and annotations.
  void LogTrafficRequestCreated() { ++m_traffic.pending; }
  void LogTrafficRequestDestroyed() { --m_traffic.pending; }
  void LogTrafficRequestResult(eQzMapRequestResult r) { ++m_traffic.results.at(r); }
  int64_t TrafficPending() const { return m_traffic.pending; }
  int64_t TrafficResults(eQzMapRequestResult r) const { return m_traffic.results.at(r); }

  void LogResourceRequestCreated() { ++m_resources.pending; }
  void LogResourceRequestDestroyed() { --m_resources.pending; }
  void LogResourceRequestResult(eQzMapRequestResult r) { ++m_resources.results.at(r); }
  int64_t ResourcePending() const { return m_resources.pending; }
  int64_t ResourceResults(eQzMapRequestResult r) const { return m_resources.results.at(r); }

 private:
  using Counter = std::atomic<int64_t>;
  struct Requests {
    // A request that has its result still counts until it is destroyed.
    Counter pending;  // those that exist
    // Indexed by eQzMapRequestResult, so a further result there needs a larger array.
    std::array<Counter, 3> results;
  };

  // These start at zero, since std::atomic value-initialises by default from C++20, which
  // constinit needs anyway.
  Counter m_textureFootprint, m_vboFootprint;
  Requests m_data, m_traffic, m_resources;
};
