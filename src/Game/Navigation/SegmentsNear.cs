using System.Numerics;

namespace Kestrava.Game.Navigation;

/// <summary>
/// The segments in the fine cells that a square touches, as the indices of their first samples. A segment in several cells is returned several times.
/// </summary>
public ref struct SegmentsNear
{
    readonly NavNetwork network;
    readonly int lastX, firstZ, lastZ;
    int x, z;      // the open cell
    int next, end; // its segments

    public SegmentsNear(NavNetwork network, Vector3 middle, float reach)
    {
        this.network = network;
        float size = network.fineGridCellSize;
        (x, lastX) = (NavQuery.CellCoordinate(middle.X - reach, size), NavQuery.CellCoordinate(middle.X + reach, size));
        (firstZ, lastZ) = (NavQuery.CellCoordinate(middle.Z - reach, size), NavQuery.CellCoordinate(middle.Z + reach, size));
        z = firstZ;
        OpenCell();
    }

    public int Current { get; private set; }

    public readonly SegmentsNear GetEnumerator() => this;

    public bool MoveNext()
    {
        while (next >= end)
        {
            if (z < lastZ) z++;
            else if (x < lastX) (x, z) = (x + 1, firstZ);
            else return false;
            OpenCell();
        }
        Current = network.fineGridSampleIndices[next++];
        return true;
    }

    void OpenCell()
    {
        NavQuery.TryGetCell(network.fineGridCells, NavQuery.CellKey(x, z), out var cell);
        (next, end) = (cell.firstSegment, cell.firstSegment + cell.segmentCount);
    }
}
