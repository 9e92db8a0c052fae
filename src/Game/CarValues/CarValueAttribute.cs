namespace Kestrava.Game.CarValues;

/// <summary>
/// A replicated property that is one of the car's values. A source generator notifies its group of listeners when the value has changed, and copies it from and
/// to the field of the same name in the records that <see cref="SavedInAttribute"/> lists.
/// </summary>
[AttributeUsage(AttributeTargets.Property)]
sealed class CarValueAttribute(ushort groups) : Attribute
{
    public ushort Groups { get; } = groups;

    /// <summary>The name of that field, if it is a different one.</summary>
    public string? SavedAs { get; set; }
}

/// <summary>For each of these records a source generator writes <c>ReadFrom(record)</c> and <c>CopyTo(record)</c>.</summary>
[AttributeUsage(AttributeTargets.Class)]
sealed class SavedInAttribute(params Type[] records) : Attribute
{
    public Type[] Records { get; } = records;
}
