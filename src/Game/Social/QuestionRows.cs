/*
 * Turns questions, such as a clan invitation, into list cards with an accept and a decline button.
 * Question holds what a card shows, Item builds the card with a sign and two texts, and Ask adds
 * the buttons and passes the choice to the caller's answer function.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using SkiaSharp;

namespace Kestrava.Game.Social;

/// <summary>A question the player can accept or decline, wherever it is listed.</summary>
sealed record Question(string Id, Icon Sign, SKColor Color, string Main, string Small)
{
    static readonly SKColor clanColor = new(0xFF7A3FE0);

    /// <summary>
    /// A missing invite id becomes an empty Id, and both names pass through PlayerText.HarmlessName
    /// before they enter the texts.
    /// </summary>
    public static Question Of(APIManager.ClanInviteInfo invite) => new(invite.InviteId ?? "", Icons.Clan, clanColor,
        PlayerText.HarmlessName(invite.ClanName), $"{PlayerText.HarmlessName(invite.InviterUsername)} invites you to the clan");
}

/// <summary>Builds the list rows for news and questions.</summary>
static class QuestionRows
{
    public static Area Item(this Area list, Icon icon, SKColor color, string main, string small)
    {
        var row = list.Panel("Item", Ground.Card, 0).Row(14);
        (row.Grow, row.Object.Get<Row>()!.Padding) = (1, new(12, 11));
        row.Signboard(icon, color, 42);
        var words = row.Column(3);
        words.Grow = 1;
        words.Text(main, Letters.BodyBold).Wraps = true;
        words.Text(small, Letters.Label, Ink.Soft).Wraps = true;
        // This is the inner row, not the card around it, so that callers can append widgets.
        return row;
    }

    public static SceneObject Ask(this Area list, Question question, Func<bool, Task> answer)
    {
        var row = list.Item(question.Sign, question.Color, question.Main, question.Small);
        Button yes = row.IconButton(Icons.Check, 40, ButtonKind.Paper), no = row.IconButton(Icons.Close, 40);
        yes.Clicked += () => _ = Answer(true);
        no.Clicked += () => _ = Answer(false);
        // The parent is the whole card, so the caller can handle background and content as one
        // object.
        return row.Object.Parent!;

        async Task Answer(bool isYes)
        {
            // Both buttons are locked before the wait, so a second click cannot send another
            // answer.
            yes.IsInteractable = no.IsInteractable = false;
            // The card may be destroyed during this wait, hence the null check that follows.
            await list.Object.ShieldWhile(answer(isYes));
            if (yes != null) yes.IsInteractable = no.IsInteractable = true; // the answer failed, so allow another try
        }
    }
}
