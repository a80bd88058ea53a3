using Engine;
using Kestrun.Game;

namespace Kestrun.Packer;

/// <summary>
/// Chooses the asset name and the bundle of each file by the folder that contains it. The files of a directory share a
/// bundle, but each scene has its own. A scene's bundle also contains the files that have the same name as the scene.
/// </summary>
public static class ContentTree
{
    private const string SUFFIX = ".assets";
    private const string TABLES = "Config/stream/";
    private const string SCENERY = "Config/scene/";
    private const string SCRIPT = ".lua";

    private static readonly (string Folder, Func<string, string, PackFile> CreateFile)[] mFolders =
    [
        ("resources", (path, name) => new(path, Bundle.RESOURCES_ROOT + name, GetDirectoryBundle(name))),
        ("scene", (path, name) => new(path, $"Assets/Scene/{name}", GetSceneBundle($"Scene/{name}"))),
        ("scripts", (path, name) => new(path, LuaManager.GenLuaKey("/" + name) + SCRIPT, ResMgr.LUA_AB_NAME)),
        ("tables", (path, name) =>
            new(path, GetTableAssetName(Path.ChangeExtension(name, null)), GetDirectoryBundle(TABLES + name), IsTable: true)),
    ];

    /// <summary>Returns the full asset name of a table.</summary>
    public static string GetTableAssetName(string table) => $"{Bundle.RESOURCES_ROOT}{TABLES}{table}.bytes";

    /// <summary>Returns the full asset name of a module that scripts require.</summary>
    public static string GetScriptAssetName(string module) => LuaManager.ToCacheKey(module) + SCRIPT;

    /// <summary>Returns all files that go into bundles, in an order that is the same on all machines.</summary>
    public static List<PackFile> ListFiles(string content)
    {
        var files = new List<PackFile>();
        foreach ((string folder, Func<string, string, PackFile> createFile) in mFolders)
        {
            string root = Path.Combine(content, folder);
            if (!Directory.Exists(root))
                continue;
            foreach (string path in Directory.EnumerateFiles(root, "*", SearchOption.AllDirectories))
                if (!Path.GetFileName(path).StartsWith('.'))
                    files.Add(createFile(path, Path.GetRelativePath(root, path).Replace('\\', '/')));
        }
        PackFile[] scenes = [.. files.Where(file => file.IsScene && StreamedObjects.ExistIn(file.Path))];
        files.AddRange(scenes.Select(GetStreamedObjectsFile));
        files.Sort((a, b) => string.CompareOrdinal(a.Name, b.Name));
        return files;
    }

    /// <summary>Returns the list of a scene's streamed objects. It is created from the scene's own file.</summary>
    private static PackFile GetStreamedObjectsFile(PackFile scene)
    {
        string name = $"{SCENERY}{Path.GetFileNameWithoutExtension(scene.Path)}.txt";
        return new PackFile(scene.Path, Bundle.RESOURCES_ROOT + name, GetDirectoryBundle(name));
    }

    private static string GetDirectoryBundle(string name)
    {
        int slash = name.LastIndexOf('/');
        return "resources_" + (slash < 0 ? name : name[..slash]).Replace('/', '_').ToLowerInvariant() + SUFFIX;
    }

    private static string GetSceneBundle(string name) =>
        Path.ChangeExtension(name, null).Replace('/', '_').ToLowerInvariant() + SUFFIX;
}
