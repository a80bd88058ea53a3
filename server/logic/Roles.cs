using Engine;
using Kestrun.Config;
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

    [JsonIgnore]
    public int Level => Levels.At(Experience);
}

/// <summary>All roles by their owners. With a file they outlive the server.</summary>
public sealed class Roles : IDisposable
{
    private const long FIRST_ID = 10_001;

    private readonly string? mFile;
    private readonly Dictionary<string, List<Role>> mByUser = [];
    /// <summary>What is to be written next; null when that has begun.</summary>
    private string? mNext;
    private Task mWriting = Task.CompletedTask;

    public Roles(string? file)
    {
        mFile = file;
        if (file is null || !File.Exists(file))
            return;
        try
        {
            mByUser = JsonConvert.DeserializeObject<Dictionary<string, List<Role>>>(File.ReadAllText(file)) ?? [];
            if (mByUser.FirstOrDefault(pair => pair.Value?.TrueForAll(IsSound) != true) is { Key: { } user })
                throw new JsonException($"those of {user} are damaged");
        }
        catch (JsonException e)
        {
            throw new InvalidDataException($"the heroes in {file} can't be read: {e.Message}");
        }
    }

    public IReadOnlyList<Role> Of(string user) => mByUser.GetValueOrDefault(user) ?? [];

    /// <summary>Names that differ only in small and capital letters would be taken for one another.</summary>
    public bool IsTaken(string name) =>
        mByUser.Values.Any(roles => roles.Exists(role => role.Name.Equals(name, StringComparison.OrdinalIgnoreCase)));

    public void Add(string user, Role role)
    {
        role.Id = FIRST_ID + mByUser.Values.Sum(roles => roles.Count);
        if (!mByUser.TryGetValue(user, out List<Role>? own))
            mByUser.Add(user, own = []);
        own.Add(role);
        Save();
    }

    /// <summary>Takes them down as they are now. The disk may take its time; nobody waits for it.</summary>
    public void Save()
    {
        if (mFile is not null && Interlocked.Exchange(ref mNext, JsonConvert.SerializeObject(mByUser, Formatting.Indented)) is null)
            mWriting = mWriting.ContinueWith(_ => Write(mFile), TaskScheduler.Default);
    }

    /// <summary>Waits until all is written.</summary>
    public void Dispose() => mWriting.Wait();

    private static bool IsSound(Role? role) =>
        role is { Name: not null, Worn: not null, Had: not null, Position: null or { Length: 3 } } &&
        Tables.Find<PlayerConfig>(ResourceDefine.PlayerCfg, role.Prof) is not null;

    /// <summary>Where there is no room for them the game goes on.</summary>
    private void Write(string file)
    {
        string text = Interlocked.Exchange(ref mNext, null)!;
        try
        {
            Files.Replace(file, text);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Console.Error.WriteLine($"The heroes can't be saved: {e.Message}");
        }
    }
}
