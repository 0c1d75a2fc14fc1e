/*
 * Paints layers, wireframes and paper with OpenGL, and keeps the programs and meshes for the next
 * frame. Drawing belongs between beginPaint() and endPaint(): the first sets the blending, the
 * active texture unit and the size that setPlace() divides by. drawLayer() and drawLitLayer()
 * choose a program to suit the picture and share drawTiles(), which draws the mesh whole or, for a
 * picture of several textures, part by part. The context must be current throughout, also when the
 * device is made and destroyed.
 */
#include "app/canvas/canvas_device.h"

#include <cmath>

#include <QColor>
#include <QVector3D>
#include <QVector4D>

#include "app/canvas/canvas_shaders.h"
#include "app/canvas/shader_program.h"
#include "app/settings/theme/theme_tokens.h"

namespace quillo {

namespace {

QVector4D premultiplied(const QColor& color) {
    const float alpha = color.alphaF();
    return {color.redF() * alpha, color.greenF() * alpha, color.blueF() * alpha, alpha};
}

bool isSoftwareRenderer(Gl& gl) {
    const QByteArray name(reinterpret_cast<const char*>(gl.glGetString(GL_RENDERER)));
    return name.contains("llvmpipe") || name.contains("softpipe") || name.contains("SwiftShader");
}

}  // namespace

// Members are initialised in the order of their declaration, and `textures` comes before
// `isSoftware_`. It would read that flag unset, so the renderer's name is looked up twice.
CanvasDevice::CanvasDevice(Gl& gl)
    : textures(gl, isSoftwareRenderer(gl)),
      groups(gl),
      picture(gl),
      gl_(gl),
      isSoftware_(isSoftwareRenderer(gl)),
      layer_(kLayerFragment),
      wireframe_(buildProgram(kWireVertex, kWireFragment, kWireGeometry)),
      paper_(buildProgram(kPaperVertex, kPaperFragment)) {
    // The core profile draws nothing without a vertex array bound, even when the shader reads no
    // attributes, as with the paper.
    gl_.glGenVertexArrays(1, &emptyArray_);
}

CanvasDevice::~CanvasDevice() { gl_.glDeleteVertexArrays(1, &emptyArray_); }

CanvasDevice::LayerPrograms::LayerPrograms(const QByteArray& fragmentSource) {
    // Each program is put together from pieces. kLayerColor must come first: it holds the #version
    // line and declares the two functions that the next pieces define. The given source brings
    // main().
    for (const bool isFine : {false, true}) {
        for (const bool isTiled : {false, true}) {
            LayerProgram& built = programs_[isFine][isTiled];
            built.program =
                buildProgram(kLayerVertex, QByteArray(kLayerColor) + (isFine ? kFinePictureColor : kPlainPictureColor) +
                                               (isTiled ? kTileCoverage : kWholeCoverage) + fragmentSource);
            // A uniform that a variant lacks, such as `part` in an untiled one, gets location -1,
            // and OpenGL ignores values set there.
            built.place = built.program->uniformLocation("place");
            built.layerShare = built.program->uniformLocation("layerShare");
            built.tileShare = built.program->uniformLocation("tileShare");
            built.part = built.program->uniformLocation("part");
            built.lights = built.program->uniformLocation("lights");
            // setUniformValue() writes to the bound program. The texture units stay with the
            // program, so setting them once is enough.
            built.program->bind();
            built.program->setUniformValue("layerImage", 0);
            built.program->setUniformValue("depthImage", 1);
        }
    }
}

// The old programs go first. When building throws, the optional stays empty and
// hasLightingProgram() returns false.
void CanvasDevice::buildLightingProgram(const QByteArray& fragmentSource) { litLayer_.emplace(fragmentSource); }

void CanvasDevice::beginPaint(QSize pixels, Sending sending) {
    pixels_ = pixels;
    // The framebuffer bound at this moment is handed to the groups, so the caller must bind its
    // target before.
    groups.beginPaint(currentFramebuffer(gl_), pixels);
    textures.beginPaint(sending, sending == Sending::everything);

    gl_.glViewport(0, 0, pixels.width(), pixels.height());
    // Other code that draws in this context may have left any of these on, and they would cut away
    // parts of the picture.
    gl_.glDisable(GL_SCISSOR_TEST);
    gl_.glDisable(GL_DEPTH_TEST);
    gl_.glDisable(GL_STENCIL_TEST);
    gl_.glDisable(GL_CULL_FACE);
    gl_.glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    gl_.glActiveTexture(GL_TEXTURE0);
    gl_.glEnable(GL_BLEND);
    gl_.glBlendEquation(GL_FUNC_ADD);
    gl_.glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);  // colours are premultiplied throughout
}

