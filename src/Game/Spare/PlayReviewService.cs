using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Spare;

public enum ReviewErrorCode { NoError, StoreNotFound, FlowRejected }

/// <summary>What a platform's shop shows when it asks for a review.</summary>
public sealed record ReviewInfo(string Flow);

/// <summary>The shop that asks players for reviews. A game that came without a shop has none to ask.</summary>
public class ReviewPlatform
{
    /// <summary>Tests put a shop here.</summary>
    public static ReviewPlatform Current { get; set; } = new();

    public virtual Task<(ReviewErrorCode Error, ReviewInfo? Info)> RequestReviewFlowAsync() =>
        Task.FromResult<(ReviewErrorCode, ReviewInfo?)>((ReviewErrorCode.StoreNotFound, null));

    public virtual Task<ReviewErrorCode> LaunchReviewFlowAsync(ReviewInfo info) => Task.FromResult(ReviewErrorCode.StoreNotFound);
}

/// <summary>Asks the platform's shop to ask the player for a review. Whether he writes one, nobody learns.</summary>
public static class PlayReviewService
{
    public static bool IsSupported => true;

    /// <param name="onComplete">hears once whether the shop has taken over</param>
    public static Routine? TryLaunch(Component? runner, Action<bool>? onComplete)
    {
        if (runner != null) return runner.StartRoutine(Launch(onComplete));
        CompleteUnavailable(onComplete, "nobody runs it");
        return null;
    }

    public static void CompleteUnavailable(Action<bool>? onComplete, string reason) => onComplete?.Invoke(false);

    static IEnumerator<Wait> Launch(Action<bool>? onComplete)
    {
        var request = ReviewPlatform.Current.RequestReviewFlowAsync();
        yield return Wait.Until(() => request.IsCompleted);
        var (error, info) = request.Result;
        if (error != ReviewErrorCode.NoError) Log.Info($"[PlayReviewService] Review flow unavailable: {error}");
        if (error != ReviewErrorCode.NoError || info is null)
        {
            onComplete?.Invoke(false);
            yield break;
        }
        var launch = ReviewPlatform.Current.LaunchReviewFlowAsync(info);
        yield return Wait.Until(() => launch.IsCompleted);
        if (launch.Result != ReviewErrorCode.NoError) Log.Info($"[PlayReviewService] Review launch failed: {launch.Result}");
        onComplete?.Invoke(launch.Result == ReviewErrorCode.NoError);
    }
}
