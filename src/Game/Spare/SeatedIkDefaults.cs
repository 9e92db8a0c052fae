using Kestrava.Engine.Numbers;
using Kestrava.Game.Characters.Seated;

namespace Kestrava.Game.Spare;

/// <summary>How firmly a seat holds a body unless its car says otherwise: as a new <see cref="IKTransformHandler"/> does.</summary>
public static class SeatedIkDefaults
{
    static readonly System.Reflection.FieldInfo[] settings =
        [.. typeof(IKTransformHandler).GetFields().Where(static field => field.FieldType == typeof(float) || field.FieldType == typeof(int))];
    static readonly IKTransformHandler untouched = new();

    /// <summary>Where its parts are stays as it is.</summary>
    public static void CopySeatHandlerDefaultsTo(IKTransformHandler handler)
    {
        foreach (var setting in settings) setting.SetValue(handler, setting.GetValue(untouched));
    }

    public static bool ApproximatelyMatchesSeatHandlerDefaults(IKTransformHandler handler) => Array.TrueForAll(settings, setting =>
        setting.GetValue(handler) is float own ? Maths.Approximately(own, (float)setting.GetValue(untouched)!)
            : Equals(setting.GetValue(handler), setting.GetValue(untouched)));
}
