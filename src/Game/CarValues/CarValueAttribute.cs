namespace Kestrava.Game.CarValues;

/// <summary>
/// A replicated property that is one of the car's values. The compiler tells its group of listeners when it has got another content, and carries it
/// from and to the field of the same name in the records that <see cref="SavedInAttribute"/> lists.
/// </summary>
[AttributeUsage(AttributeTargets.Property)]
sealed class CarValueAttribute(ushort groups) : Attribute
{
    public ushort Groups { get; } = groups;

    /// <summary>The field's name where it is another one.</summary>
    public string? SavedAs { get; set; }
}

/// <summary>For each of these records the compiler writes <c>ReadFrom(record)</c> and <c>CopyTo(record)</c>.</summary>
[AttributeUsage(AttributeTargets.Class)]
sealed class SavedInAttribute(params Type[] records) : Attribute
{
    public Type[] Records { get; } = records;
}
