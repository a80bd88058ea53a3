using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Server;
using Kestrun.Tests.Entities;
using Newtonsoft.Json;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Servers;

/// <summary>
/// Compares what buffs do in three cases: to fighters that the client simulates for a player who plays alone, to
/// fighters on the server, and to the server's fighters as a connected client shows them. The sample game doesn't have
/// these buffs.
/// </summary>
public sealed class BuffComparisonTests : FightTest
{
    private const float STEP = LogicServer.STEP_TIME;
    private const int FRAMES_PER_STEP = 3;

    /// <summary>The stories contain these words besides the names of buffs.</summary>
    private const string WAIT = "wait ", NEW_CLIENT = "new client", LEVEL_UP = "level up";

    private const int KESTRELS_DIVE = 103, UPDRAFT = 104;
    private const int WINDLING = 22;
    /// <summary>Types of buffs, which other buffs remove or prevent.</summary>
    private const int HIDING = 7, REMOVING = 9;
    /// <summary>A group of buffs that exclude each other.</summary>
    private const int GROUP = 77;
    private const int NO_ROLL_ID = 513, HIDDEN_ID = 511;

    /// <summary>
    /// The buffs. Without other values, they last for 10 seconds. If a buff has several effects, each belongs to a layer.
    /// </summary>
    private static readonly TestBuff[] mBuffs =
    [
        new(501, "weak", "", new Effect(BuffEffectType.PropChange, "atk = atk * 0.5")),
        new(502, "slow", "'duration': 2", new Effect(BuffEffectType.PropChangeRevert, "speed = speed * 0.5")),
        new(503, "bleeding", "'duration': 3.5", new Effect(BuffEffectType.PropChange, "hp = -50", heartbeat: 1)),
        new(504, "exhausted", "'duration': 2", new Effect(BuffEffectType.PropChangeRevert, "hp = -50")),
        new(505, "healed", "", new Effect(BuffEffectType.PropChange, "hp = 30 + hpMax * 0.01")),
        new(506, "tough", "'duration': 2", new Effect(BuffEffectType.PropChangeRevert, "hpMax = 200")),
        new(507, "fast", "'maxLayer': 3", new Effect(BuffEffectType.PropChangeRevert, "speed = 1"),
            new Effect(BuffEffectType.PropChangeRevert, "speed = 2"), new Effect(BuffEffectType.PropChangeRevert, "speed = 4")),
        new(508, "stunned", "'overlayType': 'TIME', 'duration': 2", new Effect(BuffEffectType.Stun)),
        new(509, "remove hiding", $"'type': {REMOVING}", new Effect(BuffEffectType.RemoveBuff, $"{HIDING}")),
        new(510, "prevent hiding", "", new Effect(BuffEffectType.DefBuff, $"{HIDING}")),
        new(HIDDEN_ID, "hidden", $"'type': {HIDING}", new Effect(BuffEffectType.Hide)),
        new(512, "rooted later", $"'type': {HIDING}, 'waitTime': 1, 'duration': 1", new Effect(BuffEffectType.LockMove)),
        new(NO_ROLL_ID, "no roll", $"'mutexId': {GROUP}, 'weight': 2", new Effect(BuffEffectType.ForbidSprint)),
        new(514, "invincible", $"'mutexId': {GROUP}, 'weight': 1", new Effect(BuffEffectType.Invincible)),
        new(515, "remove no roll", "", new Effect(BuffEffectType.RemoveBuffID, $"{NO_ROLL_ID}")),
        new(516, "prevent hidden", "", new Effect(BuffEffectType.DefBuffID, $"{HIDDEN_ID}")),
        new(517, "windling", "'duration': 2", new Effect(BuffEffectType.CosPlay, $"{WINDLING}")),
        new(518, "mortal windling", "'duration': 2, 'isRemovePropertyZero': 'hp'", new Effect(BuffEffectType.CosPlayProp, $"{WINDLING}")),
        new(519, "steady", "'duration': 2", new Effect(BuffEffectType.Endure)),
        new(520, "frozen", "", new Effect(BuffEffectType.Frozen)),
        new(521, "bleeding longer", "'duration': 5", new Effect(BuffEffectType.PropChange, "hp = -50", heartbeat: 1)),
        new(522, "bleeding often", "'duration': 3", new Effect(BuffEffectType.PropChange, "hp = -10", heartbeat: 0.3f)),
        new(523, "exhausted more and more", "'waitTime': 0.5, 'duration': 1.5",
            new Effect(BuffEffectType.PropChangeRevert, "hp = -10", heartbeat: 0.5f)),
        new(524, "strong windling", "'duration': 2", new Effect(BuffEffectType.CosPlayProp, $"{WINDLING}")),
        new(525, "steady until transformed", "'isRemoveEnterChange': true", new Effect(BuffEffectType.Endure)),
        new(526, "steady until back in shape", "'isRemoveQuitChange': true", new Effect(BuffEffectType.Endure)),
        new(527, "dive instead of turn", "'duration': 3", new Effect(BuffEffectType.ChangeSkill, $"{REAPING_TURN}", $"{KESTRELS_DIVE}")),
        new(528, "updraft instead of turn", "'duration': 1", new Effect(BuffEffectType.ChangeSkill, $"{REAPING_TURN}", $"{UPDRAFT}")),
        new(529, "stunned, then invincible", "'maxLayer': 2, 'duration': 2",
            new Effect(BuffEffectType.Stun), new Effect(BuffEffectType.Invincible)),
        new(530, "refreshed", "'duration': 2", new Effect(BuffEffectType.PropChangeRevert, "hp = 50")),
        new(531, "tough later", "'waitTime': 0.5, 'duration': 2", new Effect(BuffEffectType.PropChangeRevert, "hpMax = 200")),
        new(532, "growing", "'duration': 3.3", new Effect(BuffEffectType.PropChange, "hpMax = hpMax * 0.2", heartbeat: 1)),
        new(533, "bleeding later", "'waitTime': 0.55, 'duration': 0.97",
            new Effect(BuffEffectType.PropChange, "hp = -10", heartbeat: 0.31f)),
        new(534, "mossram until back in shape", "'duration': 2, 'isRemoveQuitChange': true",
            new Effect(BuffEffectType.CosPlay, $"{MOSSRAM}")),
    ];

