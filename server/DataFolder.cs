using Engine;
using Newtonsoft.Json;

namespace Kestrun.Server;

/// <summary>
/// Where servers keep what outlives them. One at a time has the folder, for two would overwrite each other's heroes; it
/// says in there how others reach it.
/// </summary>
internal sealed class DataFolder : IDisposable
{
    private const string BESIDE = "beside", ROLES = "roles", LOCK = "lock";

    private readonly string mPath;
    private readonly FileStream mLock;

    private DataFolder(string path, FileStream taken)
    {
        mPath = path;
        mLock = taken;
    }

    public string Location => mPath;
    public string Roles => Path.Combine(mPath, ROLES);
    public string Log => Path.Combine(mPath, "server.log");
    /// <summary>Where the server was that had the folder before.</summary>
    public Whereabouts? Last => Find(mPath);

    /// <summary>Where other copies of the game have their heroes: the folder around this one, and those within.</summary>
    public IEnumerable<string> OtherRoles
    {
        get
        {
            string first = Path.TrimEndingDirectorySeparator(Path.GetFullPath(mPath)), own = first;
            while (Path.GetFileName(first) == BESIDE && File.Exists(Path.Combine(first, "..", LOCK)))
                first = Path.GetDirectoryName(first)!;
            for (string other = first; Directory.Exists(other); other = Beside(other))
                if (other != own)
                    yield return Path.Combine(other, ROLES);
        }
    }

    /// <summary>Where a further copy of the game has its heroes, while another one with other content has the folder.</summary>
    public static string Beside(string path) => Path.Combine(path, BESIDE);

    /// <summary>Null while another server has it.</summary>
    public static DataFolder? TryTake(string path)
    {
        // Whoever knows an account's name can play its heroes.
        Files.CreatePrivate(path);
        FileStream taken;
        try
        {
            taken = new FileStream(Path.Combine(path, LOCK), FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
        }
        catch (IOException)
        {
            return null;
        }
        var folder = new DataFolder(path, taken);
        // Where the last ones were, other servers may be by now. Nobody is to take them for those of this folder.
        if (folder.Last is { Web: not null } last)
            folder.Announce(last with { Web = null });
        return folder;
    }

    /// <summary>
    /// Where the server is that has the folder, or had it last; null if none has said so. One that still begins has no web side.
    /// </summary>
    public static Whereabouts? Find(string path)
    {
        string file = FileOf(path);
        try
        {
            return File.Exists(file) ? JsonConvert.DeserializeObject<Whereabouts>(Files.Insist(() => File.ReadAllText(file))) : null;
        }
        catch (JsonException)
        {
            return null;
        }
    }

    public void Announce(Whereabouts place) => Files.Replace(FileOf(mPath), JsonConvert.SerializeObject(place));

    public void Dispose() => mLock.Dispose();

    private static string FileOf(string path) => Path.Combine(path, "running.json");
}

/// <summary>Where a server is.</summary>
/// <param name="Web">The address of its web side; null without one.</param>
internal sealed record Whereabouts(int Process, string? Web, int WebPort, int LoginPort, int LogicPort);
