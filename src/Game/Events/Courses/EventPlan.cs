using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;

namespace Kestrava.Game.Events.Courses;

/// <summary>An event as written in the table: its course, goals and rewards. The order in the table is the order of the levels.</summary>
public sealed class EventPlan
{
    public const string File = "events.json";

    public string Name = "", Course = "";
    public EventMode Mode;
    public int Laps = 1;
    public float Seconds;      // on the clock at the start; 0 for none
    public float GateSeconds;  // that each gate adds to the clock
    public int GatePoints;     // for drifting through a bend
    public int[] Stars = [];   // seconds left for the second and third star, or points for each of the three
    public int[] Cash = [], Gems = []; // for each star, or for each place
    public int Fee, Raise;     // cash for a place in a race with a pot, and for each raise

    public Reward RewardOf(int tier) => Reward.WithDerivedXp(At(Cash, tier), 0, At(Gems, tier));

    static int At(int[] amounts, int tier) => tier <= amounts.Length ? amounts[tier - 1] : 0;

    public static EventPlan[] ReadAll()
    {
        var plans = Table.Read<EventPlan[]>(File);
        var courses = CoursePlan.ReadAll().Select(static course => course.Name).ToHashSet(StringComparer.Ordinal);
        foreach (var plan in plans)
        {
            if (plan.Mode == EventMode.Unknown || string.IsNullOrWhiteSpace(plan.Name))
                throw new TableException(File, $"\"{plan.Name}\" needs a name and a mode");
            if (!courses.Contains(plan.Course)) throw new TableException(File, $"{plan.Name}: there is no course \"{plan.Course}\"");
            if (plan.Mode.IsOffline() && (plan.Cash.Length != 3 || plan.Stars.Length != (plan.Mode == EventMode.TimeTrial ? 2 : 3)))
                throw new TableException(File, $"{plan.Name} needs a reward and a goal for each star");
        }
        if (plans.GroupBy(static plan => plan.Name, StringComparer.OrdinalIgnoreCase).FirstOrDefault(static same => same.Count() > 1) is { } twice)
            throw new TableException(File, $"there are two events \"{twice.Key}\"");
        return plans;
    }
}
