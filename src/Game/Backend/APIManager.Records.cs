using System.Text.Json.Serialization;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Backend;

/// <summary>What travels between the game and its server.</summary>
public sealed partial class APIManager
{
    public sealed class UserProfile
    {
        public string? UserId { get; set; }
        public string? Username { get; set; }
    }

    public sealed class UnifiedLoginResponse
    {
        public string? UserId { get; set; }
        public string? Username { get; set; }
        public TokenInfo? Token { get; set; }
        public bool IsNewUser { get; set; }
    }

    public sealed class TokenInfo
    {
        public string? AccessToken { get; set; }
        public DateTime ExpiresAt { get; set; }
    }

    /// <summary>A car on its way to the server.</summary>
    public sealed class UserCarData
    {
        [JsonPropertyName("car_name")] public string CarName { get; set; } = ""; // the owned-car key
        [JsonPropertyName("car_data")] public CarValuesData? CarData { get; set; }
    }

    /// <summary>A car in the server's list.</summary>
    public sealed class UserCarResponse
    {
        [JsonPropertyName("id")] public string? Id { get; set; }
        [JsonPropertyName("car_name")] public string? CarName { get; set; } // the owned-car key
        [JsonPropertyName("car_data")] public CarValuesData? CarData { get; set; }
        [JsonPropertyName("status")] public string? Status { get; set; }
        [JsonPropertyName("updated_at")] public DateTime? UpdatedAt { get; set; }
    }
}
