namespace Engine;

/// <summary>
/// Turns the bytes of one kind of file into assets. Readers run on the main thread and make only the CPU side.
/// </summary>
public abstract class AssetReader
{
    /// <summary>All kinds of files that can become assets.</summary>
    private static readonly (AssetReader Reader, string[] Extensions)[] mAll =
    [
        (new TextReader(), [".txt", ".json", ".lua", ".bytes"]),
        (new ManifestReader(), [""]),
        (new SceneReader(), [SceneFile.EXTENSION]),
        (new TemplateReader(), [".prefab"]),
        (new ModelReader(), [".glb"]),
        (new MaterialReader(), [".mat"]),
        (new ShaderReader(), [".shader"]),
        (new PictureReader(), [".png", ".jpg", PictureReader.SURROUNDINGS]),
        (new FontReader(), [".ttf", ".otf"]),
        (new AudioReader(), [".wav", ".ogg"]),
        (new VideoReader(), [".avi"]),
        (new NavMeshReader(), [NavMeshReader.EXTENSION]),
    ];

    /// <summary>
    /// Work on the bytes that needs nothing else, such as unpacking a picture. May run on any thread; the result comes
    /// back as <see cref="AssetSource.Prepared"/>.
    /// </summary>
    /// <exception cref="AssetException">The file can't be used; says where and why.</exception>
    public virtual object? Prepare(string path, byte[] bytes) => null;

    /// <summary>Reads the file and hands each asset to <see cref="AssetSource.Add"/>, the main one first.</summary>
    /// <exception cref="AssetException">The file can't be used; says where and why.</exception>
    public abstract void Read(AssetSource source);

    public static AssetReader? For(string extension)
    {
        foreach ((AssetReader reader, string[] extensions) in mAll)
            if (extensions.Contains(extension, StringComparer.OrdinalIgnoreCase))
                return reader;
        return null;
    }
}

/// <summary>One file on its way to becoming assets.</summary>
public abstract class AssetSource
{
    /// <summary>The path below the resources root, such as "UI/Icon/Item01.png".</summary>
    public abstract string Path { get; }
    /// <summary>The file's name without its last extension.</summary>
    public string Name => System.IO.Path.GetFileNameWithoutExtension(Path);
    public abstract byte[] Bytes { get; }
    /// <summary>What <see cref="AssetReader.Prepare"/> made of the bytes.</summary>
    public object? Prepared { get; protected internal init; }

    /// <summary>A file beside this one, named by this one's path without its last extension and a suffix.</summary>
    public abstract byte[]? Beside(string suffix);

    /// <summary>
    /// Another asset by its path below the resources root, out of any open bundle. One that a file contains is named
    /// "path#name"; without a name the first of the type counts. Null, and reported, when there is none.
    /// </summary>
    public abstract EngineObject? Find(string path, Type type);

    /// <summary>
    /// Something in the file is wrong, and the rest can be used all the same: a line in the log while the game runs, a
    /// refusal while it is packed.
    /// </summary>
    public abstract void Report(string place, string problem);

    public abstract void Add(EngineObject asset);
}

/// <summary>A file that can't become an asset. The message names the file and the place in it.</summary>
public sealed class AssetException(string file, string place, string problem)
    : Exception(Describe(file, place, problem))
{
    public string File { get; } = file;
    public string Place { get; } = place;
    public string Problem { get; } = problem;

    public static string Describe(string file, string place, string problem) =>
        place == "" ? $"{file}: {problem}" : $"{file} ({place}): {problem}";
}
