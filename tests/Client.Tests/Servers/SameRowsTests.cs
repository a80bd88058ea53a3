using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Server;
using Kestrun.Tests.Entities;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Servers;

/// <summary>What comes of rows that the valley doesn't have, for who plays alone and on the server, side by side.</summary>
public sealed class SameRowsTests : FightTest
{
    private const float STEP = LogicServer.STEP;
    private const int ATTACK = 100;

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
    };

    private readonly World mWorld = new(new LogicSchema(), new Roles(null), seed: 1);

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

    /// <param name="story">The numbers of buffs, and seconds that pass between them.</param>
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
    public void Each_does_the_same(string story)
    {
        (MonsterEntity Alone, Beast Online) rams =
            (EnterRam(new(9, 0, 9)), mWorld.Home.Beings.OfType<Beast>().First(beast => beast.Name == "Mossram"));
        (HeroEntity Alone, Hero Online) heroes = (Scene.GetObjectById<HeroEntity>(HERO)!, new Stranded(mWorld));
        mWorld.Home.Enter(heroes.Online);
        foreach (var (alone, online) in ((BaseEntity, Fighter)[])[rams, heroes])
        {
            FightData data = FighterOf(alone);
            data.SetMode(EntityMode.SINGLE);
            foreach (FightData one in (FightData[])[data, online.Data])
            {
                GiveLife(one, LIFE);
                one.coreProp.SetProp(PropDefine.atk, ATTACK);
                one.coreProp.SetProp(PropDefine.speed, 3f);
                // In peace beasts get their life back.
                one.SetFightState(true);
            }
            string told = "";
            foreach (string part in story.Split(' '))
            {
                told += part + " ";
                if (part[0] != '+')
                {
                    data.buffData.AddBuff(int.Parse(part));
                    online.Buffs.Give(int.Parse(part), online);
                    continue;
                }
                float seconds = float.Parse(part[1..]);
                Pass(seconds);
                for (float passed = 0; passed < seconds - STEP / 2; passed += STEP)
                {
                    mWorld.Schedule.Step(STEP);
                    online.StepData();
                }
                Assert.Equal($"{alone.GetType().Name} {told}{Describe(data)}", $"{alone.GetType().Name} {told}{Describe(online.Data)}");
            }
        }
    }

    private static string Describe(FightData data)
    {
        PropData props = data.propertyData;
        IEnumerable<int> effects = Enumerable.Range(1, BuffEffectType.AddTypeSkillPower).Where(data.buffData.IsHaveEffect);
        return $"life {props.GetLongProp(PropDefine.hp)} of {props.GetLongTotal(PropDefine.hpMax)}, dead {data.IsDying()}, " +
            $"speed {props.GetFloatProp(PropDefine.speed, true)}, attack {props.GetFloatProp(PropDefine.atk, true)}, " +
            $"buffs {string.Join(' ', data.buffData.buffs.Select(buff => $"{buff.buffId}/{buff.layer}"))}, " +
            $"effects {string.Join(' ', effects)}";
    }

    private static void Put<T>(string table, int key, JToken row) where T : KxConfig
    {
        KxConfig record = ConfigHelper.ParseConfig<T>(row);
        Tables.Rows(table)[$"{key}"] = record;
        ((Dictionary<string, KxConfig>)ConfigHelper.GetConfigsDict(table)!)[$"{key}"] = record;
    }

    /// <summary>A hero whom nobody plays, and who does nothing by himself.</summary>
    private sealed class Stranded(World world) : Hero(null, world, new Role { Id = 7, Name = "Wren", Prof = DANCER });
}
