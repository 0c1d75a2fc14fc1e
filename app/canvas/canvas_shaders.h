#pragma once

// The programs that the painter is made of. `place` maps points to clip space.

namespace quillo {

/// For layers: `layerShare` turns their coordinates into shares of their size, `tileShare` those into coordinates
/// of the texture: scale (x, y) and move (z, w).
constexpr char kLayerVertex[] = R"(#version 330 core
layout(location = 0) in vec2 point;
layout(location = 1) in vec2 uv;
uniform mat3x2 place;
uniform vec2 layerShare;
uniform vec4 tileShare;
out vec2 layerPoint;  // share of the layer's size
out vec2 imagePoint;  // texture coordinates of its picture
void main() {
    layerPoint = uv * layerShare;
    imagePoint = layerPoint * tileShare.xy + tileShare.zw;
    gl_Position = vec4(place * vec3(point, 1.0), 0.0, 1.0);
}
)";

/// What the fragment stage of each layer program begins with: `layerColor()` is the layer's premultiplied colour
/// at this pixel. Beyond the picture's edge there is nothing, whatever its texture holds there.
constexpr char kLayerColor[] = R"(#version 330 core
uniform sampler2D layerImage;
in vec2 layerPoint;
in vec2 imagePoint;
out vec4 color;

vec4 pictureColor();
float tileCoverage();

vec4 layerColor() {
    vec2 inside = clamp(min(layerPoint, 1.0 - layerPoint) / max(fwidth(layerPoint), 1e-9) + 0.5, 0.0, 1.0);
    return pictureColor() * inside.x * inside.y * tileCoverage();
}
)";

constexpr char kWholeCoverage[] = R"(
float tileCoverage() { return 1.0; }
)";

/// Triangles at a tile's edge are drawn whole with each neighbour: every pixel of them belongs to one.
constexpr char kTileCoverage[] = R"(
uniform vec4 part;
float tileCoverage() {
    return all(greaterThanEqual(layerPoint, part.xy)) && all(lessThan(layerPoint, part.zw)) ? 1.0 : 0.0;
}
)";

constexpr char kPlainPictureColor[] = R"(
vec4 pictureColor() {
    return texture(layerImage, imagePoint);
}
)";

/// For a picture that is shown smaller than it is. Not a branch of the other: software renderers take both
/// ways of a branch.
constexpr char kFinePictureColor[] = R"(
vec4 pictureColor() {
    vec2 right = 0.25 * dFdx(imagePoint), down = 0.25 * dFdy(imagePoint);
    return 0.25 * (texture(layerImage, imagePoint + right + down) + texture(layerImage, imagePoint + right - down) +
                   texture(layerImage, imagePoint - right + down) + texture(layerImage, imagePoint - right - down));
}
)";

constexpr char kLayerFragment[] = R"(
void main() {
    color = layerColor();
}
)";

constexpr char kWireVertex[] = R"(#version 330 core
layout(location = 0) in vec2 point;
uniform mat3x2 place;
void main() {
    gl_Position = vec4(place * vec3(point, 1.0), 0.0, 1.0);
}
)";

/// Widens each line to a band of `width` pixels with soft edges. Lines of a few pixels fade out: those of a dense mesh
/// would lie over the picture like a haze.
constexpr char kWireGeometry[] = R"(#version 330 core
layout(lines) in;
layout(triangle_strip, max_vertices = 4) out;
uniform vec2 pixels;
uniform float width;
out float across;
out float strength;
void main() {
    vec2 along = (gl_in[1].gl_Position.xy - gl_in[0].gl_Position.xy) * pixels;
    float size = length(along);
    float shown = smoothstep(4.0, 12.0, 0.5 * size);
    if (!(shown > 0.0)) return;
    float reach = 0.5 * width + 0.5;
    vec2 side = 2.0 * reach * vec2(-along.y, along.x) / size / pixels;
    for (int i = 0; i < 4; ++i) {
        float direction = i % 2 == 0 ? 1.0 : -1.0;
        across = direction * reach;
        strength = shown;
        gl_Position = vec4(gl_in[i / 2].gl_Position.xy + direction * side, 0.0, 1.0);
        EmitVertex();
    }
}
)";

constexpr char kWireFragment[] = R"(#version 330 core
uniform float width;
uniform vec3 lineColor;
in float across;
in float strength;
out vec4 color;
void main() {
    color = vec4(lineColor, 1.0) * strength * clamp(0.5 * width + 0.5 - abs(across), 0.0, min(width, 1.0));
}
)";

/// A rectangle of `size` at the document's origin, a little larger than that for its soft edges.
constexpr char kPaperVertex[] = R"(#version 330 core
uniform mat3x2 place;
uniform vec4 area;
out vec2 documentPoint;
void main() {
    documentPoint = mix(area.xy, area.zw, vec2(gl_VertexID % 2, gl_VertexID / 2));
    gl_Position = vec4(place * vec3(documentPoint, 1.0), 0.0, 1.0);
}
)";

/// Paper with a grid of square dots, each pixel covered exactly as far as they reach into it, so that the
/// grid turns into an even tone when it is far away.
constexpr char kPaperFragment[] = R"(#version 330 core
uniform float cell;
uniform float dotSize;
uniform vec4 paperColor;
uniform vec4 dotColor;
in vec2 documentPoint;
out vec4 color;

// How much of the way from 0 to each coordinate lies in dots.
vec2 dotsUpTo(vec2 end) {
    vec2 shifted = end + 0.5 * dotSize;
    vec2 cells = floor(shifted / cell);
    return cells * min(dotSize, cell) + min(shifted - cells * cell, dotSize);
}

void main() {
    vec2 pixel = max(fwidth(documentPoint), 1e-6);
    vec2 from = documentPoint - 0.5 * pixel, to = documentPoint + 0.5 * pixel;
    color = paperColor;
    if (cell > 0.0 && dotSize > 0.0) {
        vec2 dots = clamp((dotsUpTo(to) - dotsUpTo(from)) / pixel, 0.0, 1.0);
        vec4 dot = dotColor * dots.x * dots.y;
        color = dot + color * (1.0 - dot.a);
    }
}
)";

}  // namespace quillo
