namespace Engine;

/// <summary>Assigns numbers to the names of shader properties. They stay the same until the program ends.</summary>
internal static class PropertyIds
{
    private static readonly Dictionary<string, int> mIds = [];

    public static readonly int Color = GetId("_Color"), MainTexture = GetId("_MainTex");

    public static int GetId(string name)
    {
        if (!mIds.TryGetValue(name, out int id))
        {
            id = mIds.Count;
            mIds.Add(name, id);
        }
        return id;
    }

    /// <summary>Returns the ID of the value that contains a texture's scale (x, y) and offset (z, w).</summary>
    public static int GetPlacementId(string texture) => GetId(texture + "_ST");
}