    private readonly World mWorld = new(new LogicSchema(), new Roles(null), seed: 1);
    private readonly ConnectedClient mClient = new();

    public BuffComparisonTests()
    {
        foreach (TestBuff buff in mBuffs)
        {
            var row = JObject.Parse("{ 'overlayType': 'LAYER', 'maxLayer': 1, 'duration': 10 }");
            row.Merge(JObject.Parse($"{{ 'id': {buff.Id}, 'buffEffectId': {buff.Id}, {buff.Properties} }}"));
            DefineRow<BuffConfig>(ResourceDefine.BuffCfg, buff.Id, row);
            DefineRow<BuffEffectConfig>(ResourceDefine.BuffEffectCfg, buff.Id, buff.CreateEffectRows());
        }
    }

    /// <param name="story">
    /// What happens, one thing after another, separated by "|". The name of a buff means that all fighters get it. "wait 0.5" lets half a
    /// second pass, and then compares the fighters. "new client" means that the client has come into view of them only
    /// now. "level up" gives the client's own hero a new level.
    /// </param>
    [Theory]
    [InlineData("weak|wait 0.5|weak|wait 0.5")]
    [InlineData("slow|wait 1|slow|wait 1.5|wait 1")]
    [InlineData("bleeding|wait 0.5|wait 1|wait 1|wait 1|wait 1")]
    [InlineData("exhausted|wait 1|wait 1.5")]
    [InlineData("exhausted|wait 0.5|healed|wait 0.5|healed|wait 0.5")]
    [InlineData("tough|wait 1|exhausted|wait 1.5|wait 1")]
    [InlineData("fast|wait 0.5|fast|wait 0.5|fast|wait 0.5|fast|wait 0.5")]
    [InlineData("stunned|wait 1.5|stunned|wait 1.5|wait 1.5")]
    [InlineData("hidden|wait 0.5|remove hiding|wait 0.5|hidden|wait 0.5|prevent hiding|hidden|wait 0.5")]
    [InlineData("rooted later|wait 0.5|wait 1|wait 1")]
    [InlineData("invincible|no roll|wait 0.5|invincible|wait 0.5|remove no roll|wait 0.5|invincible|wait 0.5")]
    [InlineData("prevent hidden|wait 0.5|hidden|rooted later|wait 0.5")]
    [InlineData("windling|wait 0.5|exhausted|wait 1|wait 1.5")]
    [InlineData("mortal windling|wait 0.5|bleeding|wait 1|wait 1.5|wait 1")]
    [InlineData("steady|wait 0.5|frozen|wait 0.5|wait 2")]
    [InlineData("bleeding longer|wait 0.5|wait 1|wait 1|wait 1|wait 1|wait 1")]
    [InlineData("bleeding often|wait 1|wait 1|wait 1.5")]
    [InlineData("exhausted|wait 0.5|exhausted more and more|wait 0.5|wait 0.5|wait 0.5|wait 1")]
    [InlineData("strong windling|wait 0.5|exhausted|wait 1|wait 1.5")]
    [InlineData("steady until transformed|steady until back in shape|wait 0.5|windling|wait 0.5|wait 2")]
    [InlineData("dive instead of turn|wait 0.5|updraft instead of turn|wait 0.5|dive instead of turn|wait 0.2|wait 1|wait 3")]
    [InlineData("stunned, then invincible|wait 0.5|stunned, then invincible|wait 0.5|wait 2")]
    [InlineData("refreshed|wait 1|wait 1|wait 1")]
    [InlineData("exhausted|tough later|wait 1|wait 1|wait 1")]
    [InlineData("strong windling|growing|wait 1|new client|wait 0.5|wait 1|wait 2")]
    [InlineData("mortal windling|wait 0.5|new client|wait 0.5|wait 2")]
    [InlineData("bleeding later|wait 2")]
    [InlineData("mossram until back in shape|steady|wait 0.5|mossram until back in shape|wait 0.5|wait 3")]
    [InlineData("tough|level up|wait 0.5|wait 2")]
    public void Buffs_do_the_same_offline_on_the_server_and_in_a_connected_client(string story)
    {
        Monster ram = mWorld.StartPlace.Entities.OfType<Monster>().First(monster => monster.MonsterId == MOSSRAM);
        var friend = new PassiveHero(mWorld) { Position = ram.Position };
        Hero ownHero = ConnectClient(ram, friend);
        Comparison[] fighters =
        [
            new("monster", GetFightData(AddRam(new(9, 0, 9))), ram),
            new("friend", GetFightData(AddPlayer(DANCER, new(-9, 0, 9))), friend),
            // In this test, the client's own hero always plays on the server.
            new("own hero", Offline: null, ownHero),
        ];
        foreach (Comparison fighter in fighters)
            EqualizeProperties(fighter);

        string past = "";
        bool isNewClient = false;
        foreach (string part in story.Split('|'))
        {
            past += $"{part}, ";
            if (part == NEW_CLIENT)
            {
                isNewClient = true;
                ShowAgain(ram);
                ShowAgain(friend);
                continue;
            }
            if (part == LEVEL_UP)
            {
                const int EXPERIENCE_FOR_LEVEL_2 = 6;
                ownHero.AddExperience(EXPERIENCE_FOR_LEVEL_2);
                continue;
            }

            if (part.StartsWith(WAIT, StringComparison.Ordinal))
            {
                float seconds = float.Parse(part[WAIT.Length..], CultureInfo.InvariantCulture);
                Wait(seconds, [.. fighters.Select(fighter => fighter.Online)]);
                foreach (Comparison fighter in fighters)
                {
                    // The client only receives the health of other players, and of changes from the time before it came.
                    bool hasAllProperties = fighter.Online != friend && !isNewClient;
                    AssertSame(fighter, hasAllProperties, $"{fighter.Name} after {past}");
                }
            }
            else
            {
                int buff = mBuffs.First(buff => buff.Name == part).Id;
                foreach (Comparison fighter in fighters)
                {
                    fighter.Offline?.buffData.AddBuff(buff);
                    fighter.Online.Buffs.Add(buff, fighter.Online);
                }
            }
            mClient.Send();
        }
    }

