using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>What hangs above everybody.</summary>
public sealed class NameplateJourney : WindowJourney
{
    private const int DANCER = 1, ARCHER = 2, MOSSRAM = 21, WINDLING = 22, TRADER = 41;

    private HeroEntity mHero = null!;

    private static SceneManager Scene => GlobalContext.sceneManager;

    [WindowFact]
    public void Names_life_and_numbers_are_seen_above_those_whom_they_belong_to()
    {
        mHero = EnterValley(isOnline: false);
        long wren = Enter(EntityType.Player, ARCHER, new(2.5f, 0, 1), "Wren");
        long far = Enter(EntityType.Player, DANCER, new(-3, 0, 9), "Ilka of the Hills");
        long ram = Enter(EntityType.Monster, MOSSRAM, new(1, 0, 3)), other = Enter(EntityType.Monster, MOSSRAM, new(-3, 0, 2));
        long windling = Enter(EntityType.Monster, WINDLING, new(4, 0, 7)), odo = Enter(EntityType.Npc, TRADER, new(-1.5f, 0, 5));
        long[] all = [wren, far, ram, other, windling, odo, mHero.id];
        Step(90);
        Assert.All(all, id => Assert.True(Scene.GetObjectById<BaseEntity>(id) is { isActive: true }));
        Step(30);
        int before = CountMeshes(all);
        Hurt(ram, 64, 0.9f, DamageType.HURT);
        Hurt(wren, 31, 0.8f, DamageType.HURT);
        for (int i = 0; i < 8; i++)
        {
            Step(3);
            SavePicture($"blow {i}");
            if (i == 2)
                Hurt(ram, 128, 0.7f, DamageType.CRIT);
            if (i == 3)
                Hurt(mHero.id, 12, 0.7f, DamageType.HERO_HURT);
            if (i == 0)
                Assert.Equal(before + 4, CountMeshes(all));
        }
        Step(60);
        // What was hurt keeps its bar, also while the kestrel helps.
        Assert.Equal(before + 3, CountMeshes(all));
    }

    /// <summary>
    /// Of these: what else lives in the valley comes and goes as it likes, and so does the word that tells whom E means.
    /// </summary>
    private static int CountMeshes(IEnumerable<long> owners)
    {
        var found = new List<HudRenderer>();
        return owners.Sum(owner =>
        {
            SceneObject.Find($"HudCamera/{owner}")!.GetInChildren(found);
            return found.Count(mesh => mesh.SceneObject.Name != "mark");
        });
    }

    private void Hurt(long id, int amount, float left, DamageType kind)
    {
        PropData props = Scene.GetEntityData(id)!.coreProp;
        props.SetProp(PropDefine.hp, (long)(props.GetLongProp(PropDefine.hpMax) * left));
        Scene.SendEvent(MgrEvent.OnRoleDamage, mHero.id, id, amount, (int)kind, true);
    }

    /// <param name="beside">From the hero, as one sees him.</param>
    private long Enter(int type, int row, Vector3 beside, string? name = null)
    {
        Vector3 ahead = Camera.Main!.Transform.Forward;
        Quaternion turn = Angles.ToRotation(new(0, float.RadiansToDegrees(MathF.Atan2(ahead.X, ahead.Z)), 0));
        return SceneHelper.CreateEntity(
            type, row, CommonHelper.GetGroundPosition(mHero.position + Vector3.Transform(beside, turn), 20), name, false, "");
    }
}
