using System.Numerics;

namespace Kestrava.Baker.Shapes;

/// <summary>
/// A coarse net of four-sided faces that becomes a smooth surface: Catmull-Clark subdivision with semi-sharp creases. Corner i of the cage
/// stays corner i of every finer one, which lets <see cref="Fit"/> move the cage until the smooth surface passes through the points asked
/// for.
/// </summary>
public sealed class Cage
{
    public List<Vector3> Points = [];
    public List<int[]> Quads = [];
    public Dictionary<(int, int), float> Creases = []; // by edge; each whole number keeps the edge sharp for one subdivision more

    public static (int, int) Edge(int a, int b) => a < b ? (a, b) : (b, a);

    public Cage Subdivide()
    {
        var (edges, centres) = FindEdges();
        int corners = Points.Count, middles = corners + edges.Count;
        var finer = new Cage { Points = [.. new Vector3[middles + Quads.Count]] };

        var faceSum = new Vector3[corners];
        var middleSum = new Vector3[corners];
        var sharpSum = new Vector3[corners];
        var faces = new int[corners];
        var spokes = new int[corners];
        var sharpSpokes = new int[corners];
        var sharpness = new float[corners];
        for (int f = 0; f < Quads.Count; f++)
        {
            foreach (int corner in Quads[f])
            {
                faceSum[corner] += centres[f];
                faces[corner]++;
            }
        }
        foreach (var ((a, b), (id, face, other)) in edges)
        {
            float sharp = other < 0 ? 10 : Creases.GetValueOrDefault((a, b)); // the border of an open net stays where it is
            var middle = (Points[a] + Points[b]) / 2;
            var smooth = other < 0 ? middle : (Points[a] + Points[b] + centres[face] + centres[other]) / 4;
            finer.Points[corners + id] = Vector3.Lerp(smooth, middle, MathF.Min(sharp, 1));
            foreach (var (corner, far) in (ReadOnlySpan<(int, int)>)[(a, b), (b, a)])
            {
                middleSum[corner] += middle;
                spokes[corner]++;
                if (sharp <= 0) continue;
                sharpSum[corner] += Points[far];
                sharpSpokes[corner]++;
                sharpness[corner] += sharp;
            }
            if (sharp <= 1) continue;
            finer.Creases[Edge(a, corners + id)] = sharp - 1;
            finer.Creases[Edge(b, corners + id)] = sharp - 1;
        }
        for (int i = 0; i < corners; i++)
        {
            float n = spokes[i];
            var smooth = (faceSum[i] / faces[i] + 2 * middleSum[i] / n + (n - 3) * Points[i]) / n;
            var hard = sharpSpokes[i] == 2 ? (sharpSum[i] + 6 * Points[i]) / 8 : Points[i];
            finer.Points[i] = sharpSpokes[i] < 2 ? smooth : Vector3.Lerp(smooth, hard, MathF.Min(sharpness[i] / sharpSpokes[i], 1));
        }
        for (int f = 0; f < Quads.Count; f++)
        {
            var quad = Quads[f];
            finer.Points[middles + f] = centres[f];
            for (int e = 0; e < 4; e++)
            {
                int after = corners + edges[Edge(quad[e], quad[(e + 1) & 3])].Id,
                    before = corners + edges[Edge(quad[(e + 3) & 3], quad[e])].Id;
                finer.Quads.Add([quad[e], after, middles + f, before]);
            }
        }
        return finer;
    }

    /// <summary>Moves the cage until the smooth surface passes (nearly) through its original points.</summary>
    public void Fit(int rounds = 6, float strength = 0.8f)
    {
        var wanted = Points.ToArray();
        for (int round = 0; round < rounds; round++)
        {
            var smooth = Subdivide().Subdivide();
            for (int i = 0; i < wanted.Length; i++) Points[i] += (wanted[i] - smooth.Points[i]) * strength;
        }
    }

    /// <summary>The edges with their number and the one or two faces on them, and the middle of every face.</summary>
    (Dictionary<(int, int), (int Id, int Face, int Other)> Edges, Vector3[] Centres) FindEdges()
    {
        var edges = new Dictionary<(int, int), (int Id, int Face, int Other)>(Quads.Count * 2);
        var centres = new Vector3[Quads.Count];
        for (int f = 0; f < Quads.Count; f++)
        {
            var quad = Quads[f];
            centres[f] = (Points[quad[0]] + Points[quad[1]] + Points[quad[2]] + Points[quad[3]]) / 4;
            for (int e = 0; e < 4; e++)
            {
                var key = Edge(quad[e], quad[(e + 1) & 3]);
                edges[key] = edges.TryGetValue(key, out var edge) ? (edge.Id, edge.Face, f) : (edges.Count, f, -1);
            }
        }
        return (edges, centres);
    }
}
