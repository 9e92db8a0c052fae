namespace Kestrava.Server;

/// <summary>A request that the rules forbid. All of it is rolled back, and the player reads the reason.</summary>
sealed class Refused(int status, string reason) : Exception(reason)
{
    public int Status => status;
}
