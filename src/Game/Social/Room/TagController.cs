using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Vehicles;
using SkiaSharp;

namespace Kestrava.Game.Social.Room;

/// <summary>A player's name tag, over their head, the car they sit in, or their parked car. Holding it for a moment opens the player's details.</summary>
public sealed class TagController : Component
{
    const double LooksForCarEvery = 0.5; // s
    const float OverHead = 1.93f, OverCar = 1.98f, OverPrice = 2.4f; // m above the ground, to its lower edge
    const float FullSizeAt = 9, SmallestScale = 0.05f, LargestScale = 8, SeenWithin = 180; // m; scale factors; m
    const float BesideCar = 12; // m; closer than this, the tags of player and car would overlap
    const float Middle = 0.22f, RowHeight = 0.42f; // m above its lower edge, at its usual size
    const float RowsPerSecond = 5, UnitsPerMetre = 90;

    [Needed] public CharacterManager character = null!;
    [Needed] public WorldCanvas canvas = null!;
    [Needed] public TagLook label = null!;
    public float fillDuration = 0.9f; // s

    /// <summary>Marks the player's parked car instead of the player.</summary>
    public bool marksParkedCar;

    float _currentFillTime;
    VehicleManager? parkedCar;
    bool standsBesidePrice;
    double nextLook;
    Vector3 foot; // the middle of the lower edge, before avoiding other tags
    float distance, scale, rowsUp = -1;
    int seat;
    Plate plate;

    /// <summary>The part of the screen it covers, in view coordinates divided by depth; without width while it is not visible.</summary>
    readonly record struct Plate(float X, float Y, float HalfWidth, float Height)
    {
        public bool Covers(Plate other) => MathF.Abs(X - other.X) < HalfWidth + other.HalfWidth && MathF.Abs(Y - other.Y) < 0.99f * Height;
    }

    public static TagController New(CharacterManager character, bool marksParkedCar = false)
    {
        var tag = new SceneObject("Name tag");
        var canvas = tag.Add<WorldCanvas>(canvas =>
        {
            (canvas.Size, canvas.UnitsPerMetre, canvas.PixelsPerUnit) = (new(TagLook.Width, TagLook.Height), UnitsPerMetre, 3);
            (canvas.FacesCamera, canvas.Shines, canvas.PaintsEvery, canvas.PaintedWithin) = (true, true, WorldCanvas.Once, SeenWithin);
        });
        var label = canvas.Area.Child<TagLook>("Label", look => look.Show(character.Nickname));
        label.Area.Fill();
        return tag.Add<TagController>(made =>
            (made.character, made.canvas, made.label, made.marksParkedCar) = (character, canvas, label, marksParkedCar));
    }

    protected override void Frame()
    {
        canvas.PaintsEvery = label.IsHeld || label.Fill > 0 ? 0 : WorldCanvas.Once;
        _currentFillTime = label.IsHeld ? _currentFillTime + Clock.FrameTime : 0;
        label.Fill = _currentFillTime / fillDuration;
        if (_currentFillTime < fillDuration) return;
        label.IsHeld = false;
        PlayerDetailPanel.Instance?.Show(character, returnToPlayerListOnClose: false);
    }

    // ---- position

    /// <summary>Sorts by distance, and within one car puts the driver first.</summary>
    public static int Compare(TagController one, TagController other) =>
        one.distance != other.distance ? one.distance.CompareTo(other.distance) : one.seat.CompareTo(other.seat);

    /// <summary>Places the tag, and scales it with distance so that it keeps its size on screen.</summary>
    public void Follow(Camera? camera)
    {
        FindParkedCar();
        var car = marksParkedCar ? parkedCar : character.currentVehicle;
        seat = marksParkedCar || car == null ? 0 : character.GetCurrentSeatIndex();
        var (place, height) = car != null ? (car.Transform, car.IsForSale ? OverPrice : OverCar)
            : (character.Transform, standsBesidePrice ? OverPrice : OverHead);
        foot = place.Position + Vector3.UnitY * height;
        var seen = camera != null ? Vector3.Transform(foot, camera.WorldToCamera) : default;
        distance = seen.Length();
        scale = IsNeeded(car) && distance < SeenWithin ? Math.Clamp(distance / FullSizeAt, SmallestScale, LargestScale) : 0;
        float size = scale / seen.Z;
        plate = scale > 0 && seen.Z > 0 ? new(seen.X / seen.Z, seen.Y / seen.Z, label.PlateWidth / UnitsPerMetre / 2 * size, RowHeight * size) : default;
    }

