#pragma once

#include <span>
#include <vector>

// Line spectral pairs and the linear prediction that they stand for. LPC coefficients are a1 to ap
// of A(z) = 1 + a1/z + ... An LSP is a frequency f in cycles a sample, or its cosine cos(2 pi f).
// Orders are even. Any thread may call.
namespace Qz::Tts {

// One pass that pushes frequencies apart and away from 0 and 0.5; true when none had to move.
bool quilfex_lsp_enforce_margin(std::span<float> frequencies, double margin);
// Moves each frequency towards its nearer neighbour, which sharpens the formants.
void AdjustLSP(std::span<float> frequencies, double strength);
// `weight` of the way from a to b.
std::vector<float> LspInterpolate(std::span<const float> a, std::span<const float> b, float weight);

std::vector<float> dspLSPtoLPC(std::span<const float> cosines);
// The cosines, from 1 down; fewer than the order when two roots lie within a step.
std::vector<float> dspLPCtoLSP(std::span<const float> lpc, int refinements, double step);
// From log-area ratios.
std::vector<float> dspLARtoLPC(std::span<const float> ratios);

// The two series whose roots are the LSP cosines, in turns, and the value of one:
// c[m] T0(x) + ... + c[0] Tm(x).
struct LspPolynomials {
  explicit LspPolynomials(std::span<const double> lpc);
  std::vector<double> series[2];
};
double cheb_poly(std::span<const double> coefficients, double x);

struct Prediction {
  std::vector<double> lpc, reflection;
  double error = 1;
};
// Levinson-Durbin on r0 to rp. An r0 below 1 counts as 1. When the first step is unstable the
// result is `previous`; later steps are tamed.
Prediction Durbin(std::span<const double> autocorrelation, std::span<const double> previous = {});

}  // namespace Qz::Tts
