/*
 * Asks the server whether it already has a picture, uploads pictures and downloads them. The
 * checks take a hash from the caller, while the upload computes its own, the SHA-256 of the PNG
 * bytes in lowercase hex, and does not check first whether the picture exists. Results come back
 * as ApiResponse, also where a call is answered without a request.
 */
using System.Net;
using System.Net.Http.Headers;
using System.Security.Cryptography;

namespace Kestrava.Game.Backend;

/// <summary>The pictures that players put on their cars. Each is stored once, under the hash of its file.</summary>
public sealed partial class APIManager
{
    const int VinylUploadRequestTimeoutSeconds = 30, VinylDownloadRequestTimeoutSeconds = 20;
    /// <summary>
    /// Both the prefix that a download path must have and the start of the address that is
    /// requested.
    /// </summary>
    const string VinylFolder = "/vinyls/";

    // ---- data sent and received; types: 1 body, 2 licence plate, 3 window

    public sealed class VinylTextureUploadResponse
    {
        /// <summary>
        /// Separate from IsSuccess of the response, which looks only at the HTTP status and Error.
        /// A 200 with false in this field still counts as a success there.
        /// </summary>
        public bool Success { get; set; }
        public string? Message { get; set; }
        public string? VinylTextureId { get; set; }
        public string? VinylTextureUrl { get; set; }
        public int VinylType { get; set; }
    }

    public sealed class VinylHashCheckResponse
    {
        public bool Exists { get; set; }
        public string? VinylTextureId { get; set; }
        public string? VinylTextureUrl { get; set; }
    }

    public sealed record VinylHashCheckRequest(string CarName, int VinylType, string FileHash);
    public sealed record VinylHashCheckBulkRequest(List<VinylHashCheckRequest> Checks);

    public sealed class VinylHashCheckBulkResponse
    {
        public List<VinylHashCheckResult>? Checks { get; set; }
    }

    /// <summary>Repeats the values of its request, so that it can be assigned.</summary>
    public sealed class VinylHashCheckResult
    {
        public string? CarName { get; set; }
        public int VinylType { get; set; }
        public string? FileHash { get; set; }
        public bool Exists { get; set; }
        public string? VinylTextureId { get; set; }
        public string? VinylTextureUrl { get; set; }
    }

    // ---- requests

    public Task<ApiResponse<VinylHashCheckResponse>> CheckVinylHashAsync(string carName, int vinylType, string fileHash) =>
        SendRequestAsync<VinylHashCheckResponse>(
            HttpMethod.Get, $"/vinyls/check-hash?car_name={EscapeForm(carName)}&vinyl_type={vinylType}&file_hash={Escape(fileHash)}");

    public async Task<ApiResponse<VinylHashCheckBulkResponse>> CheckVinylHashesBulkAsync(List<VinylHashCheckRequest>? checks)
    {
        // Nothing to check means no request: null or an empty list gets a local 200 with an empty
        // list of results.
        if (checks is not { Count: > 0 }) return AnswerLocally(HttpStatusCode.OK, data: new VinylHashCheckBulkResponse { Checks = [] });
        var response = await SendRequestAsync<VinylHashCheckBulkResponse>(HttpMethod.Post, "/vinyls/check-hashes", new VinylHashCheckBulkRequest(checks));
        // A successful answer that has Data also has a list, but Data itself is still null after a
        // blank body.
        if (response is { IsSuccess: true, Data: { } data }) data.Checks ??= [];
        return response;
    }

    public async Task<ApiResponse<VinylTextureUploadResponse>> UploadVinylTextureAsync(string carName, byte[] pngBytes, int vinylType)
    {
        // Hashed on a pool thread, so that a large picture does not hold up the caller. The array
        // must stay unchanged until the upload ends, or the hash no longer fits the bytes that are
        // sent.
        string hash = await Task.Run(() => Convert.ToHexStringLower(SHA256.HashData(pngBytes)));
        // NewForm is passed as a method, not called here, so the content is created only when a
        // request is built.
        return await SendRequestAsync<VinylTextureUploadResponse>(
            HttpMethod.Post, "/vinyls/upload", NewForm, requiresAuth: true, isRetry: false, VinylUploadRequestTimeoutSeconds);

        // Creates a new form and new parts at each call, because disposing a form also disposes
        // its parts. The bytes and the hash are shared between calls.
        HttpContent NewForm()
        {
            var file = new ByteArrayContent(pngBytes) { Headers = { ContentType = new MediaTypeHeaderValue("image/png") } };
            return new MultipartFormDataContent
            {
                { new StringContent(carName), "car_name" },
                { new StringContent(hash), "file_hash" },
                { new StringContent($"{vinylType}"), "vinyl_type" },
                { file, "file", "vinyl.png" },
            };
        }
    }

    /// <param name="vinylUrlPath">"/vinyls/" and the id, which comes from other players and must not lead anywhere else</param>
    public async Task<ApiResponse<byte[]>> DownloadVinylTextureAsync(string vinylUrlPath)
    {
        // A path such as "/cars/7" gets a local 404, and nothing is sent. The rest of an accepted
        // path is escaped before it is joined to the folder again.
        if (!vinylUrlPath.StartsWith(VinylFolder, StringComparison.Ordinal)) return AnswerLocally<byte[]>(HttpStatusCode.NotFound, "This is not a picture.");
        return await SendRequestAsync<byte[]>(HttpMethod.Get, VinylFolder + Escape(vinylUrlPath[VinylFolder.Length..]), null,
            requiresAuth: false, isRetry: false, VinylDownloadRequestTimeoutSeconds);
    }
}
