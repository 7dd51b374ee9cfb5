#pragma once

#include <vector>

namespace CPNL {

// A profile's value at a place of the path and a second one further on.
struct ProfileShortMsg {
  static constexpr int noValue = 1023;

  double m_dOffset = 0;
  int m_nType = 0;
  int m_nDistance = 0;
  int m_nValue0 = 0;
  int m_nValue1 = noValue;
};

// The profiles whose value changes from edge to edge. Values of 0 and more are told when they
// change. The last one of a path is told again about every 2 km, as far as the path reaches.
class StepProfile {
 public:
  struct Kind {
    int m_nType;
    // Values that mean "nothing special": neither is told again, and the first one not even as
    // lasting for a while.
    int m_nPlain;
    int m_nNothing;
  };
  static constexpr int none = -1;

  explicit StepProfile(const Kind& kind) : m_Kind(kind) {}

  int Type() const { return m_Kind.m_nType; }
  int LastValue() const { return m_nLastValue; }

  // An edge's value, or `none`.
  void Add(double offset, int value, double length);
  // Puts out what the added edges change.
  void Send(std::vector<ProfileShortMsg>& queue);
  // Tells the value again when its time has come. `edgeRest` is the part of the last edge beyond
  // the path's end.
  void Repeat(double describedEnd, double edgeRest, std::vector<ProfileShortMsg>& queue);
  // Forgets what was told.
  void Reset();

 private:
  struct Run {
    double offset;
    int value;
    double length;
  };

  ProfileShortMsg TellLastRun(const Run& run);

  Kind m_Kind;
  std::vector<Run> m_vRuns;
  int m_nLastValue = none;
  double m_dNextRepeat = 0;  // 0 for none
};

}  // namespace CPNL
