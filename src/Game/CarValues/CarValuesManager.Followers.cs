using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarValues;

/// <summary>Components that read the car's values, at once and again after each change.</summary>
public sealed partial class CarValuesManager
{
    sealed record Follower(Component Component, ushort Groups, Action<CarValuesManager> Read)
    {
        /// <summary>Position in the order of notification: that of the last of its groups.</summary>
        public int Place { get; } = Array.FindLastIndex(toldInOrder, told => (Groups & told.Groups) == told.Groups);
    }

    Follower[] followers = []; // never changed in place: a follower may add another one while all are being notified

    /// <summary>
    /// Calls <paramref name="read"/> now and after every change of these groups, once if several have changed, but only while the car can be driven. Ends when
    /// the component is destroyed.
    /// </summary>
    public void Follow(Component component, ushort groups, Action<CarValuesManager> read)
    {
        followers = [.. followers.Append(new(component, groups, read)).Where(static one => one.Component != null).OrderBy(static one => one.Place)];
        if (IsReadyForConsumers) read(this);
    }

    void TellFollowers(ushort flags)
    {
        if (followers.Length == 0 || !IsReadyForConsumers) return;
        foreach (var follower in followers)
            if ((follower.Groups & flags) != 0 && follower.Component != null) follower.Read(this);
    }
}
