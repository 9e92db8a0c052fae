using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Spare;

public enum ReviewErrorCode { NoError, StoreNotFound, FlowRejected }

/// <summary>A review request that the platform's store has prepared.</summary>
public sealed record ReviewInfo(string Flow);

/// <summary>The platform's store, which can ask players for a review. This default is for a game without a store.</summary>
public class ReviewPlatform
{
    /// <summary>Tests replace it.</summary>
    public static ReviewPlatform Current { get; set; } = new();

    public virtual Task<(ReviewErrorCode Error, ReviewInfo? Info)> RequestReviewFlowAsync() =>
        Task.FromResult<(ReviewErrorCode, ReviewInfo?)>((ReviewErrorCode.StoreNotFound, null));

    public virtual Task<ReviewErrorCode> LaunchReviewFlowAsync(ReviewInfo info) => Task.FromResult(ReviewErrorCode.StoreNotFound);
}

/// <summary>Makes the platform's store ask the player for a review. The game never learns whether the player has written one.</summary>
public static class PlayReviewService
{
    public static bool IsSupported => true;

    /// <param name="onComplete">called once, with whether the store has taken over</param>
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
