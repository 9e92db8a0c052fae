namespace Kestrava.Engine.Input;

/// <summary>A key that went down or repeats, or the text that the keyboard's layout made of it.</summary>
public readonly record struct Keystroke(Key Key, string? Text, bool WithCtrl, bool WithShift);
