namespace Kestrava.Engine.Input;

/// <summary>How the four buttons on the right of a pad are named. Pads with the same names call their shoulders the same too.</summary>
public enum PadFace { Letters, MirroredLetters, Shapes }

/// <summary>
/// What is printed on the pad in the player's hands. A <see cref="PadButton"/> is a place; signs name it after the letters that most pads have there,
/// and ask here, so that nobody reads A where his pad has it on the button that leads back.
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

    /// <summary>Of the pad that was used last.</summary>
    public static PadFace Face { get; set; }

    /// <summary>"LB RB" is "L1 R1" on a pad with shapes.</summary>
    public static string Of(string buttons) => (Face switch { PadFace.Shapes => shapes, PadFace.MirroredLetters => mirrored, _ => letters }).Of(buttons);

    internal static void Reset() => Face = PadFace.Letters;
}
