using Engine;

namespace Kestrun.Test;

/// <summary>What a scene consists of, by the names of the shaders.</summary>
public sealed class MapSurfaces
{
    public Surfaces Blended { get; } = new();
    public Surfaces LightMapped { get; } = new();
    public Surfaces Others { get; } = new();

    /// <param name="map">None for a scene without one.</param>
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
                ChooseFor(material.Shader.OrNull()?.Name ?? "").Add(renderer, material);
        }
    }

    private Surfaces ChooseFor(string shader)
    {
        if (shader.Contains("T4M", StringComparison.Ordinal))
            return Blended;
        bool isSolid = !shader.Contains("cutoff", StringComparison.OrdinalIgnoreCase) &&
            !shader.Contains("transparent", StringComparison.OrdinalIgnoreCase);
        return isSolid && shader.Contains("Lightmap", StringComparison.Ordinal) ? LightMapped : Others;
    }
}

/// <summary>Renderers that are shown, hidden and given other materials together.</summary>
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

    /// <summary>Who shared a material before does so afterwards: it is drawn in as few calls.</summary>
    public void Change(SurfaceShaders shaders, int choice)
    {
        Dictionary<Material, Material> changed = [];
        foreach ((Renderer renderer, Material initial) in mAll)
        {
            if (renderer == null)
                continue;
            if (!changed.TryGetValue(initial, out Material? material))
                changed[initial] = material = shaders.Make(choice, initial);
            renderer.SharedMaterial = material;
        }
    }
}
