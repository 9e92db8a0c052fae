/*
 * Turns the route around the car into points spaced evenly along the drawn line. Build samples
 * probes over a guessed stretch of route, measures the straight distances between them outward
 * from the car's focus, and widens the stretch until the wanted window is covered or no more can
 * be gained. EmitLattice then interpolates the even points. The caller owns both buffers, and
 * TryMapRouteToRibbon reads the probes afterwards with the count that Build returned, so they must
 * not be changed in between.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation.RoadLines;

/// <summary>
/// A point of the drawn line. Route metres run along the lanes; ribbon metres run straight from probe to probe, so that the line's pattern never slips.
/// </summary>
public record struct NavRibbonProbe(float routeMetres, float ribbonMetres, Vector3 worldPosition, Vector3 surfaceUp);

/// <summary>
/// Build sets the reason before each step that may fail, so an early return leaves the one that
/// applies; None comes only with success.
/// </summary>
public enum NavRibbonBuildFailure : byte { None, InvalidInput, FocusSampleFailed, InsufficientProbes, UnderCoveredWindow }

/// <summary>Samples the part of the route around the car: first many probes, then evenly spaced points along them.</summary>
public static class NavRibbonWindowBuilder
{
    public const float SampleSpacing = 2, RouteProbeSpacing = 0.5f; // metres
    public const float DerivativePushThreshold = 0.05f;
    public const int MaxProbeCount = 768, MaxLatticeCount = 64, MaxCoveragePasses = 8;
    public const float Epsilon = 1e-4f, DuplicateWorldEpsilon = 1e-4f;

    /// <summary>Samples the route at this distance; false if there is no route there.</summary>
    public delegate bool SampleRoute(float routeMetres, out NavSnapResult sample);

    /// <summary>
    /// Changes whenever the focus enters another stretch of this length: with 12 metres, a focus of
    /// 25 gives 2, and −1 gives −1 because it rounds down. The lower limit avoids dividing by zero.
    /// </summary>
    public static int GetRebuildWindowIndex(float ribbonFocus, float rebuildDistanceMeters) =>
        Maths.FloorToInt(ribbonFocus / MathF.Max(rebuildDistanceMeters, Epsilon));

    /// <summary>Returns the number of points; 0 on failure.</summary>
    public static int Build(SampleRoute? sample, float routeFocus, float ribbonFocus, float ribbonRouteStart, float visualRouteEnd, float tailMeters,
        float visibleEndMeters, float rebuildBufferMeters, NavRibbonProbe[]? probes, out int probeCount, NavRibbonProbe[]? lattice, out bool latticeClamped,
        out NavRibbonBuildFailure failure)
    {
        (probeCount, latticeClamped, failure) = (0, false, NavRibbonBuildFailure.InvalidInput);
        if (sample is null || probes is not { Length: >= 2 } || lattice is not { Length: >= 2 }) return 0;
        float from = ribbonFocus - MathF.Max(tailMeters, 0), to = ribbonFocus + MathF.Max(visibleEndMeters, 0) + MathF.Max(rebuildBufferMeters, 0);
        // The first guess takes a metre of route for a metre of line. It reaches at least one
        // probe spacing to each side of the focus, as far as the route's limits allow.
        float walkStart = MathF.Max(ribbonRouteStart, routeFocus - MathF.Max(ribbonFocus - from, RouteProbeSpacing));
        float walkEnd = MathF.Min(visualRouteEnd, routeFocus + MathF.Max(to - ribbonFocus, RouteProbeSpacing));
        if (walkEnd - walkStart < Epsilon) return 0;
        failure = NavRibbonBuildFailure.FocusSampleFailed;
        // The focus ties the route's metres to the line's, so without a sample there nothing can
        // be measured.
        if (!sample(routeFocus, out var focusSample)) return 0;

        for (int pass = 0; pass < MaxCoveragePasses; pass++)
        {
            failure = NavRibbonBuildFailure.InsufficientProbes;
            int count = SampleProbePolyline(sample, walkStart, walkEnd, routeFocus, focusSample, probes);
            if (count < 2) return 0;
            IntegrateFromFocus(probes, count, FindFocusIndex(probes, count, routeFocus), ribbonFocus);
            count = CompactZeroLengthProbes(probes, count, routeFocus, ribbonFocus);
            if (count < 2) return 0;

            float first = probes[0].ribbonMetres, last = probes[count - 1].ribbonMetres;
            // An end also counts as covered where the route has no more to give, or a window near
            // the start or finish could never succeed.
            bool isStartCovered = first <= from + Epsilon || walkStart <= ribbonRouteStart + Epsilon;
            bool isRouteEnd = walkEnd >= visualRouteEnd - Epsilon || routeFocus >= visualRouteEnd - RouteProbeSpacing;
            bool isEndCovered = last >= to - Epsilon || isRouteEnd;
            failure = NavRibbonBuildFailure.UnderCoveredWindow;
            if (isStartCovered && isEndCovered)
            {
                int knots = EmitLattice(probes, count, from, isRouteEnd ? MathF.Min(to, last) : to, lattice, out latticeClamped);
                if (knots < 2) return 0;
                (probeCount, failure) = (count, NavRibbonBuildFailure.None);
                return knots;
            }
            // in bends the line is shorter than the route: look further
            float stretch = MeasureCoverageStretch(probes, count, FindFocusIndex(probes, count, routeFocus));
            // The missing line metres are converted into route metres, with one spacing to spare.
            // If 10 metres are missing at the end and the stretch is 0.8, the walk goes 12.5 + 0.5
            // = 13 metres further.
            float newStart = isStartCovered ? walkStart : MathF.Max(ribbonRouteStart, walkStart - ((first - from) / stretch + RouteProbeSpacing));
            float newEnd = isEndCovered ? walkEnd : MathF.Min(visualRouteEnd, walkEnd + (to - last) / stretch + RouteProbeSpacing);
            // If neither end can move, another pass would only repeat this one.
            if (newStart >= walkStart - Epsilon && newEnd <= walkEnd + Epsilon) return 0;
            (walkStart, walkEnd) = (newStart, newEnd);
        }
        return 0;
    }

    // ---- probes

    static int SampleProbePolyline(SampleRoute sample, float walkStart, float walkEnd, float routeFocus, in NavSnapResult focusSample, NavRibbonProbe[] probes)
    {
        // Start, focus and end each need a place, and the step below divides by the length less 2.
        if (probes.Length < 3) return 0;
        int count = 0;
        bool isFocusWritten = false;
        // The step grows when the walk is too long for the buffer: 768 probes over 1532 metres
        // give 2 metres, while over 100 metres the minimum of 0.5 applies.
        float step = MathF.Max((walkEnd - walkStart) / (probes.Length - 2), RouteProbeSpacing);
        if (sample(walkStart, out var here)) TryWriteProbe(probes, walkStart, routeFocus, here, ref count, ref isFocusWritten);
        for (float metres = walkStart + step; metres < walkEnd - Epsilon && count < probes.Length - 1; metres += step)
        {
            // The focus goes in before the first step that reaches it, because probes must stay in
            // route order for the later searches.
            if (!isFocusWritten && routeFocus - Epsilon <= metres) TryWriteProbe(probes, routeFocus, routeFocus, focusSample, ref count, ref isFocusWritten);
            if (sample(metres, out here)) TryWriteProbe(probes, metres, routeFocus, here, ref count, ref isFocusWritten);
        }
        if (!isFocusWritten) TryWriteProbe(probes, routeFocus, routeFocus, focusSample, ref count, ref isFocusWritten);
        if (sample(walkEnd, out here)) TryWriteProbe(probes, walkEnd, routeFocus, here, ref count, ref isFocusWritten);
        // Without a focus probe there is no anchor for the ribbon metres, so all probes are given
        // up.
        return isFocusWritten ? count : 0;
    }

    static void TryWriteProbe(NavRibbonProbe[] probes, float routeMetres, float routeFocus, in NavSnapResult sample, ref int count, ref bool isFocusWritten)
    {
        if (count >= probes.Length || count > 0 && routeMetres < probes[count - 1].routeMetres - Epsilon) return;
        bool isFocus = MathF.Abs(routeMetres - routeFocus) <= Epsilon;
        bool isSamePlace = count > 0 && Vector3.Distance(sample.worldPosition, probes[count - 1].worldPosition) <= DuplicateWorldEpsilon;
        // At the same place as the last probe, a new one is dropped unless it is the focus or lies
        // further along the route; then it replaces the last one, so no second probe arises there.
        if (isSamePlace && !isFocus && routeMetres <= probes[count - 1].routeMetres + Epsilon) return;
        probes[isSamePlace ? count - 1 : count++] = new(routeMetres, 0, sample.worldPosition, sample.surfaceUp);
        isFocusWritten |= isFocus;
    }

    static int FindFocusIndex(NavRibbonProbe[] probes, int count, float routeFocus)
    {
        int best = 0;
        for (int i = 1; i < count; i++)
            if (MathF.Abs(probes[i].routeMetres - routeFocus) < MathF.Abs(probes[best].routeMetres - routeFocus)) best = i;
        return best;
    }

    /// <summary>
    /// Measures outward from the focus in both directions, so that it has exactly ribbonFocus and
    /// any error grows only away from the car. With 50 at the focus and neighbours 0.4 metres away,
    /// they get 49.6 and 50.4.
    /// </summary>
    static void IntegrateFromFocus(NavRibbonProbe[] probes, int count, int focusIndex, float ribbonFocus)
    {
        probes[focusIndex].ribbonMetres = ribbonFocus;
        for (int i = focusIndex + 1; i < count; i++)
            probes[i].ribbonMetres = probes[i - 1].ribbonMetres + Vector3.Distance(probes[i - 1].worldPosition, probes[i].worldPosition);
        for (int i = focusIndex - 1; i >= 0; i--)
            probes[i].ribbonMetres = probes[i + 1].ribbonMetres - Vector3.Distance(probes[i + 1].worldPosition, probes[i].worldPosition);
    }

    /// <summary>
    /// Packs the probes in place so that ribbon metres strictly rise. One that adds almost no
    /// length is left out, but the focus takes the place of the last kept probe instead, so that
    /// the anchor survives.
    /// </summary>
    static int CompactZeroLengthProbes(NavRibbonProbe[] probes, int count, float routeFocus, float ribbonFocus)
    {
        int kept = 1;
        for (int i = 1; i < count; i++)
        {
            if (probes[i].ribbonMetres > probes[kept - 1].ribbonMetres + Epsilon) probes[kept++] = probes[i];
            else if (MathF.Abs(probes[i].routeMetres - routeFocus) <= Epsilon) probes[kept - 1] = probes[i];
        }
        // Leaving probes out changes the straight distances between neighbours, so they are
        // measured again.
        if (kept >= 2) IntegrateFromFocus(probes, kept, FindFocusIndex(probes, kept, routeFocus), ribbonFocus);
        return kept;
    }

    /// <summary>Metres of line for each metre of route, at the least.</summary>
    static float MeasureCoverageStretch(NavRibbonProbe[] probes, int count, int focusIndex)
    {
        // Takes the least ratio among the segments on either side of the focus and the whole
        // polyline, since a low ratio widens the walk more. If none is long enough to measure, 1
        // is used.
        float stretch = float.PositiveInfinity;
        if (focusIndex + 1 < count) Compare(probes[focusIndex], probes[focusIndex + 1]);
        if (focusIndex > 0) Compare(probes[focusIndex - 1], probes[focusIndex]);
        Compare(probes[0], probes[count - 1]);
        return float.IsInfinity(stretch) ? 1 : MathF.Max(stretch, Epsilon);

        void Compare(in NavRibbonProbe a, in NavRibbonProbe b)
        {
            float ribbon = b.ribbonMetres - a.ribbonMetres, route = b.routeMetres - a.routeMetres;
            if (ribbon > Epsilon && route > Epsilon) stretch = MathF.Min(stretch, ribbon / route);
        }
    }

    // ---- even steps

    static int EmitLattice(NavRibbonProbe[] probes, int probeCount, float ribbonWinStart, float ribbonWinEnd, NavRibbonProbe[] lattice, out bool latticeClamped)
    {
        latticeClamped = false;
        int count = 0;
        float end = MathF.Min(ribbonWinEnd, probes[probeCount - 1].ribbonMetres), start = MathF.Max(ribbonWinStart, probes[0].ribbonMetres);
        if (end - start < Epsilon) return 0;
        // Points sit on multiples of the spacing, not at the window's start: from 13.3 the first
        // is 14, then 16. Successive windows thus share the same ribbon positions and the line
        // does not shimmer.
        for (float metres = MathF.Ceiling(start / SampleSpacing) * SampleSpacing; metres <= end + Epsilon; metres += SampleSpacing)
        {
            if (!TrySampleProbeAtRibbon(probes, probeCount, metres, out var knot)) continue;
            // Checked only after a further point was found, so a lattice that is exactly full is
            // not reported as clamped.
            if (count == lattice.Length)
            {
                latticeClamped = true;
                break;
            }
            lattice[count++] = knot;
        }
        return count;
    }

    static bool TrySampleProbeAtRibbon(NavRibbonProbe[] probes, int count, float ribbonMetres, out NavRibbonProbe knot)
    {
        knot = default;
        if (count < 2 || ribbonMetres < probes[0].ribbonMetres - Epsilon || ribbonMetres > probes[count - 1].ribbonMetres + Epsilon) return false;
        // Picks the probe at or before the place, limited so that a next one exists. With probes
        // at 0, 3 and 5, a place at 4 gives index 1 and a share of 0.5.
        int index = Math.Clamp(FindFirstAfter(probes, count, ribbonMetres, byRoute: false) - 1, 0, count - 2);
        NavRibbonProbe a = probes[index], b = probes[index + 1];
        float span = b.ribbonMetres - a.ribbonMetres, share = span > Epsilon ? Math.Clamp((ribbonMetres - a.ribbonMetres) / span, 0, 1) : 0;
        knot = new(a.routeMetres + (b.routeMetres - a.routeMetres) * share, ribbonMetres, Vector3.Lerp(a.worldPosition, b.worldPosition, share),
            Maths.SafeNormalize(Maths.Slerp(a.surfaceUp, b.surfaceUp, share)));
        return true;
    }

    // ---- from the route's metres to the line's

    public static bool TryMapRouteToRibbon(NavRibbonProbe[] probes, int count, float routeMetres, out float ribbonMetres, out float routeToRibbonSlope)
    {
        (ribbonMetres, routeToRibbonSlope) = (0, 1);
        if (count < 2 || routeMetres < probes[0].routeMetres - Epsilon || routeMetres > probes[count - 1].routeMetres + Epsilon) return false;
        int index = Math.Clamp(FindFirstAfter(probes, count, routeMetres, byRoute: true) - 1, 0, count - 2);
        float route = probes[index + 1].routeMetres - probes[index].routeMetres, ribbon = probes[index + 1].ribbonMetres - probes[index].ribbonMetres;
        ribbonMetres = probes[index].ribbonMetres;
        // Two probes at the same route distance have no slope, so the first one's ribbon metres
        // and a slope of 1 are returned.
        if (route <= Epsilon) return true;
        routeToRibbonSlope = ribbon / route;
        // From route 10 to 10.5 and ribbon 40 to 40.4 the slope is 0.8, so route 10.25 gives 40.2.
        ribbonMetres += (routeMetres - probes[index].routeMetres) * routeToRibbonSlope;
        return true;
    }

    /// <summary>
    /// Binary search for the first probe beyond the given metres, or count if there is none. It
    /// relies on the probes rising in the chosen measure; equal ones are passed over.
    /// </summary>
    static int FindFirstAfter(NavRibbonProbe[] probes, int count, float metres, bool byRoute)
    {
        int low = 0, high = count;
        while (low < high)
        {
            int middle = (low + high) / 2;
            if ((byRoute ? probes[middle].routeMetres : probes[middle].ribbonMetres) > metres) high = middle;
            else low = middle + 1;
        }
        return low;
    }
}
