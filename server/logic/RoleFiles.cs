using System.Collections.Concurrent;
using System.Security.Cryptography;
using System.Text;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json;

namespace Kestrun.Server;

/// <summary>Saves the roles of each account in a file of its own. Changes are written in the background.</summary>
internal sealed class RoleFiles(string folder) : IDisposable
{
    private const string EXTENSION = ".json";

    /// <summary>The text of each account's file, including changes that will be written in a moment.</summary>
    private readonly ConcurrentDictionary<string, string> mTexts = [];
    private readonly ConcurrentDictionary<string, string> mWaitingTexts = [];
    /// <summary>The accounts whose last changes couldn't be written yet.</summary>
    private readonly ConcurrentDictionary<string, bool> mUnsaved = [];
    private readonly SemaphoreSlim mChanges = new(0);
    private readonly CancellationTokenSource mEnd = new();
    private Task mWriting = Task.CompletedTask;

    /// <summary>
    /// Imports heroes from another copy of the game, whose files stay as they are. It adds heroes that are missing
    /// here, and updates those that have come further there. It skips heroes that the content of this copy doesn't
    /// support, and new ones whose name is already taken here.
    /// </summary>
    /// <exception cref="InvalidDataException">
    /// One of the files in this copy's folder is damaged. The message says which.
    /// </exception>
    public static void Import(string folder, string other)
    {
        if (!Directory.Exists(other))
            return;
        using var own = new RoleFiles(folder);
        Dictionary<string, List<Role>> all = own.ReadAllAndStartWriting();
        HashSet<string> names = Roles.GetNames(all.Values);
        foreach (string file in Directory.EnumerateFiles(other, "*" + EXTENSION))
        {
            Account? imported = ReadIfValid(file);
            if (imported is null)
                continue;
            // Ignore copies of a file that somebody has made in the folder.
            if (Path.GetFileName(own.GetPath(imported.User)) != Path.GetFileName(file))
                continue;
            if (!all.TryGetValue(imported.User, out List<Role>? roles))
            {
                roles = [];
                all.Add(imported.User, roles);
            }
            bool isChanged = Import(roles, imported.Roles, names);
            if (isChanged)
                own.Write(imported.User, roles);
        }
    }

    /// <summary>Reads the roles of all accounts. From then on, changes are written in the background.</summary>
    /// <exception cref="InvalidDataException">One of the files is damaged. The message says which.</exception>
    public Dictionary<string, List<Role>> ReadAllAndStartWriting()
    {
        Directory.CreateDirectory(folder);
        // These files are left over if a server was killed while it was writing.
        foreach (string unfinished in Directory.EnumerateFiles(folder, "*.part"))
            Files.TryDelete(unfinished);
        var all = new Dictionary<string, List<Role>>();
        foreach (string file in Directory.EnumerateFiles(folder, "*" + EXTENSION))
        {
            Account account = Read(file, account => account.User is not null && AreValid(account.Roles));
            // Ignore copies of a file that somebody has made in the folder.
            if (file == GetPath(account.User))
                all.Add(account.User, account.Roles);
        }
        mWriting = Task.Run(WriteInBackground);
        return all;
    }

    public void Write(string user, List<Role> roles)
    {
        string text = JsonConvert.SerializeObject(new Account(user, roles), Formatting.Indented);
        if (mTexts.GetValueOrDefault(user) == text)
            return;
        mTexts[user] = mWaitingTexts[user] = text;
        mChanges.Release();
    }

    /// <summary>
    /// Returns whether the last changes to an account's roles couldn't be written, for example because the disk is full.
    /// </summary>
    public bool HasUnsavedChanges(string user) => mUnsaved.ContainsKey(user);

    public void Dispose()
    {
        mEnd.Cancel();
        mWriting.Wait();
        WriteWaiting();
    }

    /// <summary>
    /// Reads a file of another copy of the game. Returns null if that fails: the other copy may be newer and use another format.
    /// </summary>
    private static Account? ReadIfValid(string file)
    {
        try
        {
            return Read(file, account => account is { User: not null, Roles: not null });
        }
        catch (Exception e) when (e is InvalidDataException or IOException or UnauthorizedAccessException)
        {
            Terminal.WriteLine($"Some heroes of another copy of the game can't be used here: {e.Message}");
            return null;
        }
    }

