// Antialiasing of jagged edges, and scaling to the size of the window. The source's alpha is its brightness.
in vec2 uv;
uniform sampler2D source;
uniform int strides; // no constant: the compiler would unroll the loop, and run it for pixels without an edge, too
out vec4 color;

float brightness(vec2 p) { return texture(source, p).a; }

void main() {
#ifdef KEEPS_ALPHA
    color = texture(source, uv);
#else
    vec4 middle = texture(source, uv);
    color = vec4(middle.rgb, 1);
#endif
#ifdef SMOOTH
    // two gathers read seven of the 3 by 3 pixels
    vec2 size = vec2(textureSize(source, 0)), p = 1. / size, at = (floor(uv * size) + .5) * p;
    vec4 lower = textureGather(source, at - p * .5, 3), upper = textureGather(source, at + p * .5, 3);
    float m = lower.y, w = lower.x, sw = lower.w, s = lower.z, e = upper.z, ne = upper.y, n = upper.x;
    float low = min(m, min(min(n, s), min(e, w))), high = max(m, max(max(n, s), max(e, w))), range = high - low;
    if (range < max(.04, high * .125)) return;
    float nw = brightness(at + vec2(-p.x, p.y)), se = brightness(at + vec2(p.x, -p.y));

    // which way does the edge run, and on which side of this pixel does it lie?
    float level = abs(n + s - 2. * m) * 2. + abs(ne + se - 2. * e) + abs(nw + sw - 2. * w);
    float upright = abs(e + w - 2. * m) * 2. + abs(ne + nw - 2. * n) + abs(se + sw - 2. * s);
    bool isLevel = level >= upright;
    float a = isLevel ? s : w, b = isLevel ? n : e, stepA = abs(a - m), stepB = abs(b - m);
    vec2 across = isLevel ? vec2(0, p.y) : vec2(p.x, 0), along = isLevel ? vec2(p.x, 0) : vec2(0, p.y);
    if (stepA > stepB) across = -across;
    float edge = .5 * (m + (stepA > stepB ? a : b)), enough = max(stepA, stepB) * .25;

    // search along the edge for both ends of this step
    vec2 back = at + across * .5, front = back;
    float endBack = 0., endFront = 0.;
    bool isBackDone = false, isFrontDone = false;
    for (int i = 0; i < strides; i++) {
        float stride = i < 3 ? 1. : i < 6 ? 2. : 6.;
        if (!isBackDone) {
            back -= along * stride;
            endBack = brightness(back) - edge;
            isBackDone = abs(endBack) >= enough;
        }
        if (!isFrontDone) {
            front += along * stride;
            endFront = brightness(front) - edge;
            isFrontDone = abs(endFront) >= enough;
        }
        if (isBackDone && isFrontDone) break;
    }
    float toBack = isLevel ? at.x - back.x : at.y - back.y, toFront = isLevel ? front.x - at.x : front.y - at.y;
    bool isBackNearer = toBack < toFront;
    float ending = isBackNearer ? endBack : endFront, shift = (ending < 0.) != (m - edge < 0.) ? .5 - min(toBack, toFront) / (toBack + toFront) : 0.;

    // single bright or dark pixels are softened too
    float mean = (2. * (n + s + e + w) + ne + nw + se + sw) / 12., alone = clamp(abs(mean - m) / range, 0., 1.);
    alone = (3. - 2. * alone) * alone * alone;
    color = vec4(texture(source, uv + across * max(shift, alone * alone * .65)).rgb, 1);
#endif
}
