namespace Kestrava.Engine.Drawing;

/// <summary>Thrown when the graphics driver rejects a shader. The message names the file and line.</summary>
public sealed class ShaderException(string message) : Exception(message);
