using Engine;
using Kestrun.Game;

namespace Kestrun.Packer;

/// <summary>A file of the content, with its name and bundle in the game.</summary>
/// <param name="Path">The path on the disk.</param>
/// <param name="Name">The full name of the asset, which begins with "Assets/" except for scripts.</param>
/// <param name="Bundle">The name of the bundle that contains the asset.</param>
/// <param name="IsTable">True if the file is a JSON table, which is compiled.</param>
public sealed record PackFile(string Path, string Name, string Bundle, bool IsTable = false)
{
    private const string SCENE = ".scene";
    private const string CONFIG = Engine.Bundle.RESOURCES_ROOT + "Config/";

    public bool IsScript => Bundle == ResMgr.LUA_AB_NAME;
    /// <summary>True for the game's configuration files. They contain JSON, although their extension is ".txt".</summary>
    public bool IsConfig => Name.StartsWith(CONFIG, StringComparison.OrdinalIgnoreCase) && !IsTable;
    public bool IsScene => Name.EndsWith(SCENE, StringComparison.OrdinalIgnoreCase);
    /// <summary>
    /// True for the list of a scene's streamed objects. The scene's file is packed twice: as the scene, and as this list.
    /// Both have the same path, but only the scene's asset name has the extension of scenes.
    /// </summary>
    public bool ListsStreamedObjects => Path.EndsWith(SCENE, StringComparison.OrdinalIgnoreCase) && !IsScene;
    public bool IsTemplate => Name.EndsWith(".prefab", StringComparison.OrdinalIgnoreCase);
    public bool IsNavMesh => Name.EndsWith(NavMeshCompiler.EXTENSION, StringComparison.OrdinalIgnoreCase);

    /// <summary>Returns the content as the bundle contains it.</summary>
    /// <exception cref="AssetException">
    /// The file must be compiled, but is malformed. The exception says what is wrong and where.
    /// </exception>
    public byte[] Load()
    {
        if (IsTable)
            return TableCompiler.Compile(Path);
        if (IsNavMesh)
            return NavMeshCompiler.Compile(Path);
        if (ListsStreamedObjects)
            return new StreamedObjects(Path).CreateList();
        if (IsScene && StreamedObjects.ExistIn(Path))
            return new StreamedObjects(Path).GetSceneWithoutStreamedObjects();
        return File.ReadAllBytes(Path);
    }
}
