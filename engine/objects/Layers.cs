namespace Engine;

/// <summary>The names of the 32 layers; the game sets its own at start.</summary>
public static class Layers
{
    private static readonly string[] mNames = new string[32];

    public static void Define(int layer, string name) => mNames[layer] = name;
    public static string NameOf(int layer) => mNames[layer] ?? "";

    /// <summary>The layer of a name, or -1.</summary>
    public static int IndexOf(string name) => Array.IndexOf(mNames, name);

    /// <summary>The mask of all the named layers; unknown names add nothing.</summary>
    public static int Mask(params ReadOnlySpan<string> names)
    {
        int mask = 0;
        foreach (string name in names)
            if (IndexOf(name) is >= 0 and int layer)
                mask |= 1 << layer;
        return mask;
    }

    /// <summary>What to say of a name that no layer has.</summary>
    internal static string Missing(string? name) =>
        $"there is no layer \"{name}\"{Advice.Meant(name ?? "", mNames.OfType<string>())}";

    internal static void Reset() => Array.Clear(mNames);
}
