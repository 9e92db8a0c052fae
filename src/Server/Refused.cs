namespace Kestrava.Server;

/// <summary>A wish that the rules forbid. Nothing of it happens, and the player reads why.</summary>
sealed class Refused(int status, string reason) : Exception(reason)
{
    public int Status => status;
}
