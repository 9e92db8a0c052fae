namespace Kestrava.Engine.Drawing;

/// <summary>A shader text that the graphics driver refused, with its file and line.</summary>
public sealed class ShaderException(string message) : Exception(message);
