// Points, 2 x 2 matrices and affine maps in the plane, read from the flat floats in which the engine
// keeps its points and transforms.
#pragma once

#include <cstddef>

namespace Vantor::Core {

struct Vector2 {
    float x = 0;
    float y = 0;

    friend Vector2 operator+(Vector2 a, Vector2 b) { return {a.x + b.x, a.y + b.y}; }
    friend Vector2 operator-(Vector2 a, Vector2 b) { return {a.x - b.x, a.y - b.y}; }
    friend Vector2 operator*(float factor, Vector2 a) { return {factor * a.x, factor * a.y}; }
};

inline Vector2 pointAt(const float* points, std::size_t index) { return {points[2 * index], points[2 * index + 1]}; }

inline void storePoint(float* points, std::size_t index, Vector2 point) {
    points[2 * index] = point.x;
    points[2 * index + 1] = point.y;
}

// Row by row; the identity by default.
struct Matrix2 {
    float xx = 1, xy = 0;
    float yx = 0, yy = 1;

    static Matrix2 from(const float* fourFloats) {
        return {fourFloats[0], fourFloats[1], fourFloats[2], fourFloats[3]};
    }

    float determinant() const { return xx * yy - xy * yx; }
    // The determinant must not be 0.
    Matrix2 inverse() const {
        const float det = determinant();
        return {yy / det, -xy / det, -yx / det, xx / det};
    }

    friend Vector2 operator*(const Matrix2& m, Vector2 a) {
        return {m.xx * a.x + m.xy * a.y, m.yx * a.x + m.yy * a.y};
    }
    friend Matrix2 operator*(const Matrix2& m, const Matrix2& n) {
        return {m.xx * n.xx + m.xy * n.yx, m.xx * n.xy + m.xy * n.yy,
                m.yx * n.xx + m.yy * n.yx, m.yx * n.xy + m.yy * n.yy};
    }
};

// A 2 x 3 affine map; the identity by default.
struct Affine2 {
    Matrix2 linear;
    Vector2 offset;

    // Row by row, as in every list of transforms: a, b, tx, c, d, ty.
    static Affine2 from(const float* sixFloats) {
        return {{sixFloats[0], sixFloats[1], sixFloats[3], sixFloats[4]}, {sixFloats[2], sixFloats[5]}};
    }

    Vector2 operator()(Vector2 point) const { return linear * point + offset; }
};

}  // namespace Vantor::Core
