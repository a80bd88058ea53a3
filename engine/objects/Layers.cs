namespace Engine;

/// <summary>
/// The names of the 32 layers, by which cameras, lights and ray casts select objects. The game sets the names when it
/// starts.
/// </summary>
public static class Layers
{
    private static readonly string[] mNames = new string[32];

    public static void Define(int layer, string name) => mNames[layer] = name;

    /// <summary>Returns the number of the layer with this name, or -1 if there is none.</summary>
    public static int IndexOf(string name) => Array.IndexOf(mNames, name);

    /// <summary>Returns a bit mask of the layers with these names. Ignores unknown names.</summary>
    public static int Mask(params ReadOnlySpan<string> names)
    {
        int mask = 0;
        foreach (string name in names)
        {
            int layer = IndexOf(name);
            if (layer >= 0)
                mask |= 1 << layer;
        }
        return mask;
    }

    /// <summary>Returns the error message for an unknown layer name.</summary>
    internal static string DescribeMissing(string? name) =>
        $"there is no layer \"{name}\"{Advice.SuggestClosest(name ?? "", mNames.OfType<string>())}";

    internal static void Reset() => Array.Clear(mNames);
}