    /// <summary>Lets this test's client show a monster and a hero of the server's world, and its own hero there.</summary>
    /// <returns>The client's own hero.</returns>
    private Hero ConnectClient(Monster ram, Hero friend)
    {
        mWorld.StartPlace.Add(friend);
        // The server derives a hero's ID from the role's ID. Choose the role so that the hero has the ID that the client
        // expects.
        long idOffset = friend.Id - friend.Role.Id;
        mWorld.Join(mClient, new Role { Id = HERO - idOffset, Name = "Ash", Prof = DANCER });
        Hero ownHero = mClient.Hero!;
        ownHero.Position = ram.Position + new Vector3(0, 0, 5);
        mClient.VisibleIds = [ram.Id, friend.Id, ownHero.Id];
        mWorld.StartPlace.Add(ownHero);
        // A calm monster would recover its health, so upset it.
        ram.TakeDamage(ownHero, 1);
        ram.Heal();
        ram.SendHealth();
        mClient.Send();
        Until(() => Scene.GetObjectById<MonsterEntity>(ram.Id) is { isActive: true }, "the monster");
        Until(() => IsShown(friend), "the friend");
        return ownHero;
    }

    /// <summary>Gives a fighter the same properties in all three cases.</summary>
    private void EqualizeProperties(Comparison fighter)
    {
        PropData onlineProperties = fighter.Online.Data.coreProp;
        GetClientData(fighter.Online).coreProp.SetProp(PropDefine.atk, onlineProperties.GetIntProp(PropDefine.atk, withVariation: false));
        if (fighter.Offline is null)
            return;
        fighter.Offline.coreProp.SetUseLocal(true);
        SetHealth(fighter.Offline, fighter.Online.MaxHealth);
        foreach (string property in (string[])[PropDefine.atk, PropDefine.speed])
            fighter.Offline.coreProp.SetProp(property, onlineProperties.GetFloatProp(property, withVariation: false));
        fighter.Offline.SetFightState(true);
    }

