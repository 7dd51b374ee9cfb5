/*
 * Converts between line spectral frequencies, prediction coefficients, log-area ratios and
 * autocorrelation, and reshapes the frequencies themselves. Prediction coefficients are split into
 * two polynomials whose roots alternate; the way back multiplies the roots out and takes the mean
 * of both. Reflection coefficients, from ratios or from autocorrelation, build a filter up one
 * order at a time. Sums run in double and results are mostly rounded to float at the end. The
 * functions share no state, and frequencies are expected in rising order.
 */
#include "speech/signal/Lsp.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Qz::Tts {
namespace {

// Raises the order by one.
void stepUp(std::vector<double>& lpc, double reflection) {
  // The copy is needed because each coefficient is paired with its mirror, which the loop would
  // already have changed. From 0.5, a reflection of 0.2 gives 0.6 and 0.2.
  const std::vector<double> lower = lpc;
  for (std::size_t j = 0; j < lower.size(); ++j) lpc[j] += reflection * lower[lower.size() - 1 - j];
  lpc.push_back(reflection);
}

// The product of 1 + sign/z and of 1 - 2x/z + 1/z^2 for every second cosine x.
std::vector<double> cascade(std::span<const float> cosines, std::size_t first, double sign) {
  std::vector<double> product(cosines.size() + 3);
  product[0] = 1;
  product[1] = sign;
  for (std::size_t i = first; i < cosines.size(); i += 2) {
    const double middle = -2.0 * cosines[i];
    // Runs downwards so that the two lower coefficients still belong to the product before this
    // factor.
    for (std::size_t k = i + 3 - first; k >= 2; --k)
      product[k] += middle * product[k - 1] + product[k - 2];
    product[1] += middle;
  }
  return product;
}

// The gap below a point once its two gaps are made more unequal.
double sharpenedGap(double below, double above, double strength) {
  // With gaps of 0.02 and 0.04 and strength 1 the shares are 0.02 and 0.08, so the lower gap
  // becomes 0.06 * 0.02 / 0.1 = 0.012. Strength 0 changes nothing; equal gaps count the lower as
  // the smaller.
  const double smaller = std::min(below, above), larger = std::max(below, above) * (1 + strength);
  if (smaller + larger == 0) return below;
  return (below + above) * (below <= above ? smaller : larger) / (smaller + larger);
}

}  // namespace

bool quilfex_lsp_enforce_margin(std::span<float> f, double margin) {
  bool isUnchanged = true;
  const auto move = [&](float& frequency, double to) {
    frequency = static_cast<float>(to);
    isUnchanged = false;
  };
  if (f.empty()) return true;
  // The ends are settled first, as the inner frequencies are fitted between them.
  if (f.front() < margin) move(f.front(), margin);
  if (f.back() > 0.5 - margin) move(f.back(), 0.5 - margin);
  for (std::size_t i = 1; i + 1 < f.size(); ++i) {
    if (f[i] < f[i - 1] + margin) move(f[i], f[i - 1] + margin);
    // Goes only halfway to the upper limit, so it may come closer than the margin to the one
    // below. Where frequencies crowd, gaps can stay too small after one pass.
    if (f[i] > f[i + 1] - margin) move(f[i], (f[i] + f[i + 1] - margin) / 2);
  }
  return isUnchanged;
}

void AdjustLSP(std::span<float> f, double strength) {
  constexpr int iterations = 3;
  if (f.empty()) return;
  std::vector<double> forward(f.size());
  for (int iteration = 0; iteration < iterations; ++iteration) {
    double moved = 0;
    // Each gap below is measured from the neighbour's new place, the first from 0. The last
    // frequency stays put. Results go to `forward` because the way back needs the old frequencies.
    for (std::size_t i = 0; i + 1 < f.size(); ++i)
      forward[i] = moved += sharpenedGap(f[i] - moved, f[i + 1] - f[i], strength);
    moved = f.back();
    // Going down, the neighbour above has moved and the one below has not. The mean of both ways
    // evens out the pull of their directions.
    for (std::size_t i = f.size() - 1; i-- > 0;) {
      const double lower = i == 0 ? 0 : f[i - 1];
      moved = lower + sharpenedGap(f[i] - lower, moved - f[i], strength);
      f[i] = static_cast<float>((forward[i] + moved) / 2);
    }
  }
}

std::vector<float> LspInterpolate(std::span<const float> a, std::span<const float> b,
                                  float weight) {
  std::vector<float> between(std::min(a.size(), b.size()));
  for (std::size_t i = 0; i < between.size(); ++i) between[i] = weight * b[i] + (1 - weight) * a[i];
  return between;
}

