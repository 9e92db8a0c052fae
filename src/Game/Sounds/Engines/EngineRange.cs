/*
 * Describes each combustion engine as one fixed set of numbers and finds the right set for a car
 * id. EngineSynthesiser asks for it when it is first enabled and builds its voice from the result,
 * so a carId changed after that has no effect on the voice. The records are shared by every car of
 * a model and have init-only properties, so what varies from car to car, such as the seed, is
 * passed separately. Static fields are initialised from top to bottom, which makes their order
 * matter: intake modes, then engines, then the list that is searched.
 */
namespace Kestrava.Game.Sounds.Engines;

/// <summary>The game's combustion engines, by the id of the car that carries them. No two share a voice.</summary>
public static class EngineRange
{
    // A throttle for every cylinder, under open trumpets instead of an air box.
    static readonly (float, float, float)[] trumpets = [(170, 0.6f, 0.4f), (440, 0.25f, 1), (1180, 0.22f, 0.9f)];

    /// <summary>
    /// A property left out keeps its default from EngineCharacter: Saloon names no Charger,
    /// CabinSize or Wool and so gets None, 1 and 0.5. Engines whose layout has only L banks leave
    /// SecondBank and SecondBankLonger out. Roadster, Coupe and TrackCoupe hold the same trumpets
    /// array, so writing to an element would change all three. The layout and LimitRpm together set
    /// the highest firing rate: Hatch fires 1.5 times a turn, 160 times a second at 6400 rpm, while
    /// TrackCoupe reaches 5 × 150 = 750 at 9000. TrimDb and IdleLiftDb balance loudness against the
    /// other values, so retuning those calls for measuring again.
    /// </summary>
    public static readonly EngineCharacter
        Hatch = new("hatch", EngineLayout.Three, new([0.34f, 0.38f, 0.42f], 1.6f, 5, 1500, 0.35f))
        {
            CabinSize = 0.88f, Wool = 0.2f, TrimDb = 10.5f, IdleLiftDb = 2.6f, IdleRpm = 800, LimitRpm = 6400, PulseMs = 0.5f, Unlike = 0.1f, Intake = 0.35f,
            Clatter = 0.9f, Charger = Charger.Turbo, Pops = 0.05f,
        },
        HotHatch = new("hothatch", EngineLayout.BoxerFour, new([0.42f, 0.62f], 1.1f, 2, 3800, 0.35f))
        {
            CabinSize = 0.88f, Wool = 0.3f, TrimDb = 3.8f, IdleLiftDb = 6.4f, IdleRpm = 850, LimitRpm = 7200, PulseMs = 0.5f, Unlike = 0.08f,
            SecondBank = 0.95f, SecondBankLonger = 0.5f, Charger = Charger.Turbo, Pops = 0.5f,
        },
        Saloon = new("saloon", EngineLayout.Four, new([0.5f, 0.56f, 0.53f, 0.6f], 1.43f, 9, 1000, 0.97f))
        {
            TrimDb = 13, IdleLiftDb = 3.2f, IdleRpm = 800, LimitRpm = 6400, PulseMs = 0.7f, Unlike = 0.04f, Lumpy = 0.05f,
            Intake = 0.3f, Clatter = 0.8f, Pops = 0.05f,
        },
        FastSaloon = new("fastsaloon", EngineLayout.Six, new([0.55f, 0.6f, 0.65f], 1.6f, 4, 2200, 0.6f))
        {
            Wool = 0.85f, TrimDb = 8.6f, IdleLiftDb = 7.5f, IdleRpm = 750, LimitRpm = 7000, PulseMs = 0.44f, Unlike = 0.025f, Lumpy = 0.03f,
            Intake = 0.7f, Clatter = 0.3f, Charger = Charger.Turbo, Pops = 0.4f,
        },
        Estate = new("estate", EngineLayout.Five, new([0.5f, 0.62f, 0.45f, 0.7f, 0.55f], 1.7f, 4.5f, 1900, 0.6f))
        {
            CabinSize = 1.13f, Wool = 0.65f, TrimDb = 9.1f, IdleLiftDb = 7.2f, IdleRpm = 800, LimitRpm = 6300, PulseMs = 0.46f, Unlike = 0.1f, Intake = 0.7f,
            Charger = Charger.Turbo, Pops = 0.15f,
        },
        Suv = new("suv", EngineLayout.VSix, new([0.48f, 0.58f, 0.52f], 1.1f, 7, 1300, 1))
        {
            CabinSize = 1.22f, Wool = 0.75f, TrimDb = 9.7f, IdleLiftDb = 4, IdleRpm = 800, LimitRpm = 6000, PulseMs = 0.62f, Unlike = 0.06f,
            SecondBank = 0.7f, SecondBankLonger = 0.1f, Intake = 0.45f, Clatter = 0.5f, Charger = Charger.Turbo, Pops = 0.05f,
        },
        Pickup = new("pickup", EngineLayout.Six, new([0.7f, 0.85f, 0.6f], 3.48f, 3, 1200, 1.23f))
        {
            CabinSize = 0.94f, Wool = 0.15f, TrimDb = 8.4f, IdleLiftDb = 5.4f, IdleRpm = 650, LimitRpm = 4800, PulseMs = 0.9f, Breath = 0.35f, Unlike = 0.14f,
            Lumpy = 0.14f, Intake = 0.4f, Clatter = 1.3f, Pops = 0.03f,
        },
        Muscle = new("muscle", EngineLayout.CrossPlaneEight, new([0.55f, 0.7f, 0.6f, 0.78f], 2.2f, 4.1f, 2600, 0.81f))
        {
            Wool = 0.35f, TrimDb = 6.7f, IdleLiftDb = 8.4f, IdleRpm = 750, LimitRpm = 6600, PulseMs = 0.41f, Unlike = 0.08f, Lumpy = 0.22f,
            SecondBank = 0.71f, SecondBankLonger = 0.26f, Intake = 0.64f, Pops = 0.3f,
        },
        BigMuscle = new("bigmuscle", EngineLayout.CrossPlaneEight, new([0.6f, 0.75f, 0.66f, 0.82f], 1, 3.3f, 2300, 1.29f))
        {
            Wool = 0.4f, TrimDb = 4.7f, IdleLiftDb = 6.7f, IdleRpm = 750, LimitRpm = 6900, PulseMs = 0.88f, Unlike = 0.1f, Lumpy = 0.2f,
            SecondBank = 0.72f, SecondBankLonger = 1.51f, Intake = 0.43f, Breath = 0.3f, Charger = Charger.Supercharger, Pops = 0.35f,
        },
        Roadster = new("roadster", EngineLayout.Four, new([0.42f, 0.45f], 1.5f, 3.5f, 2600, 0.45f))
        {
            CabinSize = 0.8f, Wool = 0.05f, TrimDb = 6.1f, IdleLiftDb = 8.4f, IdleRpm = 850, LimitRpm = 7600, PulseMs = 0.38f, Unlike = 0.03f, Intake = 0.95f,
            IntakeModes = trumpets, Clatter = 0.5f, Pops = 0.35f,
        },
        Coupe = new("coupe", EngineLayout.FlatPlaneEight, new([0.5f, 0.54f], 0.9f, 2, 4200, 0.4f))
        {
            CabinSize = 0.85f, Wool = 0.35f, TrimDb = 5.2f, IdleLiftDb = 6.6f, IdleRpm = 850, LimitRpm = 7800, PulseMs = 0.36f, Unlike = 0.05f,
            SecondBank = 0.85f, SecondBankLonger = 0.1f, CabinLiftDb = 3, Intake = 0.9f, IntakeModes = trumpets, Pops = 0.6f,
        },
        TrackCoupe = new("trackcoupe", EngineLayout.UnevenTen, new([0.45f, 0.5f], 0.8f, 1.8f, 4800, 0.35f))
        {
            CabinSize = 0.85f, Wool = 0, TrimDb = 4.3f, IdleLiftDb = 8.6f, IdleRpm = 950, LimitRpm = 9000, PulseMs = 0.34f, Unlike = 0.05f, SecondBank = 0.85f,
            SecondBankLonger = 0.05f, CabinLiftDb = 3.2f, Intake = 1, IntakeModes = trumpets, Pops = 0.6f,
        },
        Supercar = new("supercar", EngineLayout.Twelve, new([0.48f, 0.5f, 0.52f], 1.5f, 4.5f, 3800, 0.68f))
        {
            CabinSize = 0.76f, Wool = 0.25f, TrimDb = 8.1f, IdleLiftDb = 5.3f, IdleRpm = 950, LimitRpm = 8800, PulseMs = 0.36f, Unlike = 0.03f, Lumpy = 0.03f,
            SecondBank = 0.9f, SecondBankLonger = 0.05f, CabinLiftDb = 4, Intake = 0.43f, Pops = 0.3f,
        };

    /// <summary>
    /// Only engines listed here can be found by id; one declared above but left out would silently
    /// sound like the saloon. The search runs from the front and compares names exactly, including
    /// case: "coupe" finds Coupe, but "Coupe" matches nothing and falls back to Saloon. If two
    /// entries had the same name, the first would win. The list must stay below the engines,
    /// because above them it would be filled with nulls and the search would fail on the first name
    /// it reads.
    /// </summary>
    public static readonly EngineCharacter[] All =
        [Hatch, HotHatch, Saloon, FastSaloon, Estate, Suv, Pickup, Muscle, BigMuscle, Roadster, Coupe, TrackCoupe, Supercar];

    /// <summary>The engine of a car model; a model that has none of its own yet gets the saloon's.</summary>
    public static EngineCharacter Of(string carId) => Array.Find(All, engine => engine.Name == carId) ?? Saloon;
}
