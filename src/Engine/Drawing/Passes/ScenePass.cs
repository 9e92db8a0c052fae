/*
 * Draws the solid batches, clear items and shadows of a view as instanced calls. BeginFrame resets
 * the counters; then Prepare has to run for a view before its draw methods, because it writes the
 * instances into the shared buffer and keeps the index where each group starts. Draw hands that
 * index to the shader as firstCopy. The fields program, material and mesh remember what is bound,
 * so that Use and Draw can skip repeated binds; Begin forgets them at the start of each draw
 * method.
 */
using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Numbers;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Passes;

/// <summary>Draws what a view has collected, with as few changes of program, material and mesh as possible.</summary>
sealed unsafe class ScenePass(GL gl, Programs programs, TexelBuffer numbers)
{
    const float LeafTexels = GrainTexture.Size / 1.2f; // texels per metre on most trees

    readonly GpuProgram solidShadow = Shadow(gl, ""), cutShadow = Shadow(gl, $"#define LEAVES\n#define GRAIN {GrainTexture.Size}\n");
    /// <summary>
    /// Start index for each clear item, by its place in the sorted order. It belongs to the view
    /// prepared last, so DrawClear has to come before Prepare for another view with clear items.
    /// </summary>
    int[] clearFirst = [];
    GpuProgram? program;
    Material? material;
    Mesh? mesh;
    /// <summary>
    /// Location of the uniform in the current program, not an index of a copy.
    /// </summary>
    int firstCopy;
    /// <summary>
    /// Never reset, so all Limbs of one view get the same number and those of another view a
    /// different one.
    /// </summary>
    long preparedViews;

    public int Calls { get; private set; }
    public long Triangles { get; private set; }

    static GpuProgram Shadow(GL gl, string head)
    {
        var program = new GpuProgram(gl, "shadow", "shadow", head);
        Units.Connect(program);
        return program;
    }

    public void BeginFrame()
    {
        Calls = 0;
        Triangles = 0;
    }

    /// <summary>Writes the positions of all copies. They must be uploaded before anything of the view is drawn.</summary>
    public void Prepare(View view)
    {
        preparedViews++;
        foreach (var batch in view.Solid) batch.First = FirstOf(batch.Mesh, batch.Instances.AsSpan(0, batch.Count));
        // Grows to the full length of the view's array, not just to the count, so that a few more
        // items next time need no new array.
        if (clearFirst.Length < view.ClearCount) clearFirst = new int[view.Clear.Length];
        // The order has to be settled first: clearFirst follows it, and DrawClear walks the same
        // order.
        view.SortClear();
        var order = view.ClearInOrder;
        // Written one by one in drawing order, since DrawClear passes only the start index of a
        // run of alike neighbours.
        for (int i = 0; i < order.Length; i++) clearFirst[i] = FirstOf(view.Clear[order[i]].Mesh, new(ref view.Clear[order[i]].Instance));
    }

    /// <summary>
    /// A mesh with Limbs writes its own data, and copies is then ignored.
    /// </summary>
    int FirstOf(Mesh mesh, ReadOnlySpan<Instance> copies) => mesh.Limbs?.Write(numbers, preparedViews) ?? numbers.Write(copies);

    public void DrawSolid(View view, Needs needs)
    {
        Begin();
        // Both flags start as false, so coverage and culling are expected to be off on entry; the
        // end of the method turns them off for whatever draws next.
        bool hasSamples = needs.HasFlag(Needs.Samples), hasHoles = false, hidesBacks = false;
        gl.FrontFace(view.Kind == ViewKind.Reflection ? FrontFaceDirection.Ccw : FrontFaceDirection.CW); // mirroring reverses the winding
        foreach (var batch in view.SortedSolid())
        {
            if (hasSamples && batch.Material!.Shader!.HasHoles != hasHoles)
            {
                // smooths the edges of leaves by covering only some of a pixel's samples
                hasHoles = !hasHoles;
                if (hasHoles) gl.Enable(EnableCap.SampleAlphaToCoverage);
                else gl.Disable(EnableCap.SampleAlphaToCoverage);
            }
            if (batch.Material!.Shader!.HidesBacks != hidesBacks)
            {
                hidesBacks = !hidesBacks;
                if (hidesBacks) gl.Enable(EnableCap.CullFace);
                else gl.Disable(EnableCap.CullFace);
            }
            Use(batch.Material!, batch.Dissolves ? needs | Needs.Dissolves : needs);
            bool skipsBacks = batch.Mesh.IsClosed && view.Kind == ViewKind.Picture; // reflections are drawn mirrored
            if (skipsBacks) gl.Enable(EnableCap.CullFace);
            Draw(batch.Mesh, batch.Part, batch.Parts, batch.First, batch.Count);
            if (skipsBacks) gl.Disable(EnableCap.CullFace);
        }
        gl.Disable(EnableCap.CullFace);
        gl.Disable(EnableCap.SampleAlphaToCoverage);
    }

