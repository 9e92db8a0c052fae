using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Workshop;

/// <summary>A thing to choose. Without an item it is free: the factory's own part, or none.</summary>
/// <param name="Name">in place of the item's own</param>
public sealed record PartChoice(StoreItem? Store, string Name = "")
{
    /// <summary>None: the item's own.</summary>
    public Texture? Photo { get; init; }

    /// <summary>Where there is no photo.</summary>
    public Icon Sign { get; init; } = Icons.Close;

    /// <summary>Cash, of something that the store does not know.</summary>
    public int Price { get; init; }

    /// <summary>What of it the player may not have yet, when it is made of several things.</summary>
    public StoreItem? LockedBy { get; init; }

    /// <summary>Takes it out of the list for good; only for what the player has made himself.</summary>
    public Action? Remove { get; init; }
    public string Title => Name.Length > 0 ? Name : Store?.displayName ?? "";

    /// <summary>For whoever does not see the list around it.</summary>
    public string FullName => Store?.displayName ?? Name;
}

/// <summary>A catalogue of parts that a panel offers for the car.</summary>
public sealed class PartList
{
    public required IReadOnlyList<PartChoice> Choices;

    /// <summary>The numbers of the choices that are on the car as it is seen now.</summary>
    public required Func<IEnumerable<int>> Worn;

    /// <summary>Puts one on the car, to look at.</summary>
    public required Action<int> Preview;

    /// <summary>What was looked at is off the car again.</summary>
    public Action? Reverted;

    /// <summary>Those of <see cref="Worn"/> that the list marks, when it is only about some of the car's places.</summary>
    public Func<IEnumerable<int>>? Marked;

    /// <summary>The panel reckons by itself what a choice costs.</summary>
    public bool AsksItself;
    public CustomizationListHeaderData[] Headers = [];
    public bool IsNeverForAdvert;
}

/// <summary>Something that the player tries out on the car. It is kept or taken back as a whole.</summary>
public sealed class LookChange
{
    public PartExchange Exchange = new();
    public string About = "";

    /// <summary>Also asks when there is nothing to pay.</summary>
    public bool AsksAlways;

    /// <summary>A part of the list waits to be bought.</summary>
    public bool IsPart;

    /// <summary>Writes the car's save. None: the car's looks without its decals.</summary>
    public Func<bool>? Commit;
    public Action? Kept, Reverted;

    /// <summary>It is on the car already: takes it off for good, in place of the way back.</summary>
    public Func<bool>? Remove;

    /// <summary>Can be had once more: copies it before it is kept, and puts the copy on the car afterwards.</summary>
    public Func<Action>? Duplicate;
}
