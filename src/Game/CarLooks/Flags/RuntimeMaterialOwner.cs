using Kestrava.Engine.Drawing;

namespace Kestrava.Game.CarLooks.Flags;

/// <summary>
/// Gives individual renderers their own copies of materials, so that painting one car does not change the others. Every material that is acquired here
/// must be released here.
/// </summary>
public sealed class RuntimeMaterialOwner
{
    const string RuntimeSuffix = " (Instance)";

    readonly record struct Binding(Material Original, Material Own);

    readonly Dictionary<(Drawable Renderer, int Slot), Binding> slots = [];
    readonly HashSet<Material> standalone = [];

    /// <summary>The renderer's own material in that slot. If other code has replaced it, it is copied from the original again.</summary>
    public Material? AcquireSlot(Drawable? renderer, int slot, string? nameSuffix = null)
    {
        if (renderer == null || (uint)slot >= (uint)renderer.Materials.Length) return null;
        bool isBound = slots.TryGetValue((renderer, slot), out var binding);
        if (isBound && binding.Own != null && renderer.Materials[slot] == binding.Own) return binding.Own;

        var source = isBound && binding.Original != null ? binding.Original : renderer.Materials[slot];
        if (source == null) return null;
        var clone = CreateRuntimeClone(source, nameSuffix);
        Put(renderer, slot, clone);
        if (isBound && binding.Own != null) binding.Own.Destroy();
        slots[(renderer, slot)] = new(source, clone);
        return clone;
    }

    public void ReleaseSlot(Drawable? renderer, int slot)
    {
        if (renderer == null || !slots.Remove((renderer, slot), out var binding)) return;
        if (slot < renderer.Materials.Length && renderer.Materials[slot] == binding.Own) Put(renderer, slot, binding.Original);
        if (binding.Own != null) binding.Own.Destroy();
    }

    /// <summary>A copy that no renderer uses yet.</summary>
    public Material? AcquireStandalone(Material? source, string? nameSuffix = null)
    {
        if (source == null) return null;
        var clone = CreateRuntimeClone(source, nameSuffix);
        standalone.Add(clone);
        return clone;
    }

    public void ReleaseStandalone(Material? clone)
    {
        if (clone != null && standalone.Remove(clone)) clone.Destroy();
    }

    static void Put(Drawable renderer, int slot, Material? material)
    {
        var materials = renderer.Materials.ToArray();
        materials[slot] = material;
        renderer.Materials = materials;
    }

    internal static Material CreateRuntimeClone(Material source, string? nameSuffix) =>
        source.Copy(StripRuntimeSuffix(source.Name) + (nameSuffix ?? RuntimeSuffix));

    /// <summary>The name before any copying: without the usual endings, and without tags in brackets at its end.</summary>
    internal static string StripRuntimeSuffix(string? name)
    {
        string bare = (name ?? "").Replace(RuntimeSuffix, "").Replace(" (Runtime)", "");
        while (bare.EndsWith(']') && bare.LastIndexOf(" [", StringComparison.Ordinal) is var tag and >= 0) bare = bare[..tag];
        return bare;
    }
}
