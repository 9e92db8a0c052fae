namespace Kestrava.Engine.Interface;

/// <summary>The system's clipboard; without a window, a text of the game's own.</summary>
public static class Clipboard
{
    static string own = "";
    static Func<string>? read;
    static Action<string>? write;

    public static string Text
    {
        get => read is null ? own : read();
        set
        {
            own = value;
            write?.Invoke(value);
        }
    }

    internal static void Connect(Func<string> reader, Action<string> writer) => (read, write) = (reader, writer);
}
