/*
 * Holds the total reward for 0 to 3 stars and shows the one for the current count. Configure must
 * come before SetStars, which paints the text.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>Shows the reward for the current number of stars, without the stars that were paid in earlier runs.</summary>
public sealed class EventRewardText : Component
{
    const string Template = "{inline:plus}";
    const int MostStars = 3;

    readonly Reward[] rewardByStars = new Reward[MostStars + 1];
    int displayedStars = -1;

    [Needed] public Text text = null!;

    public void Configure(Reward oneStar, Reward twoStar, Reward threeStar, int bankedStars)
    {
        var sum = default(Reward);
        for (int star = 1; star <= MostStars; star++)
        {
            // Banked stars add nothing: with one banked, the totals are empty, the second reward,
            // then the second plus the third.
            if (star > bankedStars) sum = sum.WithAdditional(star == 1 ? oneStar : star == 2 ? twoStar : threeStar);
            rewardByStars[star] = sum;
        }
        // No star count equals -1, so the next SetStars repaints even if the count is unchanged.
        displayedStars = -1;
    }

    public void SetStars(int stars)
    {
        stars = Math.Clamp(stars, 0, MostStars);
        if (stars == displayedStars) return;
        displayedStars = stars;
        text.Object.SetActive(!rewardByStars[stars].IsEmpty);
        text.Content = rewardByStars[stars].ApplyTemplate(Template);
    }
}
