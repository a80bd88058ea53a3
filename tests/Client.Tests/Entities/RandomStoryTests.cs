using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// The same events must lead to the same result, however they arrive. The environment variable KESTRUN_STORIES sets the
/// number of stories, and KESTRUN_SEED the seed of the first one.
/// </summary>
public sealed class RandomStoryTests : FightTest
{
    /// <summary>The number of frames after which an entity has done everything that the server has sent.</summary>
    private const int LONG_PAUSE = 150;

    private static readonly int mStories = GetIntFromEnvironment("KESTRUN_STORIES", 3);

    private readonly ServerEvents mServer = new();

    public enum Delivery
    {
        /// <summary>Each event arrives when the previous one has had its whole effect.</summary>
        OneByOne,
        /// <summary>Only a few frames are between two events, or none.</summary>
        InQuickSuccession,
        AllAtOnce,
        /// <summary>Like <see cref="InQuickSuccession"/>, but the camera looks away until all events have arrived.</summary>
        OutOfView,
        /// <summary>The entities only appear at the end, in their last state.</summary>
        OnlyLastState,
    }

    [Theory]
    [InlineData(Delivery.OneByOne)]
    [InlineData(Delivery.InQuickSuccession)]
    [InlineData(Delivery.AllAtOnce)]
    [InlineData(Delivery.OutOfView)]
    [InlineData(Delivery.OnlyLastState)]
    public void Entities_end_in_the_last_state_from_the_server_however_its_events_arrive(Delivery delivery)
    {
        OpenBundles("resources_shader*");
        // In the stories, each jump leads to the same point.
        List<JumpPathInfoConfig> jump =
            ConfigHelper.GetConfig<JumpPathConfig>(ResourceDefine.JumpPathCfg, $"{RandomStory.JUMP}")!.paths;
        jump.Clear();
        jump.Add(new()
        {
            continueTime = 1, downPos = [RandomStory.JumpEnd.X, 0, RandomStory.JumpEnd.Z], jumpType = (int)JumpTweenType.Up,
        });

        List<string> differences = [];
        for (int seed = SEED; seed < SEED + mStories; seed++)
        {
            ResetScene();
            // A story consists of random events, and of the state that each entity has on the server after them.
            var story = new RandomStory(seed, mServer, HERO);
            SendStory(story, delivery, new(seed));
            Step(3 * LONG_PAUSE);

            // On the client, each entity must have the same position, activity, buffs, health and so on.
            foreach (RandomStory.Entity entity in story.Entities)
            {
                // The hero existed before, and has received no events.
                if (entity.IsHero && delivery == Delivery.OnlyLastState)
                    continue;
                string expected = DescribeExpected(entity);
                string actual = DescribeActual(entity);
                string events = string.Join('\n', entity.EventTexts);
                if (actual != expected)
                    differences.Add($"Story {seed}: expected\n{expected}, but was\n{actual}, after\n{events}");
            }
        }
        Assert.True(differences.Count == 0, string.Join('\n', differences));
    }

    /// <summary>Removes all entities, and creates a new hero in its original state.</summary>
    private void ResetScene()
    {
        GlobalContext.loginManager.playerInfo.UpdateProps(new Dictionary<string, object?>
        {
            [PropDefine.hpMax] = 1000, [PropDefine.hp] = 1000L, [PropDefine.isSoul] = 0, [PropDefine.teamId] = 0, [PropDefine.rideId] = 0,
        });
        GlobalContext.loginManager.playerInfo.magicalList = [RandomStory.PONY_ITEM];
        Scene.DoChangeBefore();
        Scene.CreateHero();
        Scene.SendEvent(MgrEvent.OnMaxPlayerChange, 10);
        WaitForHero();
    }

    private void SendStory(RandomStory story, Delivery delivery, Random random)
    {
        if (delivery == Delivery.OnlyLastState)
        {
            foreach (RandomStory.Entity entity in story.Entities)
                story.AddEntityEvent(entity);
            mServer.Send();
            return;
        }
        if (delivery == Delivery.AllAtOnce)
        {
            mServer.QueuedEvents.AddRange(story.Events);
            mServer.Send();
            return;
        }

        SceneObject? camera = delivery == Delivery.OutOfView ? AddCameraThatLooksAway() : null;
        foreach (var storyEvent in story.Events)
        {
            mServer.QueuedEvents.Add(storyEvent);
            mServer.Send();
            Step(delivery == Delivery.OneByOne ? LONG_PAUSE : random.Next(3) * random.Next(15));
        }
        if (camera == null)
            return;
        Step(LONG_PAUSE);
        // Without a camera, all entities are in view.
        EngineObject.Destroy(camera);
    }

    private static SceneObject AddCameraThatLooksAway()
    {
        var camera = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" };
        camera.Transform.Position = new(0, 50, 0);
        camera.Transform.Rotation = Angles.LookRotation(Vector3.UnitY, Vector3.UnitZ);
        return camera;
    }

    private static string DescribeExpected(RandomStory.Entity entity)
    {
        int state = entity.GetExpectedState();
        bool isRiding = entity.IsRiding && state == State.STAND && !entity.IsSoul;
        return Describe(entity, state, entity.IsDead, entity.IsSoul, entity.Health, entity.Team, isRiding, entity.Buffs, entity.Position);
    }

    private string DescribeActual(RandomStory.Entity expected)
    {
        var entity = Scene.GetObjectById<FightEntity>(expected.Id);
        if (entity is null)
            return $"{expected.Id} doesn't exist";
        FightData data = GetFightData(entity);
        int state = entity.GetCurState();
        // An entity that stands sometimes plays another motion. A gesture that the server has ended lasts until the next
        // action.
        bool isEndedGesture = state == State.EMOJI && !entity.GetBoolValue(ParamConst.B_EMOJI);
        if (state == State.SHOW || isEndedGesture)
            state = State.STAND;
        int team = data.coreProp.GetIntProp(PropDefine.teamId, withVariation: true);
        bool isRiding = data is PlayerData { isRide: true };
        IEnumerable<int> buffs = RandomStory.Buffs.Where(buff => data.buffData.IsHaveBuff(buff, 0));
        // Small differences are allowed.
        float distance = Vector3.Distance(entity.position with { Y = 0 }, expected.Position);
        Vector3 position = distance < 0.6f ? expected.Position : entity.position;
        return Describe(expected, state, data.isDead, data.IsSoulState(), GetHealth(entity), team, isRiding, buffs, position);
    }

    /// <summary>
    /// Describes the values that have to agree. For pets these are only the buffs, because pets decide for themselves what
    /// they do. Monsters recover by themselves, so their health doesn't count. Whether an invisible player rides doesn't
    /// matter.
    /// </summary>
    private static string Describe(RandomStory.Entity entity, int state, bool isDead, bool isSoul, long health, int team,
        bool isRiding, IEnumerable<int> buffs, Vector3 position)
    {
        string text = $"{entity.Id} buffs {string.Join(' ', buffs.Order())}";
        if (!entity.HasOwnPosition)
            return text;
        text += $" state {State.GetStateName(state)} dead {isDead} soul {isSoul} at {position.X:F1} {position.Z:F1}";
        if (entity.IsPlayer)
            text += $" health {health} team {team}";
        bool isInvisible = !entity.IsHero && entity.Buffs.Contains(RandomStory.MIST_CLOAK);
        return isInvisible ? text : $"{text} riding {isRiding}";
    }
}
