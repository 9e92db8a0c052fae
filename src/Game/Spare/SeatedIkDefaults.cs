using Kestrava.Engine.Numbers;
using Kestrava.Game.Characters.Seated;

namespace Kestrava.Game.Spare;

/// <summary>The default settings for how a seat holds a body: those of a new <see cref="IKTransformHandler"/>.</summary>
public static class SeatedIkDefaults
{
    static readonly System.Reflection.FieldInfo[] settings =
        [.. typeof(IKTransformHandler).GetFields().Where(static field => field.FieldType == typeof(float) || field.FieldType == typeof(int))];
    static readonly IKTransformHandler untouched = new();

    /// <summary>Copies the numeric settings only; references to body parts stay unchanged.</summary>
    public static void CopySeatHandlerDefaultsTo(IKTransformHandler handler)
    {
        foreach (var setting in settings) setting.SetValue(handler, setting.GetValue(untouched));
    }

    public static bool ApproximatelyMatchesSeatHandlerDefaults(IKTransformHandler handler) => Array.TrueForAll(settings, setting =>
        setting.GetValue(handler) is float own ? Maths.Approximately(own, (float)setting.GetValue(untouched)!)
            : Equals(setting.GetValue(handler), setting.GetValue(untouched)));
}
