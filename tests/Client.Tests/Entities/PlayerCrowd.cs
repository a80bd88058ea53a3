using System.Numerics;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Tests.Entities;

/// <summary>
/// Players who appear, dress, ride, are hit and disappear, as often as needed. Tests and benchmarks use them to find
/// objects that are left behind.
/// </summary>
/// <param name="until">Runs frames until a condition is true.</param>
internal sealed class PlayerCrowd(SceneManager scene, Action<Func<bool>> until, int players)
{
    private const int PONY_ITEM = 4;

    /// <summary>A hat for each calling.</summary>
    private static readonly int[] mHats = [1, 6];

    public void AddAndRemovePlayers()
    {
        long[] ids = [.. Enumerable.Range(0, players).Select(CreatePlayer)];
        until(() => ids.All(id => scene.GetObjectById<PlayerEntity>(id) is { isActive: true }));

        foreach (long id in ids)
        {
            var data = (PlayerData)scene.GetEntityData(id)!;
            data.magicalList = [mHats[data.coreData.prof - 1], PONY_ITEM];
            data.coreProp.SetProp(PropDefine.rideId, 1);
        }
        WaitFrames(10);

        foreach (long id in ids)
            SendHit(scene.GetEntityData(id)!);
        WaitFrames(10);

        foreach (long id in ids)
            scene.RemoveEntity(id);
        until(() => !ids.Any(scene.IsEntityExist));
    }

    private long CreatePlayer(int index)
    {
        int prof = 1 + index % mHats.Length;
        long id = scene.CreateEntity(new PlayerCoreData
        {
            etype = EntityType.Player,
            configID = prof,
            prof = prof,
            // Rows of ten players, with 2 metres between them.
            position = new(index % 10 * 2 - 9, 0, index / 10 * 2 - 9),
            rotation = Quaternion.Identity,
        });
        EntityData data = scene.GetEntityData(id)!;
        data.camp = Camp.Player;
        data.isInHide = false;
        data.coreProp.SetProp(PropDefine.hpMax, 100);
        data.coreProp.SetProp(PropDefine.hp, 100L);
        return id;
    }

    private static void SendHit(EntityData target) => target.coreData.behitBox.Damage(
        hitterId: 1, damage: 1, isCrit: false, isRout: false, isBlock: false, pvpAttr: 0, isShake: true,
        new() { targetMotion = "hit", hitEffectId = 10 }, EntityType.Hero, isHitterHide: false, isShowEffect: true);

    private void WaitFrames(int count)
    {
        int remaining = count;
        until(() =>
        {
            remaining--;
            return remaining < 0;
        });
    }
}