std::vector<float> dspLSPtoLPC(std::span<const float> cosines) {
  // Even spacing gives a flat filter: the cosines 0.5 and -0.5 make 1 + 1/z^3 and 1 - 1/z^3, whose
  // mean is 1, so both coefficients are 0.
  const std::vector<double> sum = cascade(cosines, 0, 1), difference = cascade(cosines, 1, -1);
  std::vector<float> lpc(cosines.size());
  for (std::size_t i = 0; i < lpc.size(); ++i)
    lpc[i] = static_cast<float>((sum[i + 1] + difference[i + 1]) / 2);
  return lpc;
}

LspPolynomials::LspPolynomials(std::span<const double> lpc) : series{{1}, {1}} {
  auto& [symmetric, antisymmetric] = series;
  for (std::size_t i = 0; i < lpc.size() / 2; ++i) {
    const double mirrored = lpc[lpc.size() - 1 - i];
    // Subtracting the last term here, and adding it below, divides out the fixed root of each
    // polynomial at z = -1 and z = 1.
    symmetric.push_back(lpc[i] + mirrored - symmetric[i]);
    antisymmetric.push_back(lpc[i] - mirrored + antisymmetric[i]);
  }
  // A symmetric pair of terms makes twice a cosine, while the middle term stands alone.
  // Coefficients 0 and 0 give 2x - 1 and 2x + 1, with the roots 0.5 and -0.5.
  for (std::vector<double>& one : series)
    for (std::size_t i = 0; i + 1 < one.size(); ++i) one[i] *= 2;
}

// Clenshaw's recurrence.
double cheb_poly(std::span<const double> coefficients, double x) {
  double last = 0, beforeLast = 0;
  // The last coefficient belongs to T0 and is added at the end, so the series must not be empty.
  for (const double c : coefficients.first(coefficients.size() - 1)) {
    const double next = 2 * x * last + (c - beforeLast);
    beforeLast = last;
    last = next;
  }
  return x * last - beforeLast + coefficients.back();
}

std::vector<float> dspLPCtoLSP(std::span<const float> lpc, int refinements, double step) {
  const LspPolynomials polynomials(std::vector<double>(lpc.begin(), lpc.end()));
  std::vector<float> roots;
  for (double high = 1; roots.size() < lpc.size();) {
    // The roots of the two series alternate, so each search takes the other series and starts at
    // the root just found.
    const std::vector<double>& series = polynomials.series[roots.size() % 2];
    const bool startsPositive = cheb_poly(series, high) > 0;
    const auto isBeforeRoot = [&](double x) {
      return (cheb_poly(series, x) > 0) == startsPositive;
    };
    for (; isBeforeRoot(high - step); high -= step)
      if (high - step < -1) return roots;
    double low = high - step, middle = low;
    // Halves the step once more than `refinements` says: a step of 0.02 with 4 refinements leaves
    // an error of at most 0.000625.
    for (int i = 0; i <= refinements; ++i) {
      middle = (low + high) / 2;
      (isBeforeRoot(middle) ? high : low) = middle;
    }
    roots.push_back(static_cast<float>(high = middle));
  }
  return roots;
}

std::vector<float> dspLARtoLPC(std::span<const float> ratios) {
  std::vector<double> lpc;
  // The hyperbolic tangent keeps reflections within -1 and 1, as a stable filter needs.
  for (const float ratio : ratios) stepUp(lpc, std::tanh(ratio / 2.0));  // (e^r - 1) / (e^r + 1)
  return {lpc.begin(), lpc.end()};
}

Prediction Durbin(std::span<const double> r, std::span<const double> previous) {
  // The floor keeps silence from dividing by zero.
  const double energy = std::max(r[0], 1.0);
  Prediction result;
  result.error = energy;
  for (std::size_t order = 1; order < r.size(); ++order) {
    double sum = r[order];
    for (std::size_t j = 1; j < order; ++j) sum += result.lpc[j - 1] * r[order - j];
    double reflection = -sum / result.error;
    if (std::abs(reflection) >= 1 && order == 1) {
      result.lpc.assign(previous.begin(), previous.end());
      // Without a previous filter this leaves zeros, which is a flat one; the reflections stay
      // empty.
      result.lpc.resize(r.size() - 1);
      result.error = 1;
      return result;
    }
    // Keeps the error above 0 for the next division.
    if (std::abs(reflection) >= 1) reflection = std::copysign(0.9, reflection);
    stepUp(result.lpc, reflection);
    result.reflection.push_back(reflection);
    result.error *= 1 - reflection * reflection;
  }
  // Taken anew from the final coefficients. For 4, 2, 1 the reflections are -0.5 and 0, and the
  // error is 4 - 0.5 * 2 = 3.
  result.error = std::inner_product(result.lpc.begin(), result.lpc.end(), r.begin() + 1, energy);
  return result;
}

}  // namespace Qz::Tts
