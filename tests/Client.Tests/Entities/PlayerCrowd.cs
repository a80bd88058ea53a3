using System.Numerics;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Tests.Entities;

/// <summary>Players who come, dress, mount, are struck and go, as often as somebody wants.</summary>
/// <param name="until">Lets frames pass until something holds.</param>
internal sealed class PlayerCrowd(SceneManager scene, Action<Func<bool>> until, int players)
{
    private const int PONY = 4;

    /// <summary>What each calling can put on its head.</summary>
    private static readonly int[] mHoods = [1, 6];

    public void AddAndRemovePlayers()
    {
        long[] ids = [.. Enumerable.Range(0, players).Select(CreatePlayer)];
        until(() => ids.All(id => scene.GetObjectById<PlayerEntity>(id) is { isActive: true }));
        foreach (long id in ids)
        {
            var data = (PlayerData)scene.GetEntityData(id)!;
            data.magicalList = [mHoods[data.coreData.prof - 1], PONY];
            data.coreProp.SetProp(PropDefine.rideId, 1);
        }
        WaitFrames(10);
        foreach (long id in ids)
            scene.GetEntityData(id)!.coreData.behitBox.Damage(1, 1, false, false, false, 0, true,
                new() { targetMotion = "hit", hitEffectId = 10 }, EntityType.Hero, false, true);
        WaitFrames(10);
        foreach (long id in ids)
            scene.RemoveEntity(id);
        until(() => !ids.Any(scene.IsEntityExist));
    }

    private long CreatePlayer(int number)
    {
        int prof = 1 + number % mHoods.Length;
        long id = scene.CreateEntity(new PlayerCoreData
        {
            etype = EntityType.Player,
            configID = prof,
            prof = prof,
            position = new(number % 10 * 2 - 9, 0, number / 10 * 2 - 9),
            rotation = Quaternion.Identity,
        });
        EntityData data = scene.GetEntityData(id)!;
        (data.camp, data.isInHide) = (Camp.Player, false);
        data.coreProp.SetProp(PropDefine.hpMax, 100);
        data.coreProp.SetProp(PropDefine.hp, 100L);
        return id;
    }

    private void WaitFrames(int frames) => until(() => frames-- == 0);
}
