using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Server;
using Kestrun.Tests.Entities;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Servers;

/// <summary>
/// What comes of rows that the valley doesn't have, side by side: for who plays alone, on the server, and in the window of somebody who
/// plays there.
/// </summary>
public sealed class SameRowsTests : FightTest
{
    private const float STEP = LogicServer.STEP_TIME;
    /// <summary>Frames of the window.</summary>
    private const int FRAMES = 3;

    /// <summary>Of ten seconds, unless they say otherwise: what is special about each, and what it does in each of its layers.</summary>
    private static readonly Dictionary<int, (string Buff, string[] Effects)> mBuffs = new()
    {
        [501] = ("", ["1, 'effectValue1': 'atk = atk * 0.5'"]),
        [502] = ("'duration': 2", ["2, 'effectValue1': 'speed = speed * 0.5'"]),
        [503] = ("'duration': 3.5", ["1, 'effectValue1': 'hp = -50', 'heartbeat': 1"]),
        [504] = ("'duration': 2", ["2, 'effectValue1': 'hp = -50'"]),
        [505] = ("", ["1, 'effectValue1': 'hp = 30 + hpMax * 0.01'"]),
        [506] = ("'duration': 2", ["2, 'effectValue1': 'hpMax = 200'"]),
        [507] = ("'maxLayer': 3", ["2, 'effectValue1': 'speed = 1'", "2, 'effectValue1': 'speed = 2'", "2, 'effectValue1': 'speed = 4'"]),
        [508] = ("'overlayType': 'TIME', 'duration': 2", ["5"]),
        [509] = ("'type': 9", ["6, 'effectValue1': '7'"]),
        [510] = ("", ["7, 'effectValue1': '7'"]),
        [511] = ("'type': 7", ["12"]),
        [512] = ("'type': 7, 'waitTime': 1, 'duration': 1", ["18"]),
        [513] = ("'mutexId': 77, 'weight': 2", ["19"]),
        [514] = ("'mutexId': 77, 'weight': 1", ["9"]),
        [515] = ("", ["20, 'effectValue1': '513'"]),
        [516] = ("", ["21, 'effectValue1': '511'"]),
        [517] = ("'duration': 2", ["10, 'effectValue1': '22'"]),
        [518] = ("'duration': 2, 'isRemovePropertyZero': 'hp'", ["11, 'effectValue1': '22'"]),
        [519] = ("'duration': 2", ["8"]),
        [520] = ("", ["16"]),
        [521] = ("'duration': 5", ["1, 'effectValue1': 'hp = -50', 'heartbeat': 1"]),
        [522] = ("'duration': 3", ["1, 'effectValue1': 'hp = -10', 'heartbeat': 0.3"]),
        [523] = ("'waitTime': 0.5, 'duration': 1.5", ["2, 'effectValue1': 'hp = -10', 'heartbeat': 0.5"]),
        [524] = ("'duration': 2", ["11, 'effectValue1': '22'"]),
        [525] = ("'isRemoveEnterChange': true", ["8"]),
        [526] = ("'isRemoveQuitChange': true", ["8"]),
        [527] = ("'duration': 3", ["13, 'effectValue1': '102', 'effectValue2': '103'"]),
        [528] = ("'duration': 1", ["13, 'effectValue1': '102', 'effectValue2': '104'"]),
        [529] = ("'maxLayer': 2, 'duration': 2", ["5", "9"]),
        [530] = ("'duration': 2", ["2, 'effectValue1': 'hp = 50'"]),
        [531] = ("'waitTime': 0.5, 'duration': 2", ["2, 'effectValue1': 'hpMax = 200'"]),
        [532] = ("'duration': 3.3", ["1, 'effectValue1': 'hpMax = hpMax * 0.2', 'heartbeat': 1"]),
        [533] = ("'waitTime': 0.55, 'duration': 0.97", ["1, 'effectValue1': 'hp = -10', 'heartbeat': 0.31"]),
        [534] = ("'duration': 2, 'isRemoveQuitChange': true", ["10, 'effectValue1': '21'"]),
    };

    private readonly World mWorld = new(new LogicSchema(), new Roles(null), seed: 1);
    private readonly Window mWindow = new();

    public SameRowsTests()
    {
        foreach (var (id, (buff, effects)) in mBuffs)
        {
            var row = JObject.Parse("{ 'overlayType': 'LAYER', 'maxLayer': 1, 'duration': 10 }");
            row.Merge(JObject.Parse($"{{ 'id': {id}, 'buffEffectId': {id}, {buff} }}"));
            Put<BuffConfig>(ResourceDefine.BuffCfg, id, row);
            Put<BuffEffectConfig>(ResourceDefine.BuffEffectCfg, id, new JArray(effects.Select(
                (effect, i) => JObject.Parse($"{{ 'buffEffectId': {id}, 'layer': {i + 1}, 'effectType': {effect} }}"))));
        }
    }

