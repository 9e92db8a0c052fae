namespace Kestrava.Game.Social.Friends;

/// <summary>What somebody is to the local player.</summary>
public enum FriendStatus
{
    None,
    /// <summary>The player has asked him.</summary>
    Pending,
    /// <summary>He has asked the player.</summary>
    Incoming,
    Friend,
}

/// <summary>A friend, and where he was last seen.</summary>
public sealed class FriendData(string userId, string? username, int selectedProfilePictureId)
{
    public string UserId = userId;
    public string Username = string.IsNullOrEmpty(username) ? "Unknown" : username;
    public int SelectedProfilePictureId = selectedProfilePictureId;
    public bool AppOnline, InRoom;
    public string? GameId, Region; // of his room; like what follows, only with InRoom
    public bool? IsPrivate;

    public FriendData Clone() => (FriendData)MemberwiseClone();
}
