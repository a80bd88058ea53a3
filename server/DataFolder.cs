using Engine;
using Newtonsoft.Json;

namespace Kestrun.Server;

/// <summary>
/// The folder in which the servers keep the heroes and the log. Only one server process uses the folder at a time,
/// because two processes would overwrite each other's heroes. Other servers find this process through the file
/// "running.json".
/// </summary>
internal sealed class DataFolder : IDisposable
{
    private const string INNER = "beside", ROLES = "roles", LOCK = "lock";

    private readonly string mPath;
    private readonly FileStream mLock;

    private DataFolder(string path, FileStream lockFile)
    {
        mPath = path;
        mLock = lockFile;
    }

    public string Location => mPath;
    public string RolesPath => Path.Combine(mPath, ROLES);
    public string LogPath => Path.Combine(mPath, "server.log");
    /// <summary>The addresses of the server that used the folder before; null if there are none.</summary>
    public ServerAddresses? LastAddresses => ReadAddresses(mPath);

    /// <summary>
    /// The folders with the heroes of other copies of the game. The data folder of another copy contains this one, or
    /// is inside it.
    /// </summary>
    public IEnumerable<string> OtherRolesPaths
    {
        get
        {
            string own = Path.TrimEndingDirectorySeparator(Path.GetFullPath(mPath));
            string outermost = own;
            while (Path.GetFileName(outermost) == INNER && File.Exists(Path.Combine(outermost, "..", LOCK)))
                outermost = Path.GetDirectoryName(outermost)!;

            for (string folder = outermost; Directory.Exists(folder); folder = GetInnerFolder(folder))
            {
                if (folder != own)
                    yield return Path.Combine(folder, ROLES);
            }
        }
    }

    /// <summary>
    /// Returns the data folder inside this one. Another copy of the game, which has other content, uses that folder while
    /// this one is in use.
    /// </summary>
    public static string GetInnerFolder(string path) => Path.Combine(path, INNER);

    /// <summary>Locks the folder for this process. Returns null while another server uses it.</summary>
    public static DataFolder? LockIfFree(string path)
    {
        // Anybody who knows an account's name can play its heroes, so the folder is closed to other users of this machine.
        Files.CreatePrivateFolder(path);
        FileStream lockFile;
        try
        {
            lockFile = new FileStream(Path.Combine(path, LOCK), FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
        }
        catch (IOException)
        {
            return null;
        }

        var folder = new DataFolder(path, lockFile);
        // Remove the web address of the previous server from the file. By now, other servers may run at that address,
        // and games must not join them.
        if (folder.LastAddresses is { Web: not null } last)
            folder.WriteAddresses(last with { Web = null });
        return folder;
    }

    /// <summary>
    /// Reads the addresses of the server that uses a folder, or used it last; null if there are none. The web address
    /// is missing while that server is still starting.
    /// </summary>
    public static ServerAddresses? ReadAddresses(string path)
    {
        string file = GetAddressFile(path);
        if (!File.Exists(file))
            return null;
        string text = Files.RetryWhileInUse(() => File.ReadAllText(file));
        try
        {
            return JsonConvert.DeserializeObject<ServerAddresses>(text);
        }
        catch (JsonException)
        {
            return null;
        }
    }

    public void WriteAddresses(ServerAddresses addresses) => Files.Replace(GetAddressFile(mPath), JsonConvert.SerializeObject(addresses));

    public void Dispose() => mLock.Dispose();

    private static string GetAddressFile(string path) => Path.Combine(path, "running.json");
}

/// <summary>The addresses of a server, and the ID of its process.</summary>
/// <param name="Web">The full address of its web server; null if it has none.</param>
internal sealed record ServerAddresses(int Process, string? Web, int WebPort, int LoginPort, int LogicPort);
