using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Places.Houses;

/// <summary>Shops on the ground floor: wide panes between piers with goods behind them, a name above, now and then an awning.</summary>
public sealed partial class House
{
    const float ShopWidth = 4.4f; // metres, about
    const float Pier = 0.35f, DoorWidth = 1.05f, ShopSill = 0.42f, Fascia = 1.05f; // metres
    const float PaneDepth = 0.16f, DoorDepth = 0.4f; // metres behind the wall; doors lie deeper than shop windows

    const int ShopNames = 8; // enough that three variants side by side share none
    const int Bakery = 0, Fashion = 1, Books = 2, Flowers = 3; // cells in the picture of goods

    static readonly Vector3[] awnings =
        [new(0.62f, 0.12f, 0.08f), new(0.10f, 0.30f, 0.26f), new(0.82f, 0.60f, 0.25f), new(0.12f, 0.22f, 0.45f)];
    static readonly Vector3 canvas = new(0.95f, 0.92f, 0.85f);

    void AddShops(Side side)
    {
        int shops = Math.Max(1, (int)(side.Wide / ShopWidth));
        float width = side.Wide / shops;
        for (int i = 0; i < shops; i++) AddShop(side, side.Left + i * width, width, (number * 3 + i) % ShopNames);
        if (fine)
            mesh.Box(side.Left, style.GroundHeight - 0.20f, 0, -side.Left, style.GroundHeight + 0.02f, 0.14f, Surface.Wall, trim,
                side.Pose);
    }

    void AddShop(Side side, float left, float width, int name)
    {
        float right = left + width, head = style.GroundHeight - Fascia;
        Area front = new(left + Pier, 0, right - Pier, head);
        float door = front.Right - DoorWidth; // it stands at the right, the goods to its left
        Area window = new(front.Left, ShopSill, door, head);

        uint plinth = Tint.Grey(0.70f);
        Fill(side, new(left, 0, front.Left, head), 0, style.Wall, plinth);
        Fill(side, new(front.Right, 0, right, head), 0, style.Wall, plinth);
        Fill(side, new(left, head, right, style.GroundHeight), 0, style.Wall, wall);
        Fill(side, window with { Bottom = 0, Top = ShopSill }, 0, Surface.Wall, frame);
        ShowGoods(side, window, front.Left, GoodsOf(name), fine ? -PaneDepth : 0.02f);
        ShowGoods(side, new(door, 0.1f, front.Right, head), front.Left, GoodsOf(name), fine ? -DoorDepth : 0.02f);
        mesh.Picture(new((front.Left + front.Right) / 2, head + 0.40f, 0.09f), new((front.Right - front.Left) / 2, 0, 0), new(0, 0.26f, 0),
            Surface.Name, name, 1, 8, 4, side.Pose);
        if (!fine) return;

        FrameShop(side, front, window);
        mesh.RoundBox(new(left + 0.17f, 2.35f, 0.12f), new(0.07f, 0.13f, 0.07f), 0.05f, Surface.LampGlow, side.Pose, 1);
        if (dice.Next(5) < 2) AddAwning(side, front.Left, front.Right, head + 0.05f);
    }

    static int GoodsOf(int name) => name switch { 2 => Books, 5 => Flowers, 4 or 7 => Fashion, _ => Bakery };

    /// <summary>A pane with its piece of the picture of the goods, which begins at the shop's left edge.</summary>
    void ShowGoods(Side side, Area pane, float start, int goods, float z)
    {
        const float pictureWidth = 3.6f, pictureTop = 3.1f, pictureHeight = 2.9f; // metres
        const float edge = 0.001f; // of a cell, so that its neighbour does not shine through
        float column = goods % 2, row = goods / 2;
        float u0 = column + (pane.Left - start) / pictureWidth, u1 = column + MathF.Min((pane.Right - start) / pictureWidth, 1 - edge);
        float v0 = row + (1 - edge) - (pane.Bottom - 0.2f) / pictureHeight,
            v1 = row + edge + MathF.Max(0, (pictureTop - pane.Top) / pictureHeight);
        var normal = Vector3.Normalize(Vector3.TransformNormal(Vector3.UnitZ, side.Pose));
        uint first = mesh.Add(side.At(pane.Left, pane.Bottom, z), normal, new(u0, v0), Surface.Shop);
        mesh.Add(side.At(pane.Right, pane.Bottom, z), normal, new(u1, v0), Surface.Shop);
        mesh.Add(side.At(pane.Right, pane.Top, z), normal, new(u1, v1), Surface.Shop);
        mesh.Add(side.At(pane.Left, pane.Top, z), normal, new(u0, v1), Surface.Shop);
        mesh.Triangle(first, first + 1, first + 2);
        mesh.Triangle(first, first + 2, first + 3);
    }

    void FrameShop(Side side, Area front, Area window)
    {
        var (left, _, right, head) = front;
        float door = window.Right;
        Add(left - 0.08f, head + 0.08f, -0.02f, right + 0.08f, head + 0.72f, 0.08f); // the board behind the name
        Add(left, ShopSill - 0.06f, -PaneDepth, door, ShopSill, 0.1f);
        AddBars(side, window, -0.15f, 0.06f, frame, 1);
        Add(door - 0.04f, 0, -DoorDepth, door + 0.04f, head, 0.02f);
        AddBars(side, new(door + 0.04f, 0.05f, right, head), -0.39f, 0.09f, frame, 1);
        Add(left, head, -DoorDepth, right, head + 0.05f, 0);
        Add(right - 0.01f, 0, -DoorDepth, right, head, 0);
        mesh.Box(door, -0.02f, -DoorDepth, right, 0.1f, 0.15f, Surface.Kerb, Tint.Grey(0.9f), side.Pose); // step

        void Add(float x0, float y0, float z0, float x1, float y1, float z1) =>
            mesh.Box(x0, y0, z0, x1, y1, z1, Surface.Wall, frame, side.Pose);
    }

    /// <summary>Striped cloth that slopes down to a short hanging edge.</summary>
    void AddAwning(Side side, float left, float right, float top)
    {
        const int stripes = 9;
        const float reach = 1.35f, wallGap = 0.05f; // metres in front of the wall
        float low = top - 0.62f, hem = top - 0.82f;
        uint cloth = Tint.Of(awnings[dice.Next(awnings.Length)]), white = Tint.Of(canvas);
        for (int i = 0; i < stripes; i++)
        {
            float a = left + (right - left) * i / stripes, b = left + (right - left) * (i + 1) / stripes;
            uint tint = i % 2 == 0 ? cloth : white;
            mesh.Quad(side.At(a, low, reach), side.At(b, low, reach), side.At(b, top, wallGap), side.At(a, top, wallGap), Surface.Awning, tint);
            mesh.Quad(side.At(a, hem, reach), side.At(b, hem, reach), side.At(b, low, reach), side.At(a, low, reach), Surface.Awning, tint);
        }
    }
}
