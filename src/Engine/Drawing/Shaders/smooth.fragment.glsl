// Smooths the stairs on edges, and fits the picture to the size of the window.
in vec2 uv;
uniform sampler2D source;
out vec4 color;

float brightness(vec2 p) { return dot(texture(source, p).rgb, vec3(.299, .587, .114)); }

void main() {
    vec4 middle = texture(source, uv);
    color = middle;
#ifdef SMOOTH
    vec2 p = 1. / vec2(textureSize(source, 0));
    float m = dot(middle.rgb, vec3(.299, .587, .114));
    float n = brightness(uv + vec2(0, p.y)), s = brightness(uv - vec2(0, p.y)), e = brightness(uv + vec2(p.x, 0)), w = brightness(uv - vec2(p.x, 0));
    float low = min(m, min(min(n, s), min(e, w))), high = max(m, max(max(n, s), max(e, w))), range = high - low;
    if (range < max(.04, high * .125)) return;
    float ne = brightness(uv + p), sw = brightness(uv - p), nw = brightness(uv + vec2(-p.x, p.y)), se = brightness(uv + vec2(p.x, -p.y));

    // which way does the edge run, and on which side of this pixel does it lie?
    float level = abs(n + s - 2. * m) * 2. + abs(ne + se - 2. * e) + abs(nw + sw - 2. * w);
    float upright = abs(e + w - 2. * m) * 2. + abs(ne + nw - 2. * n) + abs(se + sw - 2. * s);
    bool isLevel = level >= upright;
    float a = isLevel ? s : w, b = isLevel ? n : e, stepA = abs(a - m), stepB = abs(b - m);
    vec2 across = isLevel ? vec2(0, p.y) : vec2(p.x, 0), along = isLevel ? vec2(p.x, 0) : vec2(0, p.y);
    if (stepA > stepB) across = -across;
    float edge = .5 * (m + (stepA > stepB ? a : b)), enough = max(stepA, stepB) * .25;

    // walk to both ends of this stair
    vec2 on = uv + across * .5, back = on, front = on;
    float endBack = 0., endFront = 0.;
    bool isBackDone = false, isFrontDone = false;
    for (int i = 0; i < 8; i++) {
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
    }
    float toBack = isLevel ? uv.x - back.x : uv.y - back.y, toFront = isLevel ? front.x - uv.x : front.y - uv.y;
    bool isBackNearer = toBack < toFront;
    float ending = isBackNearer ? endBack : endFront, shift = (ending < 0.) != (m - edge < 0.) ? .5 - min(toBack, toFront) / (toBack + toFront) : 0.;

    // single bright or dark pixels are softened too
    float mean = (2. * (n + s + e + w) + ne + nw + se + sw) / 12., alone = clamp(abs(mean - m) / range, 0., 1.);
    alone = (3. - 2. * alone) * alone * alone;
    color = texture(source, uv + across * max(shift, alone * alone * .65));
#endif
}
