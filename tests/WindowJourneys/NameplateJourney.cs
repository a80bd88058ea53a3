using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>The names, health bars and damage numbers above entities.</summary>
public sealed class NameplateJourney : WindowJourney
{
    private const int DANCER = 1, ARCHER = 2, MOSSRAM = 21, WINDLING = 22, TRADER = 41;

    private HeroEntity mHero = null!;

    private static SceneManager Scene => GlobalContext.sceneManager;

    [WindowFact]
    public void A_hit_shows_a_number_and_a_health_bar_above_the_entity_and_the_bar_stays()
    {
        mHero = EnterValley(isOnline: false);
        long wren = CreateEntity(EntityType.Player, ARCHER, new(2.5f, 0, 1), "Wren");
        long ilka = CreateEntity(EntityType.Player, DANCER, new(-3, 0, 9), "Ilka of the Hills");
        long ram = CreateEntity(EntityType.Monster, MOSSRAM, new(1, 0, 3));
        long otherRam = CreateEntity(EntityType.Monster, MOSSRAM, new(-3, 0, 2));
        long windling = CreateEntity(EntityType.Monster, WINDLING, new(4, 0, 7));
        long odo = CreateEntity(EntityType.Npc, TRADER, new(-1.5f, 0, 5));
        long[] entities = [wren, ilka, ram, otherRam, windling, odo, mHero.id];
        Step(90);
        Assert.All(entities, id => Assert.True(Scene.GetObjectById<BaseEntity>(id) is { isActive: true }));
        Step(30);
        int partsBefore = CountPlateParts(entities);

        Hit(ram, damage: 64, remainingHealth: 0.9f, DamageType.HURT);
        Hit(wren, damage: 31, remainingHealth: 0.8f, DamageType.HURT);
        SaveHitPicture(0);
        // A number and a bar for both.
        Assert.Equal(partsBefore + 4, CountPlateParts(entities));
        SaveHitPicture(1);
        SaveHitPicture(2);
        Hit(ram, damage: 128, remainingHealth: 0.7f, DamageType.CRIT);
        SaveHitPicture(3);
        Hit(mHero.id, damage: 12, remainingHealth: 0.7f, DamageType.HERO_HURT);
        for (int i = 4; i < 8; i++)
            SaveHitPicture(i);

        // The numbers have disappeared. The ram, Wren and the hero keep their bars.
        Step(60);
        Assert.Equal(partsBefore + 3, CountPlateParts(entities));

        void SaveHitPicture(int number)
        {
            Step(3);
            SavePicture($"hit {number}");
        }
    }

    /// <summary>
    /// Counts the names, bars and numbers above some entities. The mark that shows which entity the key E is for comes and goes, so it
    /// isn't counted.
    /// </summary>
    private static int CountPlateParts(IEnumerable<long> entities)
    {
        var parts = new List<HudRenderer>();
        int count = 0;
        foreach (long id in entities)
        {
            SceneObject.Find($"HudCamera/{id}")!.GetInChildren(parts);
            count += parts.Count(part => part.SceneObject.Name != "mark");
        }
        return count;
    }

    /// <param name="remainingHealth">The share of the entity's health after the hit.</param>
    private void Hit(long id, int damage, float remainingHealth, DamageType type)
    {
        PropData props = Scene.GetEntityData(id)!.coreProp;
        props.SetProp(PropDefine.hp, (long)(props.GetLongProp(PropDefine.hpMax) * remainingHealth));
        Scene.SendEvent(MgrEvent.OnRoleDamage, mHero.id, id, damage, (int)type, true);
    }

    /// <param name="offset">The position, seen from the hero: X to the right and Z ahead, as the camera looks.</param>
    private long CreateEntity(int type, int row, Vector3 offset, string? name = null)
    {
        Vector3 forward = Camera.Main!.Transform.Forward;
        Quaternion rotation = Angles.ToRotation(new(0, float.RadiansToDegrees(MathF.Atan2(forward.X, forward.Z)), 0));
        Vector3 position = CommonHelper.GetGroundPosition(mHero.position + Vector3.Transform(offset, rotation), 20);
        return SceneHelper.CreateEntity(type, row, position, name, bRobot: false, aiName: "");
    }
}
