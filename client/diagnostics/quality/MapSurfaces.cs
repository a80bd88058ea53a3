using Engine;

namespace Kestrun.Test;

/// <summary>Divides the renderers of a scene into groups, depending on the names of their shaders.</summary>
public sealed class MapSurfaces
{
    public Surfaces Blended { get; } = new();
    public Surfaces LightMapped { get; } = new();
    public Surfaces Others { get; } = new();

    /// <param name="map">The object that contains the scene's renderers, or null if there is none.</param>
    public MapSurfaces(SceneObject? map)
    {
        if (map == null)
            return;
        List<Renderer> all = [];
        map.GetInChildren(all);
        foreach (Renderer renderer in all)
        {
            Material? material = renderer.SharedMaterial;
            if (material != null)
                GetSurfaces(material.Shader.OrNull()?.Name ?? "").Add(renderer, material);
        }
    }

    private Surfaces GetSurfaces(string shader)
    {
        if (shader.Contains("T4M", StringComparison.Ordinal))
            return Blended;
        bool isSolid = !shader.Contains("cutoff", StringComparison.OrdinalIgnoreCase) &&
            !shader.Contains("transparent", StringComparison.OrdinalIgnoreCase);
        return isSolid && shader.Contains("Lightmap", StringComparison.Ordinal) ? LightMapped : Others;
    }
}

/// <summary>A group of renderers that are shown, hidden and given other shaders together.</summary>
public sealed class Surfaces
{
    private readonly List<(Renderer Renderer, Material Initial)> mAll = [];

    public bool IsShown { get; private set; } = true;

    public void Add(Renderer renderer, Material initial) => mAll.Add((renderer, initial));

    public void Show(bool isShown)
    {
        IsShown = isShown;
        foreach ((Renderer renderer, _) in mAll)
        {
            if (renderer != null)
                renderer.Enabled = isShown;
        }
    }

    /// <summary>
    /// Replaces the shaders. Renderers that shared a material also share the new one, so that the number of draw calls
    /// stays the same.
    /// </summary>
    public void ChangeShader(SurfaceShaders shaders, int choice)
    {
        Dictionary<Material, Material> changed = [];
        foreach ((Renderer renderer, Material initial) in mAll)
        {
            if (renderer == null)
                continue;
            if (!changed.TryGetValue(initial, out Material? material))
            {
                material = shaders.CreateMaterial(choice, initial);
                changed[initial] = material;
            }
            renderer.SharedMaterial = material;
        }
    }
}
