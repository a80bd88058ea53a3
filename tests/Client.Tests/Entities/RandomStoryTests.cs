using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// However a story comes, it ends alike. KESTRUN_STORIES in the environment has more of them told, KESTRUN_SEED others.
/// </summary>
public sealed class RandomStoryTests : FightTest
{
    /// <summary>Frames in which everybody does what he was told.</summary>
    private const int LONG = 150;

    private static readonly int mStories = GetIntFromEnvironment("KESTRUN_STORIES", 3);

    private readonly ServerEvents mServer = new();

    [Theory]
    [InlineData("one by one")]
    [InlineData("in haste")]
    [InlineData("all at once")]
    [InlineData("out of sight")]
    [InlineData("to who comes later")]
    public void However_a_story_is_told_it_ends_alike(string how)
    {
        OpenBundles("resources_shader*");
        ConfigHelper.GetConfig<JumpPathConfig>(ResourceDefine.JumpPathCfg, $"{RandomStory.JUMP}")!.paths.Clear();
        ConfigHelper.GetConfig<JumpPathConfig>(ResourceDefine.JumpPathCfg, $"{RandomStory.JUMP}")!.paths.Add(
            new() { continueTime = 1, downPos = [RandomStory.Rock.X, 0, RandomStory.Rock.Z], jumpType = (int)JumpTweenType.Up });
        List<string> faults = [];
        for (int seed = SEED; seed < SEED + mStories; seed++)
        {
            BringHero();
            var story = new RandomStory(seed, mServer, HERO);
            Tell(story, how, new(seed));
            Step(3 * LONG);
            foreach (RandomStory.Being being in story.Beings)
                if (Look(being) is { } seen && seen != Describe(being) && !(being.IsHero && how == "to who comes later"))
                    faults.Add($"Story {seed} ends as\n{Describe(being)}, but here as\n{seen}, after\n{string.Join('\n', being.Heard)}");
        }
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    /// <summary>Into an empty place, as he always was.</summary>
    private void BringHero()
    {
        GlobalContext.loginManager.playerInfo.UpdateProps(new Dictionary<string, object?>
        {
            [PropDefine.hpMax] = 1000, [PropDefine.hp] = 1000L, [PropDefine.isSoul] = 0, [PropDefine.teamId] = 0, [PropDefine.rideId] = 0,
        });
        GlobalContext.loginManager.playerInfo.magicalList = [RandomStory.PONY];
        Scene.DoChangeBefore();
        Scene.CreateHero();
        Scene.SendEvent(MgrEvent.OnMaxPlayerChange, 10);
        Until(() => Scene.GetObjectById<HeroEntity>(HERO) is { isActive: true }, "the hero");
    }

    private void Tell(RandomStory story, string how, Random chance)
    {
        SceneObject? eye = how == "out of sight" ? LookAway() : null;
        if (how == "to who comes later")
            foreach (RandomStory.Being being in story.Beings)
                story.Introduce(being);
        else
            foreach (var word in story.Words)
            {
                mServer.QueuedEvents.Add(word);
                if (how == "all at once")
                    continue;
                mServer.Send();
                Step(how == "one by one" ? LONG : chance.Next(3) * chance.Next(15));
            }
        mServer.Send();
        if (eye == null)
            return;
        Step(LONG);
        EngineObject.Destroy(eye);
    }

    private static SceneObject LookAway()
    {
        var eye = new SceneObject("eye", typeof(Camera)) { Tag = "MainCamera" };
        eye.Transform.Position = new(0, 50, 0);
        eye.Transform.Rotation = Angles.LookRotation(Vector3.UnitY, Vector3.UnitZ);
        return eye;
    }

    private static string Describe(RandomStory.Being being) => Describe(being, being.State, being.IsDead, being.IsSoul, being.Life,
        being.Team, being.Rides && being.State == State.STAND && !being.IsSoul, being.Buffs, being.Place);

    private string Look(RandomStory.Being being)
    {
        if (Scene.GetObjectById<FightEntity>(being.Id) is not { } entity)
            return $"{being.Id} isn't there";
        FightData data = GetFightData(entity);
        int state = entity.GetCurState();
        // A gesture lasts until he does something else.
        if (state == State.SHOW || state == State.EMOJI && !entity.GetBoolValue(ParamConst.B_EMOJI))
            state = State.STAND;
        return Describe(being, state, data.isDead, data.IsSoulState(), GetHealth(entity), data.coreProp.GetIntProp(PropDefine.teamId, true),
            data is PlayerData { isRide: true }, RandomStory.Buffs.Where(buff => data.buffData.IsHaveBuff(buff, 0)),
            Vector3.Distance(entity.position with { Y = 0 }, being.Place) < 0.6f ? being.Place : entity.position);
    }

    /// <summary>Beasts and pets have a life of their own, and whether somebody rides whom nobody sees is no matter.</summary>
    private static string Describe(RandomStory.Being being, int state, bool isDead, bool isSoul, long life, int team, bool isRiding,
        IEnumerable<int> buffs, Vector3 place)
    {
        string all = $"{being.Id} buffs {string.Join(' ', buffs.Order())}";
        if (!being.HasPlace)
            return all;
        all += $" state {state} dead {isDead} soul {isSoul} at {place.X:F1} {place.Z:F1}";
        if (being.IsPerson)
            all += $" life {life} team {team}";
        return being.IsHero || !being.Buffs.Contains(RandomStory.CLOAK) ? $"{all} rides {isRiding}" : all;
    }
}
