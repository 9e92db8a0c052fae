namespace Kestrava.Engine.Rooms;

/// <summary>Numbers that travel in fewer bits than they have here.</summary>
public static class Steps
{
    /// <summary>A float as a whole number of steps, held inside what the bits can say; 0 for what is no number.</summary>
    public static uint Count(float value, float step, int bits)
    {
        double most = (1L << (bits - 1)) - 1;
        double count = Math.Round((double)value / step);
        return double.IsNaN(count) ? 0 : (uint)(long)Math.Clamp(count, -most, most);
    }

    /// <summary>Gives a number of so many bits its sign back.</summary>
    public static int Signed(uint word, int bits) => (int)(word << (32 - bits)) >> (32 - bits);
}
