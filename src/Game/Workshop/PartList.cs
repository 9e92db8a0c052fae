using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Workshop;

/// <summary>An entry of a <see cref="PartList"/>. Without a store item it is free: the stock part, or no part.</summary>
/// <param name="Name">overrides the item's own name</param>
public sealed record PartChoice(StoreItem? Store, string Name = "")
{
    /// <summary>If null, the item's own photo is shown.</summary>
    public Texture? Photo { get; init; }

    /// <summary>Shown when there is no photo.</summary>
    public Icon Sign { get; init; } = Icons.Close;

    /// <summary>In cash, for choices that are no store items.</summary>
    public int Price { get; init; }

    /// <summary>For a choice of several items: the one that is locked.</summary>
    public StoreItem? LockedBy { get; init; }

    /// <summary>Deletes it from the list for good; only for the player's own creations.</summary>
    public Action? Remove { get; init; }
    public string Title => Name.Length > 0 ? Name : Store?.displayName ?? "";

    /// <summary>For texts outside the list, where no heading says what kind of part it is.</summary>
    public string FullName => Store?.displayName ?? Name;
}

/// <summary>A catalogue of parts that a panel offers for the car.</summary>
public sealed class PartList
{
    public required IReadOnlyList<PartChoice> Choices;

    /// <summary>Indices of the choices that are on the car now, previews included.</summary>
    public required Func<IEnumerable<int>> Worn;

    /// <summary>Puts a choice on the car as a preview.</summary>
    public required Action<int> Preview;

    /// <summary>Called after a preview was undone.</summary>
    public Action? Reverted;

    /// <summary>The subset of <see cref="Worn"/> that the list marks, when it is only about some places on the car, such as one axle.</summary>
    public Func<IEnumerable<int>>? Marked;

    /// <summary>The panel computes the price and asks the player itself.</summary>
    public bool AsksItself;
    public CustomizationListHeaderData[] Headers = [];
    public bool IsNeverForAdvert;
}

/// <summary>A previewed change of the car's looks, which is kept or undone as a whole.</summary>
public sealed class LookChange
{
    public PartExchange Exchange = new();
    public string About = "";

    /// <summary>Asks the player even if the change is free.</summary>
    public bool AsksAlways;

    /// <summary>The change is a part from the list, not just an adjustment.</summary>
    public bool IsPart;

    /// <summary>Writes the car's save. If null, the car's looks are saved without decals.</summary>
    public Func<bool>? Commit;
    public Action? Kept, Reverted;

    /// <summary>Makes the same adjustments again after they were undone because another part was selected. Only for adjustments that are free.</summary>
    public Action? Repeat;

    /// <summary>For things already on the car: removes them for good. Replaces the undo button.</summary>
    public Func<bool>? Remove;

    /// <summary>Copies the thing before it is kept, and returns the action that puts the copy on the car afterwards.</summary>
    public Func<Action>? Duplicate;
}
