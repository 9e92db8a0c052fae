using System.Numerics;
using Kestrava.Engine.Objects;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>Where an arrow leads from one control to the next, and which control gets the focus when a screen opens or rebuilds itself.</summary>
static class Arrows
{
    const float Straightness = 8; // how much it matters that a control lies straight ahead
    const float Beside = 0.25f;   // how straight ahead a control to the left or right must lie
    const float WellBeside = 0.7f; // the same when the focus is on a value: the player may only want to change it beyond its end
    const float InLine = 3;       // factor for controls in the same row or column
    const float OutOfSight = 1e-3f; // factor for controls that a list has scrolled out of sight
    const float SamePlace = 2;    // pixels
    const float OfMiddles = 0.06f; // how much the middle of a control matters: a wide control is straight below everything above it

    static readonly List<Control> candidates = [];

    /// <summary>Null when there is nothing in that direction, or when the arrow has scrolled a text.</summary>
    public static Control? Lead(FocusPanel panel, Control from, Vector2 towards)
    {
        var next = Next(panel, from, towards);
        if (from.Object.FindInParents<ScrollView>() is ScrollView text && text.ScrollsDown
            && (next == null || StandsBeside(next, text)) && text.Step((int)towards.Y)) return null; // there is more to read
        if (next == null)
        {
            if (towards.X == 0) Read(panel, (int)towards.Y);
            return null;
        }
        if (towards.Y > 0 && next.LeadsAway && FindFirst(panel) is Control main && LiesBetween(main, next, from)) next = main;
        return Entrance(panel, from, next, towards);
    }

    public static Control? FindFirst(FocusPanel panel)
    {
        Control? first = null;
        int most = -1;
        foreach (var control in Candidates(panel))
        {
            int worth = control.IsFirst ? 3 : control.LeadsAway || !Focus.IsWithin(control.Object, panel.Object) ? 0 : IsScrolledAway(control) ? 1 : 2;
            if (worth > most) (first, most) = (control, worth);
        }
        return most <= 0 && Focus.FindConfirming(panel) is Button named ? named : first; // even if disabled, it shows which key confirms
    }

    /// <summary>
    /// Lists and buttons are often rebuilt by a press on one of them. The focus then stays at the same place, even if the control there is disabled now:
    /// elsewhere, a second press would do something else. If nothing is there any more, it goes to the first control, or to the nearest.
    /// </summary>
    public static Control? FindInPlace(FocusPanel panel, SceneObject? row, Vector2 place)
    {
        var around = row;
        while ((object?)around != null && around.IsGone) around = around.Parent; // removed by the press
        if (around == null || !Focus.IsWithin(around, panel.Object)) return null;
        candidates.Clear();
        around.FindInChildren(candidates);
        if (candidates.Find(one => one.IsActiveAndEnabled && Vector2.Distance(MiddleOf(one), place) < SamePlace) is Control same) return same;
        Control? next = null;
        float least = float.MaxValue;
        foreach (var control in Candidates(panel))
        {
            if (!Focus.IsWithin(control.Object, around)) continue;
            float away = Vector2.Distance(MiddleOf(control), place);
            if (control.IsFirst) away = MathF.Min(away, SamePlace);
            if (away < least) (next, least) = (control, away);
        }
        return next;
    }

    /// <summary>The next text field, line by line, and after the last one the first.</summary>
    public static InputField? NextField(FocusPanel panel, InputField from, int step)
    {
        List<InputField> fields = [.. Candidates(panel).OfType<InputField>().OrderBy(static field => MathF.Round(MiddleOf(field).Y / SamePlace))
            .ThenBy(static field => MiddleOf(field).X)];
        return fields.Count < 2 ? null : fields[(fields.IndexOf(from) + step + fields.Count) % fields.Count];
    }

    public static void ShowInList(Control control)
    {
        if (control.Object.FindInParents<ScrollView>() is ScrollView list) list.Show(control.Area);
    }

    /// <summary>
    /// Whether a list has scrolled the control out of sight. From outside, only visible controls are reached; within the list, arrows also lead beyond its
    /// edges.
    /// </summary>
    public static bool IsScrolledAway(Control control, Control? from = null)
    {
        for (var at = control.Object.Parent; at != null && (from == null || !Focus.IsWithin(from.Object, at)); at = at.Parent)
            if (at.Get<ScrollView>() is ScrollView list && !list.Window.Contains(MiddleOf(control))) return true;
        return false;
    }

    public static Vector2 MiddleOf(Control control) => control.Area.ScreenPoint(At.Middle);

    /// <summary>Scrolls a list without controls when the arrows lead nowhere else. Otherwise its end could not be reached with keys or gamepad.</summary>
    static void Read(FocusPanel panel, int notches)
    {
        var lists = new List<ScrollView>();
        panel.Object.FindInChildren(lists);
        foreach (var list in lists)
        {
            bool isToRead = list.IsActiveAndEnabled && list.ScrollsDown && !Candidates(panel).Exists(control => Focus.IsWithin(control.Object, list.Object));
            if (isToRead && list.Step(notches)) return;
        }
    }