    /// <summary>Imports the heroes of one account.</summary>
    /// <param name="names">The names of all heroes in this copy.</param>
    /// <returns>True if a hero was added or updated.</returns>
    private static bool Import(List<Role> own, List<Role> others, HashSet<string> names)
    {
        bool isChanged = false;
        foreach (Role role in others.Where(role => AreValid([role])))
        {
            int index = own.FindIndex(mine => mine.Name == role.Name && mine.Created == role.Created);
            if (index < 0)
            {
                bool isNameFree = names.Add(role.Name);
                if (!isNameFree)
                    continue;
                // The role's ID may belong to another hero here. The role gets a new ID when the roles are loaded.
                role.Id = 0;
                own.Add(role);
                isChanged = true;
            }
            else if (GetProgress(role).CompareTo(GetProgress(own[index])) > 0)
            {
                role.Id = own[index].Id;
                own[index] = role;
                isChanged = true;
            }
        }
        return isChanged;

        // Returns the values by which roles are compared. A later value only counts if the earlier ones are equal.
        static (int, int, int) GetProgress(Role role) => (role.Experience, role.Had.Length, role.Deeds.Length);
    }

    private static Account Read(string file, Predicate<Account> isValid)
    {
        try
        {
            string text = Files.RetryWhileInUse(() => File.ReadAllText(file));
            Account? account = JsonConvert.DeserializeObject<Account>(text);
            // The account is null if the file is empty. Such a file is damaged; it doesn't mean that the account has no
            // roles.
            if (account is null || !isValid(account))
                throw new JsonException("values are missing or wrong");
            return account;
        }
        catch (JsonException e)
        {
            throw new InvalidDataException(
                $"the heroes in {file} can't be read ({e.Message}). Repair the file, or move it to another folder");
        }
    }

    private static bool AreValid(List<Role>? roles) => roles is not null && roles.TrueForAll(IsValid);

    /// <summary>Returns whether a role from a file is complete, and the current content has its calling.</summary>
    private static bool IsValid(Role? role)
    {
        if (role is not { Name: not null, Worn: not null, Had: not null, Won: not null, Deeds: not null, Position: null or { Length: 3 } })
            return false;
        return Tables.Find<PlayerConfig>(ResourceDefine.PlayerCfg, role.Prof) is not null;
    }

    private async Task WriteInBackground()
    {
        while (!mEnd.IsCancellationRequested)
        {
            await mChanges.WaitAsync(mEnd.Token).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
            WriteWaiting();
        }
    }

    private void WriteWaiting()
    {
        foreach (string user in mWaitingTexts.Keys)
        {
            if (mWaitingTexts.TryRemove(user, out string? text))
                Write(user, text);
        }
    }

    /// <summary>
    /// Writes an account's file. If that fails, for example because the disk is full, the game goes on. The server
    /// tries again with the next change to any account, and when it stops. This also saves players who have left by
    /// then.
    /// </summary>
    private void Write(string user, string text)
    {
        try
        {
            Files.Replace(GetPath(user), text);
            mUnsaved.TryRemove(user, out _);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // Write this text later, unless a newer one is already waiting. Also remove it from mTexts, so that the next save
            // of this account tries again, even if its roles haven't changed since.
            mWaitingTexts.TryAdd(user, text);
            mTexts.TryRemove(user, out _);
            // Report only the first failure. The server will try again and again, and each time the error names
            // another temporary file.
            if (mUnsaved.IsEmpty)
                Terminal.WriteLine($"The heroes can't be saved. The server will try again. {e.Message}");
            mUnsaved[user] = true;
        }
    }

    /// <summary>
    /// Returns the path of an account's file. Its name is a hash, because an account's name can have characters that
    /// a file's name can't.
    /// </summary>
    private string GetPath(string user) =>
        Path.Combine(folder, Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(user)), 0, 16) + EXTENSION);

    private sealed record Account(string User, List<Role> Roles);
}
