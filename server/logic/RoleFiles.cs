using System.Collections.Concurrent;
using System.Security.Cryptography;
using System.Text;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json;

namespace Kestrun.Server;

/// <summary>The roles of each account in a file of its own, written in the background whenever they have changed.</summary>
internal sealed class RoleFiles(string folder) : IDisposable
{
    private const string ENDING = ".json";

    /// <summary>What stands in the files, or will in a moment.</summary>
    private readonly ConcurrentDictionary<string, string> mKnown = [];
    private readonly ConcurrentDictionary<string, string> mWaiting = [];
    /// <summary>Whose roles couldn't be written, until they are.</summary>
    private readonly ConcurrentDictionary<string, bool> mUnsaved = [];
    private readonly SemaphoreSlim mNews = new(0);
    private readonly CancellationTokenSource mEnd = new();
    private Task mWriting = Task.CompletedTask;

    /// <summary>
    /// Takes over what another copy of the game knows of heroes, and leaves it there: those who were made there, and those who have
    /// come farther than here. Whom this copy's content doesn't know, and whose name is somebody else's here, it leaves out.
    /// </summary>
    /// <exception cref="InvalidDataException">One of the folder's own files is damaged; says which.</exception>
    public static void Learn(string folder, string other)
    {
        if (!Directory.Exists(other))
            return;
        using var own = new RoleFiles(folder);
        Dictionary<string, List<Role>> all = own.ReadAll();
        HashSet<string> names = Roles.NamesOf(all.Values);
        foreach (string file in Directory.EnumerateFiles(other, "*" + ENDING))
        {
            if (TryRead(file) is not { } theirs || Path.GetFileName(own.PathOf(theirs.User)) != Path.GetFileName(file))
                continue;
            if (!all.TryGetValue(theirs.User, out List<Role>? roles))
                all.Add(theirs.User, roles = []);
            if (Learn(roles, theirs.Roles, names))
                own.Write(theirs.User, roles);
        }
    }

    /// <exception cref="InvalidDataException">One of the files is damaged; says which.</exception>
    public Dictionary<string, List<Role>> ReadAll()
    {
        Directory.CreateDirectory(folder);
        // A server was killed while it wrote them.
        foreach (string unfinished in Directory.EnumerateFiles(folder, "*.part"))
            Files.TryDelete(unfinished);
        var all = new Dictionary<string, List<Role>>();
        foreach (string file in Directory.EnumerateFiles(folder, "*" + ENDING))
        {
            Account account = Read(file, account => account.User is not null && AreSound(account.Roles));
            // Somebody may keep copies there.
            if (file == PathOf(account.User))
                all.Add(account.User, account.Roles);
        }
        mWriting = Task.Run(WriteAll);
        return all;
    }

    public void Write(string user, List<Role> roles)
    {
        string text = JsonConvert.SerializeObject(new Account(user, roles), Formatting.Indented);
        if (mKnown.GetValueOrDefault(user) == text)
            return;
        mKnown[user] = mWaiting[user] = text;
        mNews.Release();
    }

    /// <summary>Whether a disk without room, or the like, keeps an account's roles from being there tomorrow.</summary>
    public bool IsUnsaved(string user) => mUnsaved.ContainsKey(user);

    public void Dispose()
    {
        mEnd.Cancel();
        mWriting.Wait();
        WriteWaiting();
    }

    /// <summary>Another copy's, which may be newer. What can't be read is that one's business, and stays as it is.</summary>
    private static Account? TryRead(string file)
    {
        try
        {
            return Read(file, account => account is { User: not null, Roles: not null });
        }
        catch (Exception e) when (e is InvalidDataException or IOException or UnauthorizedAccessException)
        {
            Terminal.Tell($"Another copy of the game has heroes who can't come along: {e.Message}");
            return null;
        }
    }

    /// <param name="names">All that somebody has here.</param>
    /// <returns>Whether there was anything new.</returns>
    private static bool Learn(List<Role> own, List<Role> others, HashSet<string> names)
    {
        bool isAny = false;
        foreach (Role role in others.Where(role => AreSound([role])))
        {
            int known = own.FindIndex(mine => (mine.Name, mine.Created) == (role.Name, role.Created));
            if (known < 0 && names.Add(role.Name))
            {
                // Its number may be somebody else's here.
                role.Id = 0;
                own.Add(role);
                isAny = true;
            }
            else if (known >= 0 && HowFar(role).CompareTo(HowFar(own[known])) > 0)
            {
                role.Id = own[known].Id;
                own[known] = role;
                isAny = true;
            }
        }
        return isAny;

        static (int, int, int) HowFar(Role role) => (role.Experience, role.Had.Length, role.Deeds.Length);
    }

    private static Account Read(string file, Predicate<Account> isSound)
    {
        try
        {
            // A file that says nothing isn't one of somebody without roles.
            return JsonConvert.DeserializeObject<Account>(Files.Insist(() => File.ReadAllText(file))) is { } read && isSound(read)
                ? read
                : throw new JsonException("it is damaged");
        }
        catch (JsonException e)
        {
            throw new InvalidDataException($"the heroes in {file} can't be read: {e.Message}");
        }
    }

    private static bool AreSound(List<Role> roles) => roles?.TrueForAll(role =>
        role is { Name: not null, Worn: not null, Had: not null, Won: not null, Deeds: not null, Position: null or { Length: 3 } } &&
        Tables.Find<PlayerConfig>(ResourceDefine.PlayerCfg, role.Prof) is not null) == true;

    private async Task WriteAll()
    {
        while (!mEnd.IsCancellationRequested)
        {
            await mNews.WaitAsync(mEnd.Token).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
            WriteWaiting();
        }
    }

    private void WriteWaiting()
    {
        foreach (string user in mWaiting.Keys)
        {
            if (mWaiting.TryRemove(user, out string? text))
                Write(user, text);
        }
    }

    /// <summary>
    /// Where there is no room for them the game goes on. Whatever is written next tries again, and so does the server's end, for
    /// these may belong to somebody who has left.
    /// </summary>
    private void Write(string user, string text)
    {
        try
        {
            Files.Replace(PathOf(user), text);
            mUnsaved.TryRemove(user, out _);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            mWaiting.TryAdd(user, text);
            mKnown.TryRemove(user, out _);
            // It will be tried again and again. Each time the system names another file, which never came about.
            if (mUnsaved.IsEmpty)
                Terminal.Tell($"The heroes can't be saved: {e.Message}");
            mUnsaved[user] = true;
        }
    }

    /// <summary>Accounts may have any name, and files not.</summary>
    private string PathOf(string user) =>
        Path.Combine(folder, Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(user)), 0, 16) + ENDING);

    private sealed record Account(string User, List<Role> Roles);
}
