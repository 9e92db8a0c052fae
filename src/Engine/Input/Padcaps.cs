namespace Kestrava.Engine.Input;

/// <summary>How the four buttons on the right of a gamepad are labelled. Gamepads with the same labels there also label their shoulder buttons alike.</summary>
public enum PadFace { Letters, MirroredLetters, Shapes }

/// <summary>
/// What is printed on the player's gamepad. A <see cref="PadButton"/> is a position, and hints name it after the letter that most gamepads have there. They are
/// translated here: on some gamepads, the button labelled A is the one that goes back.
/// </summary>
public static class Padcaps
{
    static readonly Signs letters = new([]);
    static readonly Signs mirrored = new(new()
    {
        ["A"] = "B", ["B"] = "A", ["X"] = "Y", ["Y"] = "X", ["LB"] = "L", ["RB"] = "R", ["LT"] = "ZL", ["RT"] = "ZR", ["SEL"] = "−", ["≡"] = "+",
    });
    static readonly Signs shapes = new(new()
    {
        ["A"] = "✕", ["B"] = "○", ["X"] = "□", ["Y"] = "△", ["LB"] = "L1", ["RB"] = "R1", ["LT"] = "L2", ["RT"] = "R2",
    });

    /// <summary>The labels of the gamepad that was used last.</summary>
    public static PadFace Face { get; set; }

    /// <summary>Translates a hint: "LB RB" becomes "L1 R1" on a gamepad with shapes.</summary>
    public static string Of(string buttons) => (Face switch { PadFace.Shapes => shapes, PadFace.MirroredLetters => mirrored, _ => letters }).Of(buttons);

    internal static void Reset() => Face = PadFace.Letters;
}
