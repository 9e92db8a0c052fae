/*
 * Shows one achievement as a card whose look depends on whether it is completed. New builds the
 * row with empty texts, and SetData fills it and may be called again for another achievement,
 * since it sets each part that depends on completion both ways. The reward text is the exception:
 * SetData only shows or hides it, and AchievementsPanelManager writes its content.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Menus.Profile;

/// <summary>One achievement: what it is, what it pays, and how far the player is.</summary>
public sealed class AchievementItemUI : Component
{
    [Needed] public Signboard iconImage = null!;
    [Needed] public LaneLine progressFillImage = null!;
    [Needed] public Text titleText = null!, contentText = null!, rewardText = null!;
    [Needed] public SceneObject checkmarkObject = null!;

    public static AchievementItemUI New(Area list)
    {
        var row = list.Panel("Achievement", Ground.Card, 0).Row(14);
        row.Object.Get<Row>()!.Padding = new(12, 11);
        return row.Object.Add<AchievementItemUI>(item =>
        {
            item.iconImage = row.Signboard(Icons.Star, Ink.Steel);
            var words = row.Column(3);
            words.Grow = 1;
            var line = words.Row(8);
            item.titleText = line.Text("", Letters.BodyBold);
            (item.titleText.Cuts, item.titleText.Area.Grow) = (true, 1);
            item.checkmarkObject = line.Icon(Icons.Check, 16, Ink.Rising).Object;
            item.rewardText = line.Text("", Letters.LabelBold);
            item.contentText = words.Text("", Letters.Label, Ink.Soft);
            item.contentText.Wraps = true;
            item.progressFillImage = words.Lane(0);
            (item.progressFillImage.Thickness, item.progressFillImage.Area.SizeDelta) = (3, new(0, 9));
        });
    }

    public void SetData(Icon icon, string title, string content, float progress01, bool completed)
    {
        (iconImage.Icon, iconImage.Color) = (icon, completed ? Ink.Gold : Ink.Steel);
        (titleText.Content, contentText.Content) = (title, content);
        // Progress beyond the goal is cut, so 1.3 draws a full line and -0.2 an empty one.
        progressFillImage.Part = Math.Clamp(progress01, 0, 1);
        // The check mark takes the place of the reward and the progress line, so a completed row
        // never shows them together.
        checkmarkObject.SetActive(completed);
        rewardText.Object.SetActive(!completed);
        progressFillImage.Object.SetActive(!completed);
    }
}
