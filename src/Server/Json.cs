using System.Text.Json;

namespace Kestrava.Server;

/// <summary>Names are written like_this, as the game reads them.</summary>
static class Json
{
    public static readonly JsonSerializerOptions Options = new(JsonSerializerDefaults.Web) { PropertyNamingPolicy = JsonNamingPolicy.SnakeCaseLower };
}
