using Newtonsoft.Json;

namespace Kestrun.Server;

/// <summary>A role and where it was last.</summary>
public sealed class Role
{
    public long Id;
    public string Name = "";
    public int Prof;
    /// <summary>The levels of all whom he has defeated.</summary>
    public int Experience;
    public int SceneId;
    public int ServerId;
    public long Created;
    /// <summary>In hundredths; null before its first scene.</summary>
    public long[]? Position;
    /// <summary>Rows of the table "magical_list".</summary>
    public int[] Worn = [];
    /// <summary>All that he has ever worn; beasts don't leave it behind for him again.</summary>
    public int[] Had = [];
    /// <summary>What he can wear and has won, but hasn't taken yet. He has it when he next comes to a place.</summary>
    public int[] Won = [];
    /// <summary>What he has done once, by the names that clients have for it.</summary>
    public string[] Deeds = [];
    /// <summary>Like what he may say, it outlives a lost connection, but not the server.</summary>
    internal readonly Company Company = new();
    internal readonly Allowance Talk = new(TalkRequests.BURST);

    [JsonIgnore]
    public int Level => Levels.At(Experience);

    /// <summary>What he wears, as messages have it. With other content some of it may be gone.</summary>
    public SpObject DescribeLooks()
    {
        SpObject list = ProtoHelper.GetObj();
        foreach (int item in Worn.Where(item => Goods.SlotOf(item) is not null))
            list.Append(item);
        return list;
    }
}

/// <summary>All roles by their owners. With a folder they outlive the server.</summary>
public sealed class Roles : IDisposable
{
    private const long FIRST_ID = 10_001;

    private readonly RoleFiles? mFiles;
    private readonly Dictionary<string, List<Role>> mByUser = [];
    private readonly HashSet<string> mNames;
    private long mLastId = FIRST_ID - 1;

    /// <exception cref="InvalidDataException">Some are damaged; says which.</exception>
    public Roles(string? folder)
    {
        if (folder is not null)
        {
            mFiles = new RoleFiles(folder);
            mByUser = mFiles.ReadAll();
        }
        mNames = NamesOf(mByUser.Values);
        Role[] all = [.. mByUser.Values.SelectMany(roles => roles)];
        mLastId = all.Select(role => role.Id).Append(mLastId).Max();
        // Those of two folders that became one may have the same numbers, and those of another copy of the game have none yet.
        HashSet<Role> numbered = [.. all.GroupBy(role => role.Id).SelectMany(same => same.Skip(same.Key < FIRST_ID ? 0 : 1))];
        foreach (Role role in numbered)
            role.Id = ++mLastId;
        // By these the players' games find them again after a lost connection.
        foreach (string user in mByUser.Keys.Where(user => mByUser[user].Exists(numbered.Contains)))
            Save(user);
    }

    /// <summary>Names that differ only in small and capital letters would be taken for one another.</summary>
    internal static HashSet<string> NamesOf(IEnumerable<List<Role>> all) =>
        new(all.SelectMany(roles => roles).Select(role => role.Name), StringComparer.OrdinalIgnoreCase);

    public IReadOnlyList<Role> Of(string user) => mByUser.GetValueOrDefault(user) ?? [];

    public bool IsTaken(string name) => mNames.Contains(name);

    public void Add(string user, Role role)
    {
        role.Id = ++mLastId;
        if (!mByUser.TryGetValue(user, out List<Role>? own))
            mByUser.Add(user, own = []);
        own.Add(role);
        mNames.Add(role.Name);
        Save(user);
    }

    /// <summary>Takes an account's down as they are now, if they have changed. Nobody waits for the disk.</summary>
    public void Save(string user)
    {
        if (mByUser.TryGetValue(user, out List<Role>? roles))
            mFiles?.Write(user, roles);
    }

    public bool IsUnsaved(string user) => mFiles?.IsUnsaved(user) == true;

    /// <summary>Waits until all is written.</summary>
    public void Dispose() => mFiles?.Dispose();
}