    /// <summary>Moves the tag above nearer ones that it would cover, so that the names in a car or in a row of cars read like a list.</summary>
    public void Hang(ReadOnlySpan<TagController> nearer)
    {
        float ownY = plate.Y;
        for (int i = 0; i < nearer.Length && plate.Height > 0; i++)
        {
            if (!nearer[i].plate.Covers(plate)) continue;
            plate = plate with { Y = nearer[i].plate.Y + nearer[i].plate.Height };
            i = -1; // check again: another tag may be in the way there
        }
        float wanted = plate.Height > 0 ? (plate.Y - ownY) / plate.Height : 0;
        rowsUp = rowsUp < 0 ? wanted : Maths.MoveTowards(rowsUp, wanted, RowsPerSecond * Clock.FrameTime);
        Transform.LocalScale = new(scale);
        Transform.Position = foot + Vector3.UnitY * ((Middle + rowsUp * RowHeight) * scale);
    }

    /// <summary>Finds the player's parked car. It gets no tag if it is occupied, for sale (it shows its price then), or close to its owner.</summary>
    void FindParkedCar()
    {
        if (Clock.Time < nextLook) return;
        nextLook = Clock.Time + LooksForCarEvery;
        parkedCar = VehicleManager.FindVehicleOwnedBy(character.UserId);
        bool isBeside = parkedCar != null && IsBeside(parkedCar);
        standsBesidePrice = isBeside && parkedCar!.IsForSale;
        if (parkedCar != null && (parkedCar.PassengerCount > 0 || parkedCar.IsForSale || isBeside)) parkedCar = null;
    }

    bool IsBeside(VehicleManager car) => Vector3.Distance(character.Transform.Position, car.Transform.Position) < BesideCar;

    /// <summary>Hides the tags of people in the local player's car, which would hang in front of the windscreen.</summary>
    bool IsNeeded(VehicleManager? car) => marksParkedCar ? car != null
        : character.CharacterVisible && !(car != null && CharacterManager.LocalInstance is CharacterManager player && player.currentVehicle == car);
}

/// <summary>The name on a dark plate; a line below it fills while it is held.</summary>
public sealed class TagLook : Graphic, IPointerDown, IPointerUp
{
    public const float Width = 220, Height = 40;

    string shown = "";

    public float Fill;
    public bool IsHeld;

    public TagLook() => CatchesTouches = true;

    public float PlateWidth { get; private set; }

    public void Show(string name)
    {
        shown = PlayerText.HarmlessName(name);
        while (shown.Length > 1 && Pen.WidthOf(shown, Letters.Lead) > Width - 28) shown = shown.TrimEnd('…')[..^1] + "…";
        PlateWidth = Pen.WidthOf(shown, Letters.Lead) + 26;
    }

    public void PointerDown(PointerEvent e) => IsHeld = true;
    public void PointerUp(PointerEvent e) => IsHeld = false;

    protected override void Draw(Pen pen)
    {
        float left = (pen.Width - PlateWidth) / 2;
        pen.Box(SKRect.Create(left, 3, PlateWidth, Height - 6), Ink.Night.WithAlpha(170), (Height - 6) / 2);
        if (Fill > 0) pen.Box(SKRect.Create(left + 13, Height - 9, (PlateWidth - 26) * Math.Min(Fill, 1), 3), Ink.Ember, 1.5f);
        pen.Text(shown, pen.Width / 2, Height / 2, Letters.Lead, Ink.Light, 0.5f);
    }
}