    /// <summary>Removes an entity from the client, and adds it again as if it had just come into view.</summary>
    private void ShowAgain(Fighter fighter)
    {
        EntityData oldData = GetClientData(fighter);
        mClient.QueueEvent(mWorld.Schema.CreateAoiEvent(AoiMgr.AOIType.EntityDel, fighter.Id, _ => { }));
        mClient.QueueEvent(mWorld.StartPlace.CreateAddEvent(fighter));
        mClient.Send();
        Until(() => Scene.GetEntityData(fighter.Id) is { } data && data != oldData && IsShown(fighter), "the new entity");
    }

    private bool IsShown(Fighter fighter)
    {
        // The client hides some players in a crowd.
        if (Scene.GetEntityData(fighter.Id) is { } data)
            data.isInHide = false;
        return Scene.GetObjectById<FightEntity>(fighter.Id) is { isActive: true };
    }

    /// <summary>Returns the data that the client has of a fighter on the server.</summary>
    private FightData GetClientData(Fighter fighter) => (FightData)Scene.GetEntityData(fighter.Id)!;

    /// <summary>Lets time pass on the server and in the client.</summary>
    private void Wait(float seconds, Fighter[] fighters)
    {
        for (float passed = 0; passed < seconds - STEP / 2; passed += STEP)
        {
            mWorld.Schedule.Step(STEP);
            foreach (Fighter fighter in fighters)
                fighter.UpdateData();
            mClient.Send();
            Step(FRAMES_PER_STEP);
        }
    }

    /// <param name="hasAllProperties">False if the client only has the fighter's health.</param>
    /// <param name="situation">Explains in an error message what has happened.</param>
    private void AssertSame(Comparison fighter, bool hasAllProperties, string situation)
    {
        FightData online = fighter.Online.Data;
        if (fighter.Offline is not null)
            Assert.Equal($"{situation}: {Describe(fighter.Offline)}", $"{situation}: {Describe(online)}");
        FightData client = GetClientData(fighter.Online);
        Assert.Equal(
            $"{situation} in the client: {Describe(online, hasAllProperties)}",
            $"{situation} in the client: {Describe(client, hasAllProperties)}");
    }

