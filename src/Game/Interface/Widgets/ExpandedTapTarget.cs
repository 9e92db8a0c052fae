/*
 * Gives an element a larger area for presses through one child that catches them and reaches past
 * its edges. Frame compares the element's size with the size last built for and calls Rebuild when
 * they differ. Rebuild finds or makes the child, then sets its offsets.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>Makes a small element easier to tap: an invisible child extends beyond its edges, and passes events up to the element.</summary>
public sealed class ExpandedTapTarget : Component
{
    public const string ProxyObjectName = "__ExpandedTapTarget";

    public bool useMinSize = true;
    public Vector2 minSize = new(48, 48);
    public float extraHorizontal = 24, extraVertical = 24;
    public Vector2 offset;
    public Area? proxyRect;

    /// <summary>
    /// No element has a negative size, so the first Frame builds. Changes to the public fields are
    /// not noticed here: call Rebuild after them.
    /// </summary>
    Vector2 builtFor = new(-1);

    protected override void Frame()
    {
        if (builtFor != Area.Of(this).Size) Rebuild();
    }

    public void Rebuild()
    {
        builtFor = Area.Of(this).Size;
        var proxy = EnsureProxy();
        EnsureComponent<RaycastReceiver>(proxy.Object);
        proxy.IgnoresLayout = true;
        UpdateProxyOffsets(proxy);
        proxy.Object.SiblingIndex = int.MaxValue;
    }

    Area EnsureProxy()
    {
        // The stored child counts only while it still hangs under this object; otherwise one is
        // looked up by name before another is made.
        if (proxyRect != null && proxyRect.Object.Parent == Object) return proxyRect;
        var old = Object.Children.FirstOrDefault(child => child.Name == ProxyObjectName);
        return proxyRect = old != null ? Area.Of(old) : Area.Of(this).Child(ProxyObjectName);
    }

    void UpdateProxyOffsets(Area proxy)
    {
        // The extra margin comes on top of the minimum size: an element of 30 by 60 grows by 9 and
        // 0 on each side, then by 24, to 96 by 108.
        var grow = useMinSize ? Vector2.Max((minSize - Area.Of(this).Size) / 2, Vector2.Zero) : Vector2.Zero;
        grow += new Vector2(extraHorizontal, extraVertical);
        (proxy.AnchorMin, proxy.AnchorMax) = (Vector2.Zero, Vector2.One);
        (proxy.OffsetMin, proxy.OffsetMax) = (offset - grow, offset + grow);
        (proxy.Transform.LocalScale, proxy.Transform.LocalRotation) = (Vector3.One, Quaternion.Identity);
    }

    public static T EnsureComponent<T>(SceneObject element) where T : Component, new() => element.Get<T>() is T old ? old : element.Add<T>();
}