    /// <summary>Draws from far to near; identical neighbours share a draw call.</summary>
    public void DrawClear(View view, Needs needs)
    {
        Begin();
        var order = view.ClearInOrder;
        for (int i = 0; i < order.Length;)
        {
            ref readonly var item = ref view.Clear[order[i]];
            // Only direct neighbours join, as gathering others would break the order from far to
            // near. For A, A, B the first call draws two copies and the second one.
            int end = i + 1;
            while (end < order.Length && IsAlike(item, view.Clear[order[end]])) end++;
            Use(item.Material, item.Instance.Dissolves ? needs | Needs.Dissolves : needs);
            Draw(item.Mesh, item.Part, 1, clearFirst[i], end - i);
            i = end;
        }

        // Dissolves counts as well because it selects a different program.
        static bool IsAlike(in View.ClearItem a, in View.ClearItem b) =>
            ReferenceEquals(a.Mesh, b.Mesh) && ReferenceEquals(a.Material, b.Material) && a.Part == b.Part
                && a.Instance.Dissolves == b.Instance.Dissolves;
    }

    /// <param name="texel">the size of a texel of the shadow map, in metres</param>
    public void DrawShadows(View view, float texel)
    {
        Begin();
        // Two rounds over the batches, so the program changes only once between them.
        foreach (bool cut in (ReadOnlySpan<bool>)[false, true])
        {
            Use(cut ? cutShadow : solidShadow);
            // The product is the number of leaf texels under one shadow texel, and its logarithm
            // the matching smaller copy: 8 texels give level 3. Less than one texel would give a
            // negative level, hence the lower bound.
            if (cut) cutShadow.Set("level", Math.Clamp(Maths.RoundToInt(MathF.Log2(texel * LeafTexels)), 0, 6));
            // A batch without a material is drawn as solid here, whereas DrawSolid requires one.
            foreach (var batch in view.Solid)
                if ((batch.Material != null) == cut) Draw(batch.Mesh, batch.Part, batch.Parts, batch.First, batch.Count);
        }
    }

    /// <summary>
    /// Other code may have bound something else since the last draw method, so remembered state
    /// would wrongly skip a bind.
    /// </summary>
    void Begin() => (program, material, mesh) = (null, null, null);

    void Use(GpuProgram wanted)
    {
        if (program == wanted) return;
        program = wanted;
        program.Use();
        // Locations differ between programs, so this is looked up again at each change.
        firstCopy = program.Find("firstCopy");
    }

    void Use(Material wanted, Needs needs)
    {
        var copy = GpuMaterial.Of(wanted, programs);
        // Kept because the next call may replace program. Uniform values belong to a program, so
        // even the same material has to be sent again after a change.
        var before = program;
        Use(copy.ProgramFor(needs, programs));
        if (ReferenceEquals(material, wanted) && before == program) return;
        material = wanted;
        copy.Send(gl, program!);
    }

    void Draw(Mesh wanted, int part, int parts, int first, int copies)
    {
        if (!ReferenceEquals(mesh, wanted)) GpuMesh.Bind(gl, mesh = wanted);
        int begin = 0, count = wanted.Indices.Length;
        // Joins neighbouring parts into one range: part 1 with parts 2 runs from the start of
        // submesh 1 to the end of submesh 2. If part is beyond the submeshes, the whole mesh is
        // drawn.
        if (part < wanted.SubMeshes.Length)
        {
            begin = wanted.SubMeshes[part].FirstIndex;
            count = wanted.SubMeshes[part + parts - 1].End - begin;
        }
        if (count == 0) return;
        gl.Uniform1(firstCopy, first);
        // The pointer is really an offset in bytes into the bound index buffer: index 6 becomes
        // 24.
        gl.DrawElementsInstanced(PrimitiveType.Triangles, (uint)count, DrawElementsType.UnsignedInt, (void*)(begin * sizeof(uint)),
            (uint)copies);
        Calls++;
        // The cast makes the multiplication 64 bits wide, so many copies of a large mesh do not
        // overflow.
        Triangles += count / 3 * (long)copies;
    }
}
