using Kestrava.Engine.Content;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Hud;

/// <summary>
/// Shows the most useful keys on a player's first drive, because nobody would look for them in the settings. How to drive off is shown until the player
/// has done it; after that, how to bring back the car's key hints, which soon disappear.
/// </summary>
public sealed class FirstDriveKeys : Component
{
    const string SeenKey = "first_drive_keys_seen";
    const float Lasts = 30, LearnsToDrive = 3; // seconds of driving
    const float Moving = 2; // metres a second

    [Needed] public CanvasElementsManager canvas = null!;
    [Needed] public KeyHint drive = null!, nitro = null!, recover = null!, again = null!;

    float left = Lasts;

    public static void Add(Area screen, CanvasElementsManager canvas)
    {
        if (Preferences.GetInt(SeenKey) != 0) return;
        var row = screen.Row(26, name: "First keys").Hang(At.Bottom, x: -12, y: Surfaces.Margin + 62);
        var drive = row.KeyHint(RoadKeys.Drive, "Drive");
        row.KeyHint(RoadKeys.Handbrake, "Handbrake");
        row.KeyHint(RoadKeys.Drift, "Drift mode"); // without it no drift is counted or paid
        var nitro = row.KeyHint(RoadKeys.Nitro, "Nitro");
        var recover = row.KeyHint(RoadKeys.Recover, "Back on its wheels");
        var again = row.KeyHint(RoadKeys.Keys, "Show keys");
        StepsBack.Add(row, namesKeys: true);
        row.Object.Add<FirstDriveKeys>(keys =>
            (keys.canvas, keys.drive, keys.nitro, keys.recover, keys.again) = (canvas, drive, nitro, recover, again));
    }

    protected override void Frame()
    {
        if (canvas.currentVehicle == null) return;
        var car = canvas.currentVehicle.carManager;
        nitro.Object.SetActive(car.carValuesManager.NitroCapacity > 0);
        bool canDrive = left < Lasts - LearnsToDrive;
        drive.Object.SetActive(!canDrive);
        recover.Object.SetActive(canDrive);
        again.Object.SetActive(canDrive && again.Hint.Text.Length > 0);
        if (car.carRigidbody.Velocity.Length() < Moving) return;
        left -= Clock.FrameTime;
        if (left > 0) return;
        Preferences.SetInt(SeenKey, 1);
        Object.SetActive(false);
    }
}
