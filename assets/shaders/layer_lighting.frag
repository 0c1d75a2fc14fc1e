// Lights one painted layer with the lights of the stage. The painter puts its own beginning before this file, with
// `layerColor()`, `layerPoint` (share of the layer's size), the output `color` and all that is known of the light:
// app/canvas/lighting_uniforms.cpp names it. Places are in document widths, x to the right, y down, z to the viewer.
//
// Art is light already where its painter put
// light, so a light changes it relative to that: what turns towards a light rises above the painted colour,
// what turns away sinks below it, and a surface that looks straight at the viewer only takes the light's tint.

uniform sampler2D depthImage;  // normals in rgb, depth in alpha (1 is nearest); covers the whole document

const vec3 kLuma = vec3(0.2126, 0.7152, 0.0722);
const vec3 kViewer = vec3(0.0, 0.0, 1.0);

vec3 saturated(vec3 value, float amount) { return max(mix(vec3(dot(value, kLuma)), value, amount), 0.0); }

// How much light a surface takes: soft around the turn away from it, or with the hard edge of a bare lamp.
float response(float facing) {
    float soft = 0.5 + 0.5 * facing;
    return mix(soft * soft, max(facing, 0.0), contrast);
}

// Bright paint comes near white slowly instead of burning out, and mostly keeps its hue on the way.
vec3 rolledOff(vec3 art, vec3 lit) {
    vec3 room = max(1.0 - art, 1e-3);
    vec3 single = mix(lit, art + room * (1.0 - exp(-max(lit - art, 0.0) / room)), step(art, lit));
    float before = max(max(art.r, art.g), art.b), after = max(max(lit.r, lit.g), lit.b);
    float wholeRoom = max(1.0 - before, 1e-3);
    float limit = after > before ? before + wholeRoom * (1.0 - exp(-(after - before) / wholeRoom)) : after;
    vec3 whole = lit * limit / max(after, 1e-3);
    return mix(single, whole, 0.7);
}

void main() {
    vec4 paint = layerColor();
    if (paint.a <= 0.0) {
        color = vec4(0.0);
        return;
    }
    vec3 art = paint.rgb / paint.a;

    vec2 place = layerOrigin + layerPoint * layerExtent;
    vec4 relief = texture(depthImage, place);
    if (debugDepth) {
        color = vec4(vec3(relief.a), 1.0) * paint.a;
        return;
    }

    vec3 normal = kViewer;
    float depth = 0.5;
    if (!flatLight) {
        normal = relief.rgb * 2.0 - 1.0;
        normal.xy *= exaggerate ? 1.0 : 0.5;
        normal = normalize(turn * normalize(normal + vec3(0.0, 0.0, 1e-4)));
        depth = relief.a;
    }
    vec3 point = vec3(place.x, place.y * aspect, depth * depthExtent - halfDepth);
    vec3 centre = vec3(pivot, 0.0);
    if (!flatLight) point = centre + turn * (point - centre);

    vec3 raised = vec3(0.0);
    vec3 sunk = vec3(0.0);
    vec3 glow = vec3(0.0);
    for (int j = 0; j < kLightCount; ++j) {
        if (lambert(j) + rim(j) + specular(j) <= 0.0) continue;
        vec3 towards = towardsLight(j);
        float strength = 1.0;
        if (isPointLight(j)) {
            vec3 way = lightPlace(j) - point;
            float distance = max(length(way), 1e-4);
            towards = way / distance;
            strength = smoothstep(coneEdge(j), max(coneFull(j), coneEdge(j) + 1e-4), dot(-towards, beam(j)));
            strength /= 1.0 + falloff(j) * distance * distance;
        }
        vec3 tint = saturated(lightColor(j), saturation) * strength;

        float even = response(towards.z);
        float relative = response(dot(normal, towards)) - even;
        raised += tint * lambert(j) * (even + 2.0 * lift * max(relative, 0.0));
        sunk += vec3(strength * lambert(j) * 4.0 * sink * max(-relative, 0.0));

        // Edges that face the light's side; a light from behind reaches only them.
        float edge = pow(1.0 - clamp(normal.z, 0.0, 1.0), 2.0);
        float side = smoothstep(0.0, 0.7, dot(normal.xy, towards.xy) / max(length(towards.xy), 1e-3));
        glow += tint * rim(j) * 2.0 * edge * side;

        vec3 between = normalize(towards + kViewer * 1.001);
        glow += tint * specular(j) * pow(max(dot(normal, between), 0.0), 48.0);
    }

    sunk /= 1.0 + 0.3 * sunk;
    // Shade deepens the colour of the paint; plain black over it would turn skin grey.
    vec3 lit = pow(art, 1.0 + 0.6 * sunk) / (1.0 + 0.5 * sunk) * (1.0 + raised);
    lit = saturated(lit, 1.0 + 0.8 * colorGain * min(dot(raised, kLuma), 1.0));
    lit += glow * (0.35 + 0.65 * art);
    color = vec4(clamp(rolledOff(art, lit), 0.0, 1.0) * paint.a, paint.a);
}