void CanvasDevice::endPaint() {
    gl_.glBindVertexArray(0);
    gl_.glBindBuffer(GL_ARRAY_BUFFER, 0);
    gl_.glBindTexture(GL_TEXTURE_2D, 0);
    gl_.glUseProgram(0);
    gl_.glDisable(GL_BLEND);
    gl_.glDisable(GL_SCISSOR_TEST);
}

// Builds an entry only for a new layer. The reference outlasts the adding of other layers, but not
// a forget() of this one.
VertexCacheEntry& CanvasDevice::mesh(int layer) { return meshes_.try_emplace(layer, gl_).first->second; }

void CanvasDevice::forget(const std::function<bool(int layer)>& isGone) {
    textures.forget(isGone);
    std::erase_if(meshes_, [&](const auto& item) {
        if (!isGone(item.first)) return false;
        // What was sent for a layer still counts after its mesh is gone: uploadedBytes() is a
        // running total, not the memory in use.
        forgottenBytes_ += item.second.uploadedBytes();
        return true;
    });
}

std::size_t CanvasDevice::uploadedBytes() const {
    std::size_t bytes = forgottenBytes_ + textures.uploadedBytes();
    for (const auto& [layer, mesh] : meshes_) bytes += mesh.uploadedBytes();
    return bytes;
}

void CanvasDevice::setPlace(int location, const QTransform& transform) {
    // From pixels with y pointing down to clip space from -1 to 1 with y pointing up. At 200 by
    // 100 pixels the factors are 0.01 and -0.02, so (0, 0) goes to (-1, 1) and (200, 100) to (1,
    // -1).
    const double x = 2.0 / pixels_.width(), y = -2.0 / pixels_.height();
    const GLfloat columns[] = {
        GLfloat(transform.m11() * x), GLfloat(transform.m12() * y),    GLfloat(transform.m21() * x),
        GLfloat(transform.m22() * y), GLfloat(transform.dx() * x - 1), GLfloat(transform.dy() * y + 1),
    };
    gl_.glUniformMatrix3x2fv(location, 1, GL_FALSE, columns);
}

void CanvasDevice::drawTiles(const LayerProgram& program, VertexCacheEntry& mesh, const QTransform& transform,
                             QSizeF layerSize, const LayerPicture& picture) {
    groups.beginDrawing();
    setPlace(program.place, transform);
    gl_.glUniform2f(program.layerShare, GLfloat(1 / layerSize.width()), GLfloat(1 / layerSize.height()));
    const auto bind = [&](const PictureTile& tile) {
        gl_.glUniform4f(program.tileShare, tile.scale[0], tile.scale[1], tile.move[0], tile.move[1]);
        gl_.glBindTexture(GL_TEXTURE_2D, tile.texture);
    };
    // One texture covers the whole layer, so the mesh needs no splitting, and of() has chosen the
    // variant without `part`.
    if (picture.tiles.size() == 1) {
        bind(picture.tiles.front());
        mesh.drawTriangles();
        return;
    }

    // A little more than each part: shares are rounded on their way to the pixels.
    const float width = float(layerSize.width()), height = float(layerSize.height());
    // A layer 1000 wide gets 0.1 on each side. The overlap isn't painted twice, as the shader cuts
    // every tile back to its exact part.
    const float marginX = 1e-4f * width, marginY = 1e-4f * height;
    parts_.clear();
    for (const PictureTile& tile : picture.tiles) {
        const auto& [left, top, right, bottom] = tile.part;
        parts_.push_back(
            {left * width - marginX, top * height - marginY, right * width + marginX, bottom * height + marginY});
    }
    mesh.split(parts_);
    const QRectF canvas(QPointF(), pixels_);
    for (std::size_t i = 0; i < picture.tiles.size(); ++i) {
        // Parts that land wholly outside the framebuffer cost neither a texture change nor a draw.
        if (!transform.mapRect(mesh.partBounds(i)).intersects(canvas)) continue;
        bind(picture.tiles[i]);
        gl_.glUniform4fv(program.part, 1, picture.tiles[i].part);
        mesh.drawPart(i);
    }
}

