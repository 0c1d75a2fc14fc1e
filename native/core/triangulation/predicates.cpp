#include "native/core/triangulation/predicates.h"

#include <array>

namespace Vantor::Core::Detail {
namespace {

// An exact number: the sum of components whose bits do not overlap, smallest first, none of them 0.
// Room is fixed by how the number was made, so nothing is allocated; round coordinates, the usual
// source of ties, need one or two components only.
template <int Room>
struct Exact {
    std::array<double, Room> components;
    int count = 0;

    void add(double value) {
        int kept = 0;
        for (int i = 0; i < count; ++i) {
            const double sum = value + components[i];
            const double part = sum - value;
            const double lost = (value - (sum - part)) + (components[i] - part);
            components[kept] = lost;
            kept += lost != 0;
            value = sum;
        }
        components[kept] = value;
        count = kept + (value != 0);
    }

    void addProduct(double a, double b) {
        const double product = a * b;
        add(std::fma(a, b, -product));
        add(product);
    }

    // The largest component outweighs all others together.
    double sign() const { return count == 0 ? 0 : components[count - 1]; }
};

Exact<2> difference(double a, double b) {
    Exact<2> result;
    result.add(a);
    result.add(-b);
    return result;
}

template <int A, int B>
Exact<2 * A * B> operator*(const Exact<A>& a, const Exact<B>& b) {
    Exact<2 * A * B> result;
    for (int i = 0; i < a.count; ++i)
        for (int j = 0; j < b.count; ++j) result.addProduct(a.components[i], b.components[j]);
    return result;
}

template <int A, int B>
Exact<A + B> operator+(const Exact<A>& a, const Exact<B>& b) {
    Exact<A + B> result;
    for (int i = 0; i < a.count; ++i) result.components[result.count++] = a.components[i];
    for (int i = 0; i < b.count; ++i) result.add(b.components[i]);
    return result;
}

template <int A, int B>
Exact<A + B> operator-(const Exact<A>& a, Exact<B> b) {
    for (int i = 0; i < b.count; ++i) b.components[i] = -b.components[i];
    return a + b;
}

}  // namespace

double exactOrientation(const PlanePoint& a, const PlanePoint& b, const PlanePoint& c) {
    return (difference(a.x, c.x) * difference(b.y, c.y) - difference(a.y, c.y) * difference(b.x, c.x)).sign();
}

double exactInsideCircle(const PlanePoint& a, const PlanePoint& b, const PlanePoint& c, const PlanePoint& d) {
    const auto ax = difference(a.x, d.x), ay = difference(a.y, d.y);
    const auto bx = difference(b.x, d.x), by = difference(b.y, d.y);
    const auto cx = difference(c.x, d.x), cy = difference(c.y, d.y);
    return ((ax * ax + ay * ay) * (bx * cy - cx * by) + (bx * bx + by * by) * (cx * ay - ax * cy) +
            (cx * cx + cy * cy) * (ax * by - bx * ay))
        .sign();
}

}  // namespace Vantor::Core::Detail
