namespace Engine;

/// <summary>Numbers for the names of shader values, the same for the whole run.</summary>
internal static class PropertyIds
{
    private static readonly Dictionary<string, int> mIds = [];
    private static readonly List<string> mNames = [];

    public static readonly int Color = Of("_Color"), MainTexture = Of("_MainTex");

    public static int Of(string name)
    {
        if (mIds.TryGetValue(name, out int id))
            return id;
        mNames.Add(name);
        return mIds[name] = mNames.Count - 1;
    }

    public static string NameOf(int id) => mNames[id];

    /// <summary>The value that holds a texture's scale (x, y) and offset (z, w).</summary>
    public static int Placement(string texture) => Of(texture + "_ST");
}
