using System.Text.Json;

namespace Kestrava.Server;

/// <summary>JSON names are in snake_case, as the game expects them.</summary>
static class Json
{
    public static readonly JsonSerializerOptions Options = new(JsonSerializerDefaults.Web) { PropertyNamingPolicy = JsonNamingPolicy.SnakeCaseLower };
}
