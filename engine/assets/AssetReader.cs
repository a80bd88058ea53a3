namespace Engine;

/// <summary>
/// Turns the bytes of one kind of file into assets. Readers register themselves with their extensions, so that a new
/// kind needs no change here. They run on the main thread and make only the CPU side.
/// </summary>
public abstract class AssetReader
{
    private static readonly Dictionary<string, AssetReader> mByExtension = new(StringComparer.OrdinalIgnoreCase);

    /// <summary>Reads the file and hands each asset to <see cref="AssetSource.Add"/>, the main one first.</summary>
    /// <exception cref="AssetException">The file can't be used; says where and why.</exception>
    public abstract void Read(AssetSource source);

    public static void Register(AssetReader reader, params ReadOnlySpan<string> extensions)
    {
        foreach (string extension in extensions) mByExtension[extension] = reader;
    }

    public static AssetReader? For(string extension) => mByExtension.GetValueOrDefault(extension);
}

/// <summary>One file on its way to becoming assets.</summary>
public abstract class AssetSource
{
    /// <summary>The path below the resources root, such as "UI/Icon/Item01.png".</summary>
    public abstract string Path { get; }
    public abstract byte[] Bytes { get; }

    /// <summary>A file beside this one, named by this one's path without its last extension and a suffix.</summary>
    public abstract byte[]? Beside(string suffix);

    /// <summary>Another asset by its path below the resources root, out of any open bundle; null when there is none.</summary>
    public abstract EngineObject? Find(string path, Type type);

    public abstract void Add(EngineObject asset);
}

/// <summary>A file that can't become an asset. The message names the file and the place in it.</summary>
public sealed class AssetException(string file, string place, string problem)
    : Exception(place == "" ? $"{file}: {problem}" : $"{file} ({place}): {problem}");
