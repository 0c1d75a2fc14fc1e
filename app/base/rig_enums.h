#pragma once

// Keys, expressions, clips and physics.

#include "app/base/enum_names.h"

namespace quillo {

/// How a key package reacts to its key. The engine takes it by position.
QUILLO_ENUM(KeyGesture, step, hold, toggle)

/// What a direction-driven key package does when its direction key is released.
QUILLO_ENUM(DirectionRelease, center, hold)

/// The slots of a direction set; `centre` is the rest slot.
QUILLO_ENUM(DirectionSlot, centre, up, left, down, right)

QUILLO_ENUM(DirectionKey, left, up, right, down)
QUILLO_ENUM(KeyRackPart, bindings, keyframes, expressions)

/// What moves the fixed end of a soft body to see how the rest answers, and which way.
QUILLO_ENUM(PreviewInput, step, impulse, sine, gravity)
QUILLO_ENUM(PreviewDirection, across, down)

QUILLO_ENUM(EmotionId, neutral, joy, sadness, surprise, anger, disgust, fear)

/// The engine and runtime model files take an easing by its position, projects by its name.
QUILLO_ENUM(AnimEasing, linear, easeIn, easeOut, easeInOut, hold, expIn, expOut, overshoot, doubleHit)

/// What starts a clip; runtime model files hold its position.
QUILLO_ENUM(AnimTrigger, manual, timed, expression, motion, velocity, hotkey)

QUILLO_ENUM(ClipEventKind, play, stop)

/// What the transition into an expression tells apart: two curves, and where three looks switch over.
QUILLO_ENUM(TransitionChannel, cage, opacity, visSwitch, blendSwitch, clipSwitch)

/// Where the mocap controller takes head motion from.
QUILLO_ENUM(MotionSource, manual, live, recorded)

}  // namespace quillo
