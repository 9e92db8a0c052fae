using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Interface;

/// <summary>A screen or dialog that takes the focus while it is open and gives it back when it closes.</summary>
public sealed class FocusPanel : Component
{
    internal Control? Returns;
    internal (SceneObject? Row, Vector2 Place) Left; // where the focus was

    /// <summary>The focus can also reach the buttons around the screen, see <see cref="FocusFrame"/>. Not for dialogs.</summary>
    public bool IsOpen;

    /// <summary>Stays above all other panels, like a loading screen: those that open meanwhile get the focus only when it closes.</summary>
    public bool StaysOnTop;

    protected internal override void Enabled() => Focus.Open(this);
    protected internal override void Disabled() => Focus.Close(this);
}

/// <summary>Buttons around every screen, such as the back button and the balances.</summary>
public sealed class FocusFrame : Component
{
    internal static readonly List<FocusFrame> All = [];

    protected internal override void Enabled() => All.Add(this);
    protected internal override void Disabled() => All.Remove(this);
}