    /// <param name="story">
    /// The numbers of buffs, and seconds that pass between them. From a question mark on it is the window of somebody who comes then. At a
    /// caret the window's own hero rises a level.
    /// </param>
    [Theory]
    [InlineData("501 +0.5 501 +0.5")]
    [InlineData("502 +1 502 +1.5 +1")]
    [InlineData("503 +0.5 +1 +1 +1 +1")]
    [InlineData("504 +1 +1.5")]
    [InlineData("504 +0.5 505 +0.5 505 +0.5")]
    [InlineData("506 +1 504 +1.5 +1")]
    [InlineData("507 +0.5 507 +0.5 507 +0.5 507 +0.5")]
    [InlineData("508 +1.5 508 +1.5 +1.5")]
    [InlineData("511 +0.5 509 +0.5 511 +0.5 510 511 +0.5")]
    [InlineData("512 +0.5 +1 +1")]
    [InlineData("514 513 +0.5 514 +0.5 515 +0.5 514 +0.5")]
    [InlineData("516 +0.5 511 512 +0.5")]
    [InlineData("517 +0.5 504 +1 +1.5")]
    [InlineData("518 +0.5 503 +1 +1.5 +1")]
    [InlineData("519 +0.5 520 +0.5 +2")]
    [InlineData("521 +0.5 +1 +1 +1 +1 +1")]
    [InlineData("522 +1 +1 +1.5")]
    [InlineData("504 +0.5 523 +0.5 +0.5 +0.5 +1")]
    [InlineData("524 +0.5 504 +1 +1.5")]
    [InlineData("525 526 +0.5 517 +0.5 +2")]
    [InlineData("527 +0.5 528 +0.5 527 +0.2 +1 +3")]
    [InlineData("529 +0.5 529 +0.5 +2")]
    [InlineData("530 +1 +1 +1")]
    [InlineData("504 531 +1 +1 +1")]
    [InlineData("524 532 +1 ? +0.5 +1 +2")]
    [InlineData("518 +0.5 ? +0.5 +2")]
    [InlineData("533 +2")]
    [InlineData("534 519 +0.5 534 +0.5 +3")]
    [InlineData("506 ^ +0.5 +2")]
    public void Each_does_the_same(string story)
    {
        Monster ram = mWorld.StartPlace.Entities.OfType<Monster>().First(beast => beast.Name == "Mossram");
        var wren = new Stranded(mWorld) { Position = ram.Position };
        mWorld.StartPlace.Add(wren);
        // Whoever plays at this window has the hero of these tests.
        mWorld.Join(mWindow, new Role { Id = HERO - (wren.Id - wren.Role.Id), Name = "Ash", Prof = DANCER });
        Hero ash = mWindow.Hero!;
        ash.Position = ram.Position + new Vector3(0, 0, 5);
        mWindow.Watched = [ram.Id, wren.Id, ash.Id];
        mWorld.StartPlace.Add(ash);
        // In peace beasts get their life back.
        ram.TakeDamage(ash, 1);
        ram.Heal();
        ram.SendLife();
        mWindow.Send();
        Until(() => Scene.GetObjectById<MonsterEntity>(ram.Id) is { isActive: true }, "the ram");
        Until(() => IsThere(wren), "the friend");

        (string Name, FightData? Alone, Fighter Online)[] all =
        [
            ("beast", GetFightData(AddRam(new(9, 0, 9))), ram),
            ("friend", GetFightData(AddPlayer(DANCER, new(-9, 0, 9))), wren),
            ("self", null, ash),
        ];
        foreach (var (_, alone, online) in all)
        {
            SeenOf(online).coreProp.SetProp(PropDefine.atk, online.Data.coreProp.GetIntProp(PropDefine.atk, false));
            if (alone is null)
                continue;
            alone.coreProp.SetUseLocal(true);
            SetHealth(alone, online.MaxLife);
            foreach (string prop in (string[])[PropDefine.atk, PropDefine.speed])
                alone.coreProp.SetProp(prop, online.Data.coreProp.GetFloatProp(prop, false));
            alone.SetFightState(true);
        }
        string told = "";
        bool isNew = false;
        foreach (string part in story.Split(' '))
        {
            told += part + " ";
            if (part[0] == '+')
                Pass(float.Parse(part[1..], CultureInfo.InvariantCulture), [.. all.Select(one => one.Online)]);
            if (part == "?")
            {
                isNew = true;
                LookAnew(ram);
                LookAnew(wren);
                continue;
            }
            if (part == "^")
            {
                ash.AddExperience(6);
                continue;
            }
            foreach (var (name, alone, online) in all)
            {
                if (part[0] == '+')
                {
                    string what = $"{name} {told}";
                    if (alone is not null)
                        Assert.Equal(what + Describe(alone), what + Describe(online.Data));
                    bool isKnown = online != wren && !isNew;
                    Assert.Equal($"{what}seen {Describe(online.Data, isKnown)}", $"{what}seen {Describe(SeenOf(online), isKnown)}");
                    continue;
                }
                alone?.buffData.AddBuff(int.Parse(part));
                online.Buffs.Add(int.Parse(part), online);
            }
            mWindow.Send();
        }
    }

