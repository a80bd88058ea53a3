using Engine;
using Kestrun.Game;

namespace Kestrun.Packer;

/// <summary>
/// What the folders of the content mean. Assets share a bundle with the rest of their directory; a scene and the files
/// beside it have one of their own.
/// </summary>
public static class ContentTree
{
    private const string SUFFIX = ".assets";
    private const string TABLES = "Config/stream/";
    private const string SCENERY = "Config/scene/";
    private const string SCRIPT = ".lua";

    private static readonly (string Folder, Func<string, string, PackFile> Place)[] mFolders =
    [
        ("resources", (path, name) => new(path, Bundle.RESOURCES_ROOT + name, DirectoryBundle(name))),
        ("scene", (path, name) => new(path, $"Assets/Scene/{name}", SceneBundle($"Scene/{name}"))),
        ("scripts", (path, name) => new(path, LuaManager.GenLuaKey("/" + name) + SCRIPT, ResMgr.LUA_AB_NAME)),
        ("tables", (path, name) =>
            new(path, TableName(Path.ChangeExtension(name, null)), DirectoryBundle(TABLES + name), IsTable: true)),
    ];

    /// <summary>The full name of a table's file.</summary>
    public static string TableName(string table) => $"{Bundle.RESOURCES_ROOT}{TABLES}{table}.bytes";

    /// <summary>The full name of the file of a module that scripts require.</summary>
    public static string ScriptName(string module) => LuaManager.ToKey(module) + SCRIPT;

    /// <summary>All files that go into bundles, in an order that is the same everywhere.</summary>
    public static List<PackFile> List(string content)
    {
        var files = new List<PackFile>();
        foreach ((string folder, Func<string, string, PackFile> place) in mFolders)
        {
            string root = Path.Combine(content, folder);
            if (!Directory.Exists(root))
                continue;
            foreach (string path in Directory.EnumerateFiles(root, "*", SearchOption.AllDirectories))
                if (!Path.GetFileName(path).StartsWith('.'))
                    files.Add(place(path, Path.GetRelativePath(root, path).Replace('\\', '/')));
        }
        files.AddRange([.. files.Where(file => file.IsScene && Scenery.IsIn(file.Path)).Select(ListOf)]);
        files.Sort((a, b) => string.CompareOrdinal(a.Name, b.Name));
        return files;
    }

    /// <summary>The list of what the scene brings in later, which is made of the scene's own file.</summary>
    private static PackFile ListOf(PackFile scene)
    {
        string name = $"{SCENERY}{Path.GetFileNameWithoutExtension(scene.Path)}.txt";
        return new PackFile(scene.Path, Bundle.RESOURCES_ROOT + name, DirectoryBundle(name));
    }

    private static string DirectoryBundle(string name)
    {
        int slash = name.LastIndexOf('/');
        return "resources_" + (slash < 0 ? name : name[..slash]).Replace('/', '_').ToLowerInvariant() + SUFFIX;
    }

    private static string SceneBundle(string name) =>
        Path.ChangeExtension(name, null).Replace('/', '_').ToLowerInvariant() + SUFFIX;
}