    /// <summary>
    /// The nearest control in a direction. Controls to the side of it count as much further away; otherwise the far end of a row could not be reached.
    /// </summary>
    static Control? Next(FocusPanel panel, Control from, Vector2 towards)
    {
        var start = MiddleOf(from);
        var here = from.Area.BoundsOnScreen;
        Control? best = null;
        float most = 0, least = towards.X == 0 ? 0 : from is Choice or Slider or Toggle ? WellBeside : Beside;
        var list = towards.X == 0 ? from.Object.FindInParents<ScrollView>() : null;
        foreach (var control in Candidates(panel))
        {
            if (control == from || control.Card is Control card && (card != from || towards != Vector2.UnitY)) continue;
            if (towards.X == 0 && control.Object.FindInParents<ScrollView>() is ScrollView other && other != list && StandsBeside(from, other)
                && StandBeside(here, other.Window.BoundsOnScreen)) continue; // a list at the side is reached with left and right
            var way = (MiddleOf(control) - start) * new Vector2(1, -1);
            var there = control.Area.BoundsOnScreen;
            if (towards.X == 0 && control.Card != from && from.Card != control && StandBeside(here, there)) continue;
            float gap = towards.X != 0 ? Gap(here.Top, here.Bottom, there.Top, there.Bottom) : Gap(here.Left, here.Right, there.Left, there.Right);
            if (towards.X == 0 && control.Object.FindInParents<ScrollView>() is ScrollView entered && entered != list && entered.ScrollsDown
                && !StandsBeside(from, entered)) gap = 0; // a list counts as straight below, wherever the buttons of its rows are
            way = towards.X != 0 ? new(way.X, gap + MathF.Abs(way.Y) * OfMiddles) : new(gap + MathF.Abs(way.X) * OfMiddles, way.Y);
            float away = MathF.Max(1, way.Length()), straight = Vector2.Dot(way, towards) / away, nearness = MathF.Pow(straight, Straightness) / away;
            if (gap == 0) nearness *= InLine;
            if (IsScrolledAway(control, from))
            {
                if (towards.X != 0 && gap > 0) continue; // far along a list that lies above or below
                nearness *= OutOfSight;
            }
            if (list != null && !Focus.IsWithin(control.Object, list.Object)) nearness *= OutOfSight; // arrows leave a list only at its end
            if (straight <= least || nearness <= most) continue;
            if (towards.X != 0 && gap > 0 && (Spans(there, start.X) || Spans(here, there.MidX))) continue; // that lies above or below
            most = nearness;
            best = control;
        }
        return best;
    }

    /// <summary>
    /// When the focus enters a row, it goes to the selected control, if that is visible, instead of the nearest. A column at the side is entered at its near
    /// end.
    /// </summary>
    static Control Entrance(FocusPanel panel, Control from, Control next, Vector2 towards)
    {
        var row = next.Object.Parent!;
        if (Focus.IsWithin(from.Object, row)) return next;
        foreach (var control in Candidates(panel))
        {
            if (control.Object.Parent != row || IsScrolledAway(control, from)) continue;
            if (control.IsChosen && (MiddleOf(control) - MiddleOf(from)).X * towards.X >= 0) return control; // right never leads to the left
            if (towards.Y < 0 && LiesBetween(control, from, next) || towards.Y > 0 && LiesBetween(control, next, from)) next = control;
        }
        return next;
    }

    /// <summary>Whether two controls are side by side, even if one is a few pixels higher.</summary>
    static bool StandBeside(SKRect one, SKRect other) =>
        MathF.Min(one.Bottom, other.Bottom) - MathF.Max(one.Top, other.Top) > MathF.Min(one.Height, other.Height) / 2;

    static bool StandsBeside(Control control, ScrollView list)
    {
        var (one, other) = (control.Area.BoundsOnScreen, list.Window.BoundsOnScreen);
        return Gap(one.Left, one.Right, other.Left, other.Right) > 0;
    }

    /// <summary>Whether a control is below one and above another, however far to the side.</summary>
    static bool LiesBetween(Control control, Control above, Control below) =>
        control.Area.BoundsOnScreen.Bottom <= below.Area.BoundsOnScreen.Top && control.Area.BoundsOnScreen.Top >= above.Area.BoundsOnScreen.Bottom;

    static bool Spans(SKRect one, float x) => one.Left <= x && x <= one.Right;

    static float Gap(float low, float high, float otherLow, float otherHigh) => MathF.Max(0, MathF.Max(otherLow - high, low - otherHigh));

    static List<Control> Candidates(FocusPanel panel)
    {
        candidates.Clear();
        panel.Object.FindInChildren(candidates);
        if (panel.IsOpen)
            foreach (var frame in FocusFrame.All) frame.Object.FindInChildren(candidates);
        candidates.RemoveAll(static control => !control.IsUsable || StandsFarAside(control.Object));
        return candidates;
    }

    /// <summary>Whether the element is inside a part of a list that has not been laid out, so that its position is unknown.</summary>
    static bool StandsFarAside(SceneObject element)
    {
        for (var at = element.Parent; at != null; at = at.Parent)
            if (at.Get<Area>() is Area area && area.IsFarAside) return true;
        return false;
    }
}
