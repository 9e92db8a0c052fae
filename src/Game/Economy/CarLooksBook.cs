using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>The parts of a car, with the choice that they belong to, as the server and this device last agreed on them.</summary>
public sealed record AgreedLooks(long Chosen, Dictionary<string, int> Parts);

/// <summary>
/// A player may change one car on two devices that do not hear of each other. The car then wears his last choice; the parts of the other one go into the
/// backpack again, and those that came off for them leave it.
/// </summary>
static class CarLooksBook
{
    /// <summary>Before the car's save follows what the server has.</summary>
    public static void Hear(string ownedCarKey, CarValuesData there)
    {
        if (Ledger.AgreedLooks is not { } book || book.GetValueOrDefault(ownedCarKey) is var agreed && agreed?.Chosen == there.looksChosen) return;
        var here = CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(ownedCarKey));
        if (agreed is not null && here is not null && here.looksChosen != agreed.Chosen && here.looksChosen != there.looksChosen)
        {
            var outdone = here.looksChosen > there.looksChosen ? there : here;
            Backpack.Follow(Backpack.Compare(CountParts(ownedCarKey, outdone), agreed.Parts));
        }
        book[ownedCarKey] = new(there.looksChosen, CountParts(ownedCarKey, there));
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
    }

    /// <summary>Until the server has answered, nobody knows which looks it has.</summary>
    public static void Forget(string ownedCarKey, CarValuesData sent)
    {
        if (Ledger.AgreedLooks is not { } book || !book.TryGetValue(ownedCarKey, out var agreed) || agreed.Chosen == sent.looksChosen) return;
        book.Remove(ownedCarKey);
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
    }

    static Dictionary<string, int> CountParts(string ownedCarKey, CarValuesData car)
    {
        var parts = new Dictionary<string, int>(StringComparer.Ordinal);
        if (car.visual is not null)
            InstalledCosmeticParts.Visit(car.visual, CarJsonHandler.FindModel(ownedCarKey), item =>
            {
                if (item is { id.Length: > 0, ownership: OwnershipModel.ReusablePart }) parts[item.id] = parts.GetValueOrDefault(item.id) + 1;
            });
        return parts;
    }
}
