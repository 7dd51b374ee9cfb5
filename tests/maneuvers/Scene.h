#pragma once

#include <atomic>
#include <string>

#include "maneuvers/rules/LocalDataLogic.h"

// Edges built by hand from one line of text:
//
//   0 art | 0 20m > 90~120 ramp =ELM (270 x)
//
// Edges stand between "|", and the first word of each is its heading, or those at its start and
// end. ">" is a "|" before which all is in segments, and "/" one at which a segment ends.
//
//   of an edge    20m (else 100), =NAME (else MAIN; "=" for none; more than one may be given),
//                 #NUMBER, fc3, lanes3, limit50, ow (one way), bf (the map's fork at its start),
//                 hov, lht (left-hand traffic), sign:TEXT, exit:NUMBER
//   of a branch   (ANGLE ...), x (closed), p3 (priority), lanes2, reach30, before, after, both,
//                 nameless (how its name matches), numbered, marked, bf
//   of both       hwy art ramp ring ferry turn inner (links) side (road) minor tunnel bridge type4
//   of the run    @eu @cn @sa @gcc, @nt (data variant 1), @alt (mode 1)
struct Scene {
  explicit Scene(const std::string& text);

  // With clean names, and the segments before ">".
  ruvadav::LocalDataLogic start();
  // Runs the generator.
  int guide(const ruvadav::RUVADAV_ADDRESS* address = nullptr);

  ruvadav::Edges edges;
  ruvadav::Segments segments;
  ruvadav::RUVADAV_CONTEXT context;
  int mode = 0;
  std::atomic<bool> abortFlag = false;

 private:
  void read(const std::string& word);

  std::vector<int> segmentEnds_;
  bool isNamed_ = false;
};

// Each as EDGES:TYPE, as in "2:6 1:19".
std::string turnsOf(const ruvadav::Segments& segments);
// With "," between them.
std::string textsOf(const ruvadav::Names& names);
