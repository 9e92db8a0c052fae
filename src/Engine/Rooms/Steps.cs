namespace Kestrava.Engine.Rooms;

/// <summary>Numbers that are sent with fewer bits than they have in memory.</summary>
public static class Steps
{
    /// <summary>Converts a float to a whole number of steps, limited to what the bits can hold; 0 for NaN.</summary>
    public static uint Count(float value, float step, int bits)
    {
        double most = (1L << (bits - 1)) - 1;
        double count = Math.Round((double)value / step);
        return double.IsNaN(count) ? 0 : (uint)(long)Math.Clamp(count, -most, most);
    }

    /// <summary>Restores the sign of a number with so many bits.</summary>
    public static int Signed(uint word, int bits) => (int)(word << (32 - bits)) >> (32 - bits);
}
