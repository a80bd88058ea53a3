using Newtonsoft.Json;

namespace Kestrun.Server;

/// <summary>A role of an account: one of its heroes, with everything that is saved about it.</summary>
public sealed class Role
{
    public long Id;
    public string Name = "";
    /// <summary>The ID of the hero's calling.</summary>
    public int Prof;
    /// <summary>The points for defeated monsters, which decide the hero's level.</summary>
    public int Experience;
    /// <summary>The ID of the place where the hero was last.</summary>
    public int SceneId;
    /// <summary>The ID of the server for which the role was created, from the game's list of servers.</summary>
    public int ServerId;
    /// <summary>The time at which the role was created, in seconds since 1970.</summary>
    public long Created;
    /// <summary>
    /// The hero's last position in hundredths of a metre; null before the hero has entered its first place.
    /// </summary>
    public long[]? Position;
    /// <summary>The items that the hero wears, as rows of the table "magical_list".</summary>
    public int[] Worn = [];
    /// <summary>All items that the hero has ever worn. Monsters don't drop them for this hero again.</summary>
    public int[] Had = [];
    /// <summary>
    /// Items that are reserved for the hero, because the hero hasn't picked them up yet. The hero gets them when it
    /// arrives in the next place.
    /// </summary>
    public int[] Won = [];
    /// <summary>What the hero has done in the story so far, such as "rode" for the first ride.</summary>
    public string[] Deeds = [];
    /// <summary>
    /// The friends of the hero's player. This field and the next one aren't saved, but they are kept when the player
    /// loses the connection and logs in again.
    /// </summary>
    internal readonly RecentFriends RecentFriends = new();
    internal readonly TokenBucket ChatLimit = new(ChatRequests.SEND_BURST);

    [JsonIgnore]
    public int Level => Levels.GetLevel(Experience);

    /// <summary>Returns the worn items in the form that messages use, without those that the current content lacks.</summary>
    public SpObject DescribeWornItems()
    {
        SpObject list = ProtoHelper.GetObj();
        foreach (int item in Worn.Where(item => Items.GetSlot(item) is not null))
            list.Append(item);
        return list;
    }
}

/// <summary>The roles of all accounts. If there is a folder, they are saved in it.</summary>
public sealed class Roles : IDisposable
{
    private const long FIRST_ID = 10_001;

    private readonly RoleFiles? mFiles;
    private readonly Dictionary<string, List<Role>> mRolesByUser = [];
    private readonly HashSet<string> mNames;
    private long mLastId = FIRST_ID - 1;

    /// <summary>Loads the roles of all accounts, if there is a folder for them.</summary>
    /// <exception cref="InvalidDataException">One of the files is damaged. The message says which.</exception>
    public Roles(string? folder)
    {
        if (folder is not null)
        {
            mFiles = new RoleFiles(folder);
            mRolesByUser = mFiles.ReadAllAndStartWriting();
        }
        mNames = GetNames(mRolesByUser.Values);

        Role[] all = [.. mRolesByUser.Values.SelectMany(roles => roles)];
        foreach (Role role in all)
            role.Worn = Items.KeepLastOfEachKind(role.Worn);
        mLastId = all.Select(role => role.Id).Append(mLastId).Max();
        // Find the roles that need a new ID. Several roles can have the same ID if somebody has merged two folders.
        // Roles from another copy of the game have no ID yet.
        HashSet<Role> renumbered = [];
        foreach (IGrouping<long, Role> rolesWithId in all.GroupBy(role => role.Id))
        {
            // The first role keeps the ID if it is a valid one.
            bool isValidId = rolesWithId.Key >= FIRST_ID;
            renumbered.UnionWith(isValidId ? rolesWithId.Skip(1) : rolesWithId);
        }
        foreach (Role role in renumbered)
            role.Id = CreateId();
        // Save the new IDs at once, because clients use them to find their role again after a lost connection.
        foreach (string user in mRolesByUser.Keys.Where(user => mRolesByUser[user].Exists(renumbered.Contains)))
            Save(user);
    }

    /// <summary>
    /// Returns the names of all roles. Names that differ only in upper and lower case count as equal, because players
    /// would confuse them.
    /// </summary>
    internal static HashSet<string> GetNames(IEnumerable<List<Role>> all) =>
        new(all.SelectMany(roles => roles).Select(role => role.Name), StringComparer.OrdinalIgnoreCase);

    public IReadOnlyList<Role> GetRoles(string user) => mRolesByUser.GetValueOrDefault(user) ?? [];

    public bool IsNameTaken(string name) => mNames.Contains(name);

    public void Add(string user, Role role)
    {
        role.Id = CreateId();
        if (!mRolesByUser.TryGetValue(user, out List<Role>? own))
        {
            own = [];
            mRolesByUser.Add(user, own);
        }
        own.Add(role);
        mNames.Add(role.Name);
        Save(user);
    }

    /// <summary>Saves the roles of an account, if they have changed. The files are written in the background.</summary>
    public void Save(string user)
    {
        if (mRolesByUser.TryGetValue(user, out List<Role>? roles))
            mFiles?.Write(user, roles);
    }

    public bool HasUnsavedChanges(string user) => mFiles?.HasUnsavedChanges(user) == true;

    /// <summary>Waits until all changes are written.</summary>
    public void Dispose() => mFiles?.Dispose();

    private long CreateId()
    {
        mLastId++;
        return mLastId;
    }
}
