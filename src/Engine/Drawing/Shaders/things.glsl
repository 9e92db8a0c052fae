// Everything man-made except roads: parts of cars, lamps, benches, rails, walls.

Matter things(vec3 v, vec3 n) {
    vec4 a = surfaces[surface * 3], b = surfaces[surface * 3 + 1], c = surfaces[surface * 3 + 2];
    Matter m = Matter(a.rgb * tint.rgb, a.w, b.x, b.y, .1, n, tint.a, vec3(0));
    float lit = lampsOn(world.xz);
    vec2 at = uv * c.y;
#ifdef WALLS
    if (is(SurfacePlaster)) at = vec2(object.x + object.z, object.y) * c.y; // continuous over the whole house
    if (is(SurfaceTiling)) at = at.yx; // rows of tiles run along the tunnel
    if (is(SurfaceStone)) at = vec2(abs(objectNormal.x) > abs(objectNormal.z) ? object.z : object.x, object.y) * c.y; // along the wall's longer axis
#endif
    if (is(SurfacePlate)) at.y = (at.y + floor(4. * fract(dot(copyTint.rgb, vec3(37.1, 61.7, 17.3))))) * .25; // one of four number plates
    vec4 t = texture(detail, vec3(at, max(c.x, 0.)), is(SurfacePlate) || is(SurfaceSign) || is(SurfaceBoard) || is(SurfaceName) ? -1.2 : -.4);
    if (c.x < 0.) t = vec4(.5, .5, .5, .5);
    if (c.x == TextureRock) t = vec4(t.rrr * .45 + .29, .5); // only red is brightness; the other channels hold a relief
    bool isPicture = surface >= SurfaceSign && surface <= SurfacePoster;
    m.color *= mix(vec3(1), isPicture ? t.rgb * t.rgb : t.rgb * 2., c.z);
    m.rough = clamp(m.rough * mix(1., t.a * 2., c.z * .6), .04, 1.);
    if (is(SurfaceGrille)) m.rough = mix(.95, m.rough, t.r); // holes reflect nothing
    if (is(SurfacePainted) || is(SurfaceSheet)) m.color *= copyTint.rgb;

    // lamps of cars shine a little by day, street lamps and signs only at night, screens and tunnels always
    float shines = is(SurfacePlate) || is(SurfaceScreen) || is(SurfaceTunnelGlow) || is(SurfaceSignalGlow) ? 1. : mix(is(SurfaceHeadGlow) || is(SurfaceTailGlow) ? .35 : 0., 1., lit);
    m.glow = a.rgb * tint.rgb * (is(SurfaceScreen) || is(SurfacePlate) ? t.rgb * 2. : vec3(1)) * b.w * shines;
    if (isPicture) m.glow = t.rgb * t.rgb * b.w * lit;
    if (is(SurfaceEnamel)) m.coatRough = .24; // floors and furniture reflect only blurred
    if (is(SurfaceNeon)) {
        m.glow = tint.rgb * copyTint.rgb * b.w;
        m.color = copyTint.rgb * .3;
    }

#ifdef WALLS
    // stone walls show rows of blocks; old paint has faded in patches, and painted walls are darker near the ground
    bool isStone = is(SurfaceStone);
    vec4 over = texture(detail, isStone ? vec3(at * vec2(.45, .75), TextureSlabs) : vec3((object.x + object.z) * .17, object.y * .035, TextureWear), -.4); // rain streaks
    if (isStone) m.color *= over.rgb * 2.;
    if (is(SurfacePlaster)) m.color *= copyTint.rgb * mix(.62, 1., smoothstep(0., .7, object.y - .35 * over.g + t.r * .4)) * mix(vec3(.72, .73, .74), vec3(1.13, 1.12, 1.10), over.g);
    if (is(SurfaceWindow)) {
        // some windows are lit at night, with a different brightness for each pair of panes
        float on = step(.62, tint.a) * step(.05 + .9 * fract(floor(tint.a * 255. + .5) * .37), origin.w), room = fract(sin(dot(floor(uv * vec2(1.7, 2.6)), vec2(12.9, 78.2))) * 4375.5);
        m.glow = a.rgb * tint.rgb * b.w * on * (.42 + .58 * smoothstep(.2, 2.3, uv.y)) * (.62 + .38 * room);
        m.open = 1.;
        // homes have warm light, and most of them net curtains in the lower part of their windows
        float who = fract(tint.r * 61.7 + tint.b * 37.3), hem = .58 + .5 * who;
        if (who > .32 && tint.b < .5 * tint.r) m.color = mix(m.color, vec3(.30, .285, .25) * (.72 + .28 * sin(uv.x * 47. + 2. * sin(uv.x * 13.))), smoothstep(hem, hem - .04, uv.y));
    }
    if (is(SurfaceShop)) {
        // parallax: the picture of the goods lies nearly a metre behind the pane, so it shifts as one drives past
        vec3 right = normalize(cross(n, vec3(0, 1, 0))), in_ = -v / max(dot(n, v), .22) * .9;
        vec2 pane = floor(uv), spot = uv - pane + vec2(dot(in_, right) / 3.6, -in_.y / 2.6), inside = clamp(spot, .01, .99);
        vec4 goods = texture(detail, vec3((pane + inside) * .5, TextureShop), -.8);
        float wall = 1. - .75 * smoothstep(0., .5, abs(spot.x - inside.x) * 3. + abs(spot.y - inside.y) * 3.);
        m.color = goods.rgb * goods.rgb * wall;
        m.glow = m.color * b.w * lit;
        m.open = .55;
    }
#endif
#ifdef INTERIOR
    bool isDash = is(SurfaceDash);
    if (isDash || is(SurfaceSeat)) {
        vec4 made = isDash ? _InteriorFinish : _LeatherFinish;
        m.color *= (isDash ? _InteriorColor.rgb : _LeatherColor.rgb) * .66 / a.rgb;
        m.rough *= mix(1.15, .55, made.x);
        m.metal = made.y;
    }
#ifdef USES_BaseMap
    if (isDash) {
        vec4 pattern = texture(_BaseMap, uv * _BaseMap_ST.xy + _BaseMap_ST.zw);
        m.color = m.color * (1. - pattern.a) + pow(pattern.rgb / max(pattern.a, .004), vec3(2.2)) * pattern.a * .66;
    }
#endif
#endif
#if defined(THINGS) && !defined(GLASS)
    m.color *= _BaseColor.rgb;
#if defined(USES_BaseMap) && !defined(INTERIOR)
    vec4 map = texture(_BaseMap, uv * _BaseMap_ST.xy + _BaseMap_ST.zw);
    if (is(SurfacePlate)) m.glow = map.rgb * map.rgb * b.w, m.color = a.rgb; // the car's own number plate replaces the default one
    m.color *= map.rgb * map.rgb;
#ifdef _ALPHATEST_ON
    if (map.a < _Cutoff.x) discard;
#endif
#endif
#ifdef _EMISSION
    vec3 emission = _EmissionColor.rgb;
#ifdef USES_EmissionMap
    emission *= texture(_EmissionMap, uv * _EmissionMap_ST.xy + _EmissionMap_ST.zw).rgb;
#endif
    m.glow += emission;
#endif
#endif
    return m;
}