    private void LookAnew(Fighter online)
    {
        EntityData before = SeenOf(online);
        mWindow.QueueEvent(mWorld.Schema.CreateAoiEvent(AoiMgr.AOIType.EntityDel, online.Id, _ => { }));
        mWindow.QueueEvent(mWorld.StartPlace.CreateAddEvent(online));
        mWindow.Send();
        Until(() => Scene.GetEntityData(online.Id) is { } data && data != before && IsThere(online), "whoever is seen anew");
    }

    private bool IsThere(Fighter online)
    {
        if (Scene.GetEntityData(online.Id) is { } data)
            data.isInHide = false;
        return Scene.GetObjectById<FightEntity>(online.Id) is { isActive: true };
    }

    private FightData SeenOf(Fighter online) => (FightData)Scene.GetEntityData(online.Id)!;

    private void Pass(float seconds, Fighter[] all)
    {
        for (float passed = 0; passed < seconds - STEP / 2; passed += STEP)
        {
            mWorld.Schedule.Step(STEP);
            foreach (Fighter one in all)
                one.UpdateData();
            mWindow.Send();
            Step(FRAMES);
        }
    }

    /// <param name="isKnown">
    /// The client knows his figures. Of other players, and of what was before it came, it only hears how much life they have.
    /// </param>
    private static string Describe(FightData data, bool isKnown = true)
    {
        PropData props = data.propertyData;
        long life = props.GetLongProp(PropDefine.hp);
        IEnumerable<int> effects = Enumerable.Range(1, BuffEffectType.AddTypeSkillPower).Where(data.buffData.IsHaveEffect);
        string figures = isKnown
            ? $"life {life} of {props.GetLongTotal(PropDefine.hpMax)}, speed {props.GetVar(PropDefine.speed)}, " +
                $"attack {props.GetVar(PropDefine.atk)}"
            : $"life {life} of {props.GetLongTotal(PropDefine.hpMax)}";
        return $"{figures}, dead {data.IsOutOfHealth()}, shape {data.cosPlayData.monsterID}, stand-in {data.gestData.GetSkill(102)}, " +
            $"hidden {data.IsHideState()}, stuck {props.GetFloatProp(PropDefine.speed, false) <= 0}, " +
            $"buffs {string.Join(' ', data.buffData.buffs.Select(buff => $"{buff.buffId}/{buff.layer}"))}, " +
            $"effects {string.Join(' ', effects)}";
    }

    private static void Put<T>(string table, int key, JToken row) where T : KxConfig
    {
        KxConfig record = ConfigHelper.ParseConfig<T>(row);
        Tables.GetRows(table)[$"{key}"] = record;
        ((Dictionary<string, KxConfig>)ConfigHelper.GetConfigsDict(table)!)[$"{key}"] = record;
    }

    /// <summary>A hero whom nobody plays, and who does nothing by himself.</summary>
    private sealed class Stranded(World world) : Hero(null, world, new Role { Id = 7, Name = "Wren", Prof = DANCER });

    /// <summary>Brings this client what its player hears of some.</summary>
    private sealed class Window : IPlayer
    {
        private readonly ServerEvents mServer = new();

        public string User => "Ash";
        public Hero? Hero { get; set; }
        public HashSet<long> Watched { get; set; } = [];

        public void Send() => mServer.Send();

        public void QueueEvent(byte[] record)
        {
            foreach (var (batch, type, text, told) in Listener.Read(record))
                if (told["eid"] is { } who && Watched.Contains(who.AsLong()))
                    mServer.QueuedEvents.Add((batch, type, text));
        }

        public void RemoveOldEvents(bool isGone)
        {
        }

        public void Disconnect(byte[] why)
        {
        }
    }
}
