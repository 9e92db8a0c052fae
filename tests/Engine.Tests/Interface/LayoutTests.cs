/*
 * Checks where areas end up on the screen after layout. A test builds a tree below a fresh canvas,
 * and BoxOf lays it out anew and returns its edges in pixels, counted from the upper left. Offsets
 * inside an area count upwards instead, which matters when reading OffsetMin and OffsetMax.
 */
using Kestrava.Engine.Interface;

namespace Kestrava.Engine.Tests.Interface;

public class LayoutTests
{
    readonly Area screen;

    public LayoutTests()
    {
        GameLoop.Begin();
        Display.Size = new(1280, 720);
        screen = Canvas.New("screen").Area;
    }

    /// <summary>Left, top, right and bottom on the screen.</summary>
    static Vector4 BoxOf(Area area)
    {
        // Laying out here lets a test change an area and measure it at once, without a frame in
        // between. Two corners describe the box only while it isn't rotated.
        Canvases.Layout();
        Vector2 upperLeft = area.ScreenPoint(At.TopLeft), lowerRight = area.ScreenPoint(At.BottomRight);
        return new(MathF.Round(upperLeft.X), MathF.Round(upperLeft.Y), MathF.Round(lowerRight.X), MathF.Round(lowerRight.Y));
    }

    /// <summary>
    /// The scale is the smaller of width / 1280 and height / 720. For 1024 by 768 that is 0.8
    /// against 1.07, so 0.8 wins and the height becomes 768 / 0.8 = 960 units.
    /// </summary>
    [Theory]
    [InlineData(1280, 720, 1, 1280, 720)]
    [InlineData(3840, 2160, 3, 1280, 720)]
    [InlineData(1720, 720, 1, 1720, 720)]
    [InlineData(1024, 768, 0.8, 1280, 960)]
    public void Screens_of_any_shape_are_at_least_1280_by_720_units(int width, int height, float scale, float unitsWide, float unitsHigh)
    {
        Display.Size = new(width, height);
        Canvases.Layout();
        Assert.Equal(new Vector2(unitsWide, unitsHigh), screen.Size);
        var corner = screen.Child("corner").Hang(At.TopRight, 100, 50, 32, 20);
        // The left edge is 32 + 100 = 132 units from the right one. At scale 0.8 that is 1024 -
        // 105.6 = 918.4, so the expected box must be rounded as BoxOf does.
        Assert.Equal(new Vector4(width - 132 * scale, 20 * scale, width - 32 * scale, 70 * scale).Round(), BoxOf(corner));
    }

    [Fact]
    public void Elements_hang_on_anchors_and_keep_their_offsets()
    {
        var panel = screen.Child("panel").Fill(left: 10, top: 20, right: 30, bottom: 40);
        Assert.Equal(new(10, 20, 1250, 680), BoxOf(panel));
        // OffsetMin holds left and bottom, OffsetMax right and top; the latter are negative as
        // they point inwards.
        Assert.Equal(new(10, 40), panel.OffsetMin);
        Assert.Equal(new(-30, -20), panel.OffsetMax);

        // A strip of height 60 at the panel's bottom: 10 + 5 = 15 on the left, 1250 - 15 = 1235 on
        // the right.
        var band = panel.Child("band").Band(0, 60, left: 5, right: 15);
        Assert.Equal(new(15, 620, 1235, 680), BoxOf(band));

        band.SetSize(200, 30); // the anchors stay, so it grows with its parent
        Assert.Equal(200, (BoxOf(band) is var box ? box.Z - box.X : 0));
        // Moves the panel's right edge out by 30, so the band grows from 200 to 230.
        panel.OffsetMax = Vector2.Zero;
        Assert.Equal(230, (BoxOf(band) is var wider ? wider.Z - wider.X : 0));
    }

    [Fact]
    public void Content_fills_its_window_but_never_gets_narrower_than_its_minimum()
    {
        var content = screen.Child("window").Band(0, 100).Child("content").Fill();
        (content.Pivot, content.LeastWidth) = (At.Left, 1500);
        // The first width comes again at the end to show that the content also shrinks back. With
        // the pivot on the left, the surplus sticks out on the right.
        foreach (var (width, right) in new[] { (1280, 1500), (1720, 1720), (1280, 1500) })
        {
            Display.Size = new(width, 720);
            Assert.Equal(new(0, 620, right, 720), BoxOf(content));
        }
    }

