/*
 * Turns the status and body of an HTTP answer into an ApiResponse<T>, so that callers read
 * failures from the result. A good body goes through BuildJsonSuccessResponse, which also records
 * a parsing fault as an error. A refusal goes through BuildErrorResponse, which searches the body
 * for a message with ExtractErrorMessage and FindMessage. AnswerLocally makes the same kind of
 * result without a request.
 */
using System.Net;
using System.Text;
using System.Text.Json;
using Kestrava.Game.Interface;

namespace Kestrava.Game.Backend;

/// <summary>The responses of the server, and how they are parsed.</summary>
public sealed partial class APIManager
{
    const string NoSession = "Not authenticated or session expired.";
    const int MostMessages = 3; // of a list of errors
    /// <summary>
    /// The order is the priority: FindMessage takes the first key that yields a message.
    /// TryGetProperty is case-sensitive, hence both spellings of some keys.
    /// </summary>
    static readonly string[] messageKeys = ["detail", "message", "error", "Message", "Error", "msg"];

    /// <summary>A response without its type of data, enough to describe a failure.</summary>
    public interface IApiResponse
    {
        long StatusCode { get; }
        string? Error { get; }
        string? ResponseText { get; }
        bool IsSuccess { get; }
        string Reason { get; }
    }

    public sealed class ApiResponse<T> : IApiResponse
    {
        public long StatusCode { get; set; } // HTTP status; 0 without a response
        public T? Data { get; set; }
        public string? Error { get; set; }
        public string? ResponseText { get; set; }
        /// <summary>
        /// The status alone is not enough: a 200 whose body could not be parsed has an Error and
        /// counts as a failure.
        /// </summary>
        public bool IsSuccess => StatusCode is >= 200 and <= 299 && string.IsNullOrEmpty(Error);

        /// <summary>Why it failed, in words for the player.</summary>
        public string Reason => StatusCode is 0 or (long)HttpStatusCode.Unauthorized ? "No connection"
            : string.IsNullOrEmpty(Error) ? "Action failed." : PlayerText.Harmless(Error);
    }

    internal static ApiResponse<T> BuildJsonSuccessResponse<T>(HttpStatusCode status, byte[] body)
    {
        // Binary data is handed on undecoded, and ResponseText stays null. The cast goes through
        // object because the compiler cannot convert byte[] to T directly.
        if (typeof(T) == typeof(byte[])) return new() { StatusCode = (long)status, Data = (T)(object)body };
        string text = Encoding.UTF8.GetString(body);
        var response = new ApiResponse<T> { StatusCode = (long)status, ResponseText = text };
        try
        {
            response.Data = DeserializeResponseBody<T>(text);
        }
        catch (Exception fault) when (fault is JsonException or NotSupportedException or FormatException)
        {
            response.Error = $"Failed to parse response body: {fault.Message}";
        }
        return response;
    }

    /// <summary>
    /// A blank body is no error but gives the default, so Data can be null in a successful
    /// response. A string is the raw body, with any JSON quotes still around it.
    /// </summary>
    static T? DeserializeResponseBody<T>(string text) =>
        string.IsNullOrWhiteSpace(text) ? default : typeof(T) == typeof(string) ? (T)(object)text : JsonSerializer.Deserialize<T>(text, json);

    /// <summary>
    /// A body that is not JSON, such as an HTML error page, yields no message, so fallbackError is
    /// used.
    /// </summary>
    internal static ApiResponse<T> BuildErrorResponse<T>(HttpStatusCode status, string? text, string? fallbackError) =>
        new() { StatusCode = (long)status, ResponseText = text, Error = ExtractErrorMessage(text) ?? fallbackError };

    /// <summary>A response that is created here, without asking the server.</summary>
    static ApiResponse<T> AnswerLocally<T>(HttpStatusCode status, string? error = null, T? data = default) =>
        new() { StatusCode = (long)status, Error = error, Data = data };

    /// <summary>
    /// After a success, callers can loop over Data without a null check, even if the body was blank
    /// or "null". A failed response keeps its null.
    /// </summary>
    static ApiResponse<List<T>> EnsureListData<T>(ApiResponse<List<T>> response)
    {
        if (response.IsSuccess) response.Data ??= [];
        return response;
    }

    /// <summary>The message for the player in the body of an error response, or null.</summary>
    internal static string? ExtractErrorMessage(string? text)
    {
        if (string.IsNullOrWhiteSpace(text)) return null;
        try
        {
            using var document = JsonDocument.Parse(text);
            // The result is a string of its own, so it stays usable after the document is
            // disposed.
            return FindMessage(document.RootElement);
        }
        catch (JsonException)
        {
            return null;
        }
    }

    /// <summary>
    /// Searches nested values by calling itself. For {"detail":[{"loc":["body","price"],"msg":"too
    /// low"}]} it enters "detail", then the array, then finds "msg" and returns "body.price: too
    /// low".
    /// </summary>
    static string? FindMessage(JsonElement value)
    {
        switch (value.ValueKind)
        {
            case JsonValueKind.String: return NullIfBlank(value.GetString());
            case JsonValueKind.Number: return value.GetRawText();
            case JsonValueKind.True or JsonValueKind.False: return value.GetBoolean().ToString();
            case JsonValueKind.Array:
                // Take comes after Where, so entries without a message do not use up the limit of
                // three.
                return NullIfBlank(string.Join("; ", value.EnumerateArray().Select(FindMessage).Where(message => message is not null).Take(MostMessages)));
            case JsonValueKind.Object:
                // A key whose value is null or blank does not end the search; the next key is
                // tried.
                foreach (string key in messageKeys)
                    if (value.TryGetProperty(key, out var found) && FindMessage(found) is { } message)
                        return key != "detail" && FormatValidationLocation(value) is { } place ? $"{place}: {message}" : message;
                return null;
            default: return null;
        }
    }

    /// <summary>The field that an error is about, e.g. "body.price".</summary>
    static string? FormatValidationLocation(JsonElement fault) =>
        fault.TryGetProperty("loc", out var steps) && steps.ValueKind == JsonValueKind.Array
            ? NullIfBlank(string.Join('.', steps.EnumerateArray().Select(step => step.ToString()).Where(step => !string.IsNullOrWhiteSpace(step))))
            : null;

    static string? NullIfBlank(string? text) => string.IsNullOrWhiteSpace(text) ? null : text;

    internal static string DescribeApiFailure(IApiResponse? response) => response switch
    {
        null => "No response.",
        { StatusCode: < 1 } => $"Transport failure | Error: {response.Error}",
        _ => $"HTTP {response.StatusCode} | Error: {response.Error}",
    };
}
