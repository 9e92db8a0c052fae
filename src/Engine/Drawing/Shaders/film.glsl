// Tone mapping: from linear HDR light to the colours of a screen.
uniform float exposure, contrast, saturation;

vec3 film(vec3 c) {
    c *= exposure;
    c = max(mix(vec3(dot(c, vec3(.2126, .7152, .0722))), c, 1.08 * saturation), 0.) * .62;
    c = clamp((c * (2.51 * c + .03)) / (c * (2.43 * c + .59) + .14), 0., 1.);
    c = pow(c, vec3(1. / 2.2));
    return mix(c, c * c * (3. - 2. * c), .25 + contrast);
}
