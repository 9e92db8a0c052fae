using System.Numerics;

namespace Kestrava.Engine.Input;

public enum TouchPhase { Began, Moved, Held, Ended, Cancelled }

/// <summary>One finger in this frame, in pixels from the upper left corner.</summary>
public record struct Touch(long Finger, TouchPhase Phase, Vector2 Position, Vector2 Move);
