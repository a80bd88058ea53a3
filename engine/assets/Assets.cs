namespace Engine;

/// <summary>The assets that are in memory.</summary>
public static class Assets
{
    /// <summary>Frees one asset's memory now; whoever still uses it sees something harmless.</summary>
    public static void Release(EngineObject asset) => throw new NotImplementedException();

    /// <summary>Frees every asset that came from a bundle and that no object of the scene and no caller holds.</summary>
    public static void FreeUnreferenced() => throw new NotImplementedException();
}
