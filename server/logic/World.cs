using System.Numerics;
using Newtonsoft.Json.Linq;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>
/// The sample game: its places, and who plays. It takes the client's word for moves and skills, for it has nothing to
/// protect.
/// </summary>
internal sealed class World
{
    /// <summary>Open land first, then what lies apart.</summary>
    private static readonly string[] mTables = ["world.json", "level.json"];

    private readonly LogicSchema mSchema;
    private readonly Dictionary<int, Place> mPlaces;
    private readonly List<Hero> mHeroes = [];

    public World(LogicSchema schema, Roles roles)
    {
        mSchema = schema;
        Roles = roles;
        mPlaces = mTables.SelectMany(table => JObject.Parse(Resources.Read(table)).Properties())
            .Where(row => row.Value is JObject)
            .Select(row => ReadPlace(row.Value))
            .ToDictionary(place => place.SceneId);
    }

    public Roles Roles { get; }

    /// <summary>Where new heroes begin.</summary>
    public Place Home => mPlaces.Values.First();

    /// <summary>Where a hero goes who wants to be there. Some places are for each one alone.</summary>
    public Place? FindPlace(int sceneId) => mPlaces.GetValueOrDefault(sceneId)?.ForNext();

    /// <summary>A client begins to play a role.</summary>
    public void Join(LogicClient client, Role role)
    {
        Leave(client);
        // A role plays once. Its older connection is mostly one that was lost.
        if (mHeroes.Find(hero => hero.Role == role) is { } older)
        {
            Leave(older.Client);
            older.Client.Close();
        }

        client.Hero = new Hero(client, mSchema, role);
        mHeroes.Add(client.Hero);
    }

    public void Leave(LogicClient client)
    {
        if (client.Hero is not { } hero)
            return;
        hero.Place?.Leave(hero);
        mHeroes.Remove(hero);
        client.Hero = null;
        Roles.Save();
    }

    /// <summary>Tells each player of something that concerns his own hero.</summary>
    public void TellAll(AOIType kind, Action<SpObject> fill)
    {
        foreach (Hero hero in mHeroes)
            hero.Client.Tell(kind, fill);
    }

    private Place ReadPlace(JToken row)
    {
        Vector3 arrival = row["spawnPos"]?.First is JArray point
            ? new Vector3((float)point[0], (float)point[1], (float)point[2])
            : Vector3.Zero;
        return new Place(mSchema, (int)row["id"]!, arrival, (bool?)row["singleScene"] ?? false);
    }
}