void CanvasDevice::drawLayer(VertexCacheEntry& mesh, const QTransform& transform, QSizeF layerSize,
                             const LayerPicture& picture) {
    const LayerProgram& program = layer_.of(picture);
    gl_.glUseProgram(program.program->programId());
    drawTiles(program, mesh, transform, layerSize, picture);
}

void CanvasDevice::drawLitLayer(VertexCacheEntry& mesh, const QTransform& transform, QSizeF layerSize,
                                const LayerPicture& picture, GLuint depth, std::span<const float> lights) {
    gl_.glActiveTexture(GL_TEXTURE1);
    gl_.glBindTexture(GL_TEXTURE_2D, depth);
    // Back to unit 0, because drawTiles() binds the picture's textures to whichever unit is
    // active.
    gl_.glActiveTexture(GL_TEXTURE0);
    const LayerProgram& program = litLayer_->of(picture);
    gl_.glUseProgram(program.program->programId());
    gl_.glUniform1fv(program.lights, GLsizei(lights.size()), lights.data());
    drawTiles(program, mesh, transform, layerSize, picture);
}

void CanvasDevice::drawWireframe(VertexCacheEntry& mesh, const QTransform& transform, double width, const QColor& color,
                                 const QRect& area) {
    // As one picture, so that lines don't add up where they meet.
    groups.open(area);
    groups.beginDrawing();
    // Keeps the stronger value where lines cross: two at half coverage stay at 0.5, where the
    // usual blending would make 0.75.
    gl_.glBlendEquation(GL_MAX);
    wireframe_->bind();
    setPlace(wireframe_->uniformLocation("place"), transform);
    wireframe_->setUniformValue("pixels", QSizeF(pixels_));
    wireframe_->setUniformValue("width", GLfloat(width));
    // The colour goes in without its alpha, which is applied once to the finished group when it
    // closes.
    wireframe_->setUniformValue("lineColor", QVector3D(color.redF(), color.greenF(), color.blueF()));
    mesh.drawWireframe();
    // Set back before the group closes, since later drawing counts on the equation from
    // beginPaint().
    gl_.glBlendEquation(GL_FUNC_ADD);
    groups.close(LayerBlendMode::normal, color.alphaF());
}

void CanvasDevice::drawPaper(const QTransform& transform, const QRectF& area, const ThemeCanvas& look) {
    paper_->bind();
    setPlace(paper_->uniformLocation("place"), transform);
    paper_->setUniformValue("area", QVector4D(area.left(), area.top(), area.right(), area.bottom()));
    paper_->setUniformValue("cell", GLfloat(look.paperCell));
    paper_->setUniformValue("dotSize", GLfloat(look.paperDot));
    paper_->setUniformValue("paperColor", premultiplied(look.paperColor));
    paper_->setUniformValue("dotColor", premultiplied(look.paperDotColor));
    gl_.glBindVertexArray(emptyArray_);
    // There is no vertex data: the shader makes each corner from gl_VertexID, 0 being the left
    // top, 1 the right top, 2 the left bottom and 3 the right bottom.
    gl_.glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

}  // namespace quillo
