namespace Engine;

/// <summary>
/// Creates assets from one kind of file. <see cref="Read"/> runs on the main thread and doesn't use the GPU.
/// </summary>
public abstract class AssetReader
{
    /// <summary>
    /// The readers for all kinds of files that can become assets, with the extensions of these files.
    /// </summary>
    private static readonly (AssetReader Reader, string[] Extensions)[] mAll =
    [
        (new TextReader(), [".txt", ".json", ".lua", ".bytes"]),
        (new ManifestReader(), [""]),
        (new SceneReader(), [SceneFile.EXTENSION]),
        (new TemplateReader(), [".prefab"]),
        (new ModelReader(), [".glb"]),
        (new MaterialReader(), [".mat"]),
        (new ShaderReader(), [".shader"]),
        (new ImageReader(), [".png", ".jpg", ImageReader.PANORAMA_EXTENSION]),
        (new FontReader(), [".ttf", ".otf"]),
        (new AudioReader(), [".wav", ".ogg"]),
        (new VideoReader(), [".avi"]),
        (new NavMeshReader(), [NavMeshReader.EXTENSION]),
    ];

    /// <summary>
    /// Does the part of the work that needs only the bytes of the file, such as decoding an image. May run on any
    /// thread. <see cref="Read"/> gets the result as <see cref="AssetSource.Prepared"/>.
    /// </summary>
    /// <exception cref="AssetException">The file can't be used. The message says where and why.</exception>
    public virtual object? Prepare(string path, byte[] bytes) => null;

    /// <summary>Reads the file and passes each asset to <see cref="AssetSource.Add"/>, the main one first.</summary>
    /// <exception cref="AssetException">The file can't be used. The message says where and why.</exception>
    public abstract void Read(AssetSource source);

    public static AssetReader? FindByExtension(string extension)
    {
        foreach ((AssetReader reader, string[] extensions) in mAll)
            if (extensions.Contains(extension, StringComparer.OrdinalIgnoreCase))
                return reader;
        return null;
    }
}

/// <summary>A file from which an <see cref="AssetReader"/> creates assets.</summary>
public abstract class AssetSource
{
    /// <summary>The path of the file below <see cref="Bundle.RESOURCES_ROOT"/>, such as "UI/Icon/Item01.png".</summary>
    public abstract string Path { get; }
    /// <summary>The file's name without its last extension.</summary>
    public string Name => System.IO.Path.GetFileNameWithoutExtension(Path);
    public abstract byte[] Bytes { get; }
    /// <summary>The result of <see cref="AssetReader.Prepare"/>.</summary>
    public object? Prepared { get; protected internal init; }

    /// <summary>
    /// Returns the content of a file with the same name but another ending, or null if there is none. For example,
    /// "Item01.png" and the suffix ".sprites.json" result in "Item01.sprites.json".
    /// </summary>
    public abstract byte[]? ReadSiblingFile(string suffix);

    /// <summary>
    /// Finds another asset in any open bundle by its path below <see cref="Bundle.RESOURCES_ROOT"/>. A file can contain
    /// several assets: "path#name" returns the one with this name, and "path" the first one of the type. Reports an
    /// error and returns null if there is none.
    /// </summary>
    public abstract EngineObject? Find(string path, Type type);

    /// <summary>
    /// Reports a mistake in the file that leaves the rest of the file usable. The running game logs it as an error. The
    /// packer, which creates the bundles, refuses the file.
    /// </summary>
    public abstract void Report(string place, string problem);

    public abstract void Add(EngineObject asset);
}

/// <summary>Thrown if a file can't become an asset. The message names the file and the place in it.</summary>
public sealed class AssetException(string file, string place, string problem)
    : Exception(Describe(file, place, problem))
{
    public string File { get; } = file;
    public string Place { get; } = place;
    public string Problem { get; } = problem;

    public static string Describe(string file, string place, string problem) =>
        place == "" ? $"{file}: {problem}" : $"{file} ({place}): {problem}";
}
