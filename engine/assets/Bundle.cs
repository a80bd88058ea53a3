namespace Engine;

/// <summary>A zip archive of assets. Opening a file that is open already gives the same object.</summary>
public sealed class Bundle : EngineObject
{
    private Bundle() { }

    /// <summary>Null, with one line in the log, when the file can't be used.</summary>
    public static Bundle? Open(string file) => throw new NotImplementedException();
    public static BundleRequest OpenAsync(string file) => throw new NotImplementedException();
    public static BundleRequest OpenAsync(byte[] data) => throw new NotImplementedException();

    public bool IsScene => throw new NotImplementedException();
    public IReadOnlyList<string> AssetNames => throw new NotImplementedException();
    public bool Contains(string name) => throw new NotImplementedException();

    /// <summary>By full name, case ignored. The same asset read twice is the same object while it lives.</summary>
    public EngineObject? Read(string name, Type? type = null) => throw new NotImplementedException();
    public AssetRequest ReadAsync(string name, Type? type = null) => throw new NotImplementedException();
    /// <summary>The asset and what it contains (a picture's sprites, a model's meshes), of one type.</summary>
    public EngineObject[] ReadWithSubs(string name, Type type) => throw new NotImplementedException();
    public AssetRequest ReadWithSubsAsync(string name, Type type) => throw new NotImplementedException();
    public T[] ReadAll<T>() where T : EngineObject => throw new NotImplementedException();

    public void Close(bool withObjects) => throw new NotImplementedException();
}

public sealed class BundleRequest : AsyncRequest
{
    internal BundleRequest() { }
    public Bundle? Bundle => throw new NotImplementedException();
    public string? Error => throw new NotImplementedException();
}

public sealed class AssetRequest : AsyncRequest
{
    internal AssetRequest() { }
    public EngineObject? Asset => throw new NotImplementedException();
    public EngineObject[] All => throw new NotImplementedException();
}