    [Fact]
    public void Rotation_and_scale_apply_around_the_pivot_and_to_children()
    {
        var panel = screen.Child("panel").Hang(At.Middle, 100, 40);
        var inner = panel.Child("inner").Fill();
        panel.Transform.LocalScale = new(2);
        // Unscaled it spans 590 to 690 and 340 to 380; doubled around the centre (640, 360) it
        // gains 50 and 20 on each side.
        Assert.Equal(new(540, 320, 740, 400), BoxOf(inner));
        panel.Transform.LocalScale = Vector3.One;
        panel.Transform.LocalRotation = Numbers.Maths.Euler(0, 0, 90); // counter-clockwise
        Canvases.Layout();
        // The middle of the right edge was 50 to the right of the centre and now stands 50 above
        // it. The point (600, 360) was inside before the turn and is outside after it.
        var right = inner.ScreenPoint(At.Right);
        Assert.Equal((640, 310), (MathF.Round(right.X), MathF.Round(right.Y)));
        Assert.True(inner.Contains(new(640, 315)));
        Assert.False(inner.Contains(new(600, 360)));
    }

    [Fact]
    public void A_row_divides_its_free_width_and_a_column_fits_its_content()
    {
        var column = screen.Child("column").Hang(At.TopLeft, 400);
        column.Object.Add<Column>(layout => (layout.Padding, layout.Gap) = (new(10, 20), 5));
        var row = column.Child("row");
        row.Object.Add<Row>().Gap = 10;
        var areas = new[] { row.Child("fixed"), row.Child("grows"), row.Child("grows twice") };
        areas[0].SizeDelta = new(70, 30);
        (areas[1].Grow, areas[1].SizeDelta) = (1, new(0, 50));
        areas[2].Grow = 2;
        var below = column.Child("below");
        below.SizeDelta = new(0, 25);

        // The row is 400 - 2 × 10 = 380 wide. Less 70 and two gaps of 10, 290 are free, shared 1
        // to 2: the second area gets 96.7 and ends at 186.7. The row is as high as its tallest
        // child, 50, so the one of 30 starts 10 lower.
        Assert.Equal(new(10, 30, 80, 60), BoxOf(areas[0])); // in the middle of the row
        Assert.Equal(new(90, 20, 187, 70), BoxOf(areas[1]));
        Assert.Equal(390, BoxOf(areas[2]).Z);
        Assert.Equal(new(10, 75, 390, 100), BoxOf(below));
        // Padding 2 × 20, the row's 50, the gap of 5 and 25 below.
        Assert.Equal(120, column.Height);

        // Without the child of 50 the row is 30 high, which makes the column 20 shorter.
        areas[1].Object.SetActive(false); // what is hidden takes no room
        Assert.Equal(100, BoxOf(column).W);
        row.Object.SiblingIndex = 1;
        Assert.Equal(new(10, 20, 390, 45), BoxOf(below));
    }

    [Fact]
    public void Rows_and_columns_that_are_too_short_shrink_only_elements_that_give_way()
    {
        var row = screen.Child("row").Hang(At.TopLeft, 200, 20);
        row.Object.Add<Row>().Gap = 10;
        var (name, number) = (row.Child("name"), row.Child("number"));
        (name.SizeDelta, number.SizeDelta, name.GivesWay) = (new(150, 20), new(60, 20), true);
        // 150 + 10 + 60 is 20 more than the row has, and name alone gives way, down to 130.
        Assert.Equal(new(0, 0, 130, 20), BoxOf(name));
        Assert.Equal(new(140, 0, 200, 20), BoxOf(number));

        // Shrinking leaves the wanted size untouched: with enough room the name is back at 150,
        // and no wider, as it doesn't grow.
        row.SizeDelta = new(300, 20);
        Assert.Equal(new(0, 0, 150, 20), BoxOf(name));

        var column = screen.Child("column").Hang(At.TopLeft, 50, 100);
        column.Object.Add<Column>();
        var (head, list) = (column.Child("head"), column.Child("list"));
        (head.SizeDelta, list.SizeDelta, list.GivesWay) = (new(50, 30), new(50, 90), true);
        Assert.Equal(new(0, 30, 50, 100), BoxOf(list));
    }

    [Fact]
    public void A_grid_fills_rows_of_equal_cells()
    {
        var grid = screen.Child("grid").Hang(At.TopLeft, 320);
        grid.Object.Add<Grid>(layout => (layout.Columns, layout.CellHeight, layout.Gap) = (3, 40, 10));
        for (int i = 0; i < 5; i++) grid.Child("cell");
        // Cells are (320 - 2 × 10) / 3 = 100 wide. The fifth is the second cell of the second row,
        // so it starts at 110 and 50.
        Assert.Equal(new(110, 50, 210, 90), BoxOf(Area.Of(grid.Object.Children[4])));
        Assert.Equal(90, grid.Height);
    }
}

static class Rounding
{
    public static Vector4 Round(this Vector4 v) => new(MathF.Round(v.X), MathF.Round(v.Y), MathF.Round(v.Z), MathF.Round(v.W));
}
