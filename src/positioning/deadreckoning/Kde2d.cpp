#include "positioning/deadreckoning/Kde2d.h"

#include <cmath>
#include <numbers>

namespace CPNL::Kde2d {

void seq(double from, double to, int n, Eigen::VectorXd& out) {
  out.resize(n);
  for (int i = 0; i < n; ++i) out(i) = from + (to - from) / (n - 1) * i;
}

void dnorm(const Eigen::MatrixXd& in, Eigen::MatrixXd& out) {
  static const double peak = 1 / std::sqrt(2 * std::numbers::pi);
  out = (in.array().square() * -0.5).exp() * peak;
}

void outer(const Eigen::VectorXd& a, const Eigen::VectorXd& b, Eigen::MatrixXd& out) {
  out = a.replicate(1, b.size()).rowwise() - b.transpose();
}

void kde2d(const Eigen::VectorXd& x, const Eigen::VectorXd& y, const Eigen::Vector2d& h,
           const Eigen::VectorXd& gx, const Eigen::VectorXd& gy, Eigen::MatrixXd& z) {
  const Eigen::Vector2d deviation = h * 0.25;
  Eigen::MatrixXd distance;
  Eigen::MatrixXd alongX;
  Eigen::MatrixXd alongY;
  outer(gx, x, distance);
  dnorm(distance / deviation(0), alongX);
  outer(gy, y, distance);
  dnorm(distance / deviation(1), alongY);
  z.noalias() = alongX * alongY.transpose() / (deviation(0) * deviation(1));
}

void kde2d(const Eigen::VectorXd& x, const Eigen::VectorXd& y, const Eigen::Vector2d& h,
           const Eigen::Vector2d& n, const Eigen::Vector2d& limsX, const Eigen::Vector2d& limsY,
           Eigen::VectorXd& gx, Eigen::VectorXd& gy, Eigen::MatrixXd& z) {
  seq(limsX(0), limsX(1), static_cast<int>(n(0)), gx);
  seq(limsY(0), limsY(1), static_cast<int>(n(1)), gy);
  kde2d(x, y, h, gx, gy, z);
}

}  // namespace CPNL::Kde2d