    /// <summary>Returns everything that buffs can change about a fighter.</summary>
    private static string Describe(FightData data, bool withAllProperties = true)
    {
        PropData properties = data.propertyData;
        string text = $"life {properties.GetLongProp(PropDefine.hp)} of {properties.GetLongWithVariation(PropDefine.hpMax)}";
        if (withAllProperties)
            text += $", speed {properties.GetVar(PropDefine.speed)}, attack {properties.GetVar(PropDefine.atk)}";
        IEnumerable<int> effects = Enumerable.Range(1, BuffEffectType.AddTypeSkillPower).Where(data.buffData.IsHaveEffect);
        return $"{text}, dead {data.IsOutOfHealth()}, shape {data.cosPlayData.monsterID}, " +
            $"replaced turn {data.gestData.GetSkill(REAPING_TURN)}, hidden {data.IsHideState()}, " +
            $"stuck {properties.GetFloatProp(PropDefine.speed, withVariation: false) <= 0}, " +
            $"buffs {string.Join(' ', data.buffData.buffs.Select(buff => $"{buff.buffId}/{buff.layer}"))}, " +
            $"effects {string.Join(' ', effects)}";
    }

    /// <summary>Adds a row to the tables of the server and to those of the client.</summary>
    private static void DefineRow<T>(string table, int key, JToken row) where T : KxConfig
    {
        KxConfig record = ConfigHelper.ParseConfig<T>(row);
        Tables.GetRows(table)[$"{key}"] = record;
        ((Dictionary<string, KxConfig>)ConfigHelper.GetConfigsDict(table)!)[$"{key}"] = record;
    }

    /// <param name="Properties">The properties of the buff's row that differ from the usual ones, as JSON.</param>
    /// <param name="Effects">The effect of each layer.</param>
    private sealed record TestBuff(int Id, string Name, string Properties, params Effect[] Effects)
    {
        public JArray CreateEffectRows()
        {
            var rows = new JArray();
            foreach (Effect effect in Effects)
            {
                JObject row = effect.CreateRow();
                row["buffEffectId"] = Id;
                row["layer"] = rows.Count + 1;
                rows.Add(row);
            }
            return rows;
        }
    }

    /// <param name="type">One of <see cref="BuffEffectType"/>.</param>
    /// <param name="heartbeat">The seconds after which the effect is repeated; 0 to apply it only once.</param>
    private sealed class Effect(int type, string? value1 = null, string? value2 = null, float heartbeat = 0)
    {
        private static readonly JsonSerializer mSerializer = new() { NullValueHandling = NullValueHandling.Ignore };

        public JObject CreateRow() =>
            JObject.FromObject(new { effectType = type, effectValue1 = value1, effectValue2 = value2, heartbeat }, mSerializer);
    }

    /// <summary>The same kind of fighter in the cases that are compared.</summary>
    /// <param name="Offline">The data of the fighter that the client simulates; null if it isn't compared.</param>
    /// <param name="Online">The fighter on the server.</param>
    private sealed record Comparison(string Name, FightData? Offline, Fighter Online);

    /// <summary>A hero without a player that does nothing by itself.</summary>
    private sealed class PassiveHero(World world) : Hero(null, world, new Role { Id = 7, Name = "Wren", Prof = DANCER });

    /// <summary>Connects this test's client to the server. It receives only events about some entities.</summary>
    private sealed class ConnectedClient : IPlayer
    {
        private readonly ServerEvents mServer = new();

        public string User => "Ash";
        public Hero? Hero { get; set; }
        public HashSet<long> VisibleIds { get; set; } = [];

        public void Send() => mServer.Send();

        public void QueueEvent(byte[] record)
        {
            foreach (var (message, type, text, content) in FakePlayer.ReadEvents(record))
            {
                if (content["eid"] is { } id && VisibleIds.Contains(id.AsLong()))
                    mServer.QueuedEvents.Add((message, type, text));
            }
        }

        public void RemoveOldEvents(bool isGone)
        {
        }

        public void Disconnect(byte[] reason)
        {
        }
    }
}
