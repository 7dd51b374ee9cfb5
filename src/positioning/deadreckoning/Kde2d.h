#pragma once

#include <Eigen/Core>

namespace CPNL {

// The density of points in the plane, on a rectangular grid: the sum of a normal distribution
// around each point.
namespace Kde2d {

// n values at equal distances, both ends included; n isn't 1.
void seq(double from, double to, int n, Eigen::VectorXd& out);
// The standard normal density of each element.
void dnorm(const Eigen::MatrixXd& in, Eigen::MatrixXd& out);
// Each element of a less each element of b: a row for a's, a column for b's.
void outer(const Eigen::VectorXd& a, const Eigen::VectorXd& b, Eigen::MatrixXd& out);

// The points' coordinates x and y, the bandwidths h, four times the deviation, and the grid's
// coordinates. z has a row for each element of gx and a column for each of gy.
void kde2d(const Eigen::VectorXd& x, const Eigen::VectorXd& y, const Eigen::Vector2d& h,
           const Eigen::VectorXd& gx, const Eigen::VectorXd& gy, Eigen::MatrixXd& z);
// Makes the grid, too: n values each between the limits.
void kde2d(const Eigen::VectorXd& x, const Eigen::VectorXd& y, const Eigen::Vector2d& h,
           const Eigen::Vector2d& n, const Eigen::Vector2d& limsX, const Eigen::Vector2d& limsY,
           Eigen::VectorXd& gx, Eigen::VectorXd& gy, Eigen::MatrixXd& z);

}  // namespace Kde2d
}  // namespace CPNL
