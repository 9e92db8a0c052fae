namespace Kestrava.Game.Social.Friends;

/// <summary>Another user's relation to the local player.</summary>
public enum FriendStatus
{
    None,
    /// <summary>The local player has sent a request.</summary>
    Pending,
    /// <summary>The other user has sent a request.</summary>
    Incoming,
    Friend,
}

/// <summary>A friend, and where they were last seen.</summary>
public sealed class FriendData(string userId, string? username, int selectedProfilePictureId)
{
    public string UserId = userId;
    public string Username = string.IsNullOrEmpty(username) ? "Unknown" : username;
    public int SelectedProfilePictureId = selectedProfilePictureId;
    public bool AppOnline, InRoom;
    public string? GameId, Region; // of the friend's room; like IsPrivate, only set with InRoom
    public bool? IsPrivate;

    public FriendData Clone() => (FriendData)MemberwiseClone();
}
