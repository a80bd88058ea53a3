/*
 * Places 25 walking entities in the valley, lets them move for a few frames and compares the
 * result with the picture "crowd". Kinds and start points follow from the index, and directions
 * from the ID, so nothing here is random. The camera comes back on only after the 12 steps of
 * walking, and one more step follows before the comparison.
 */
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Entities;

public sealed class CrowdPictureTests : PictureTest
{
    private const long HERO = 1;
    private const int CROWD = 25;
    private const int ROW_LENGTH = 5;

    private static readonly (int Type, int Row)[] mKinds =
    [
        (EntityType.Npc, 41), (EntityType.Monster, 22), (EntityType.Monster, 21),
    ];

    protected override HostOptions Options => base.Options with { Window = true, Width = 640, Height = 360 };

    [WindowFact]
    public void A_crowd_of_traders_and_monsters_walks_on_the_meadow()
    {
        OpenBundles("*");
        LoadValley();
        WindowHelper.InitSceen();
        GlobalContext.loginManager.playerInfo.entityId = HERO;
        Scene.DoChangeAfter();
        // The camera is inactive until all models are loaded.
        SceneObject camera = Camera.Main!.SceneObject;
        camera.SetActive(false);
        Scene.CreateHero();
        long[] ids = [.. Enumerable.Range(0, CROWD).Select(CreateEntity)];
        Until(() => ids.All(HasModelAndShadow), "all entities");

        foreach (long id in ids)
        {
            Scene.GetEntityData(id)!.coreProp.SetProp(PropDefine.speed, 3f);
            BaseEntity entity = Scene.GetObjectById<BaseEntity>(id)!;
            // IDs 3, 4 and 5 get the x offsets -1, 0 and 1, so neighbours spread out while all go
            // 2 along z.
            Vector3 offset = new(id % 3 - 1, 0, 2);
            entity.MoveToPoint(entity.position + offset, isForce: true, isIngroneObstruct: false);
        }
        Step(12);
        camera.SetActive(true);
        Step();

        Compare("crowd");
    }

    /// <summary>The shadow can be loaded later than the model.</summary>
    private bool HasModelAndShadow(long id)
    {
        var entity = Scene.GetObjectById<BaseEntity>(id);
        return entity is { isActive: true } && entity.transform!.Find("shadow") != null;
    }

    private static long CreateEntity(int index)
    {
        (int type, int row) = mKinds[index % mKinds.Length];
        // Index 7 is in column 2 of row 1: x = -5 + 0 = -5 and z = 19 - 2.2 = 16.8. The integer
        // division keeps a whole row on one z.
        float x = -5 + (index % ROW_LENGTH - 2) * 1.8f;
        float z = 19 - index / ROW_LENGTH * 2.2f;
        Vector3 position = CommonHelper.GetGroundPosition(new(x, 0, z), 20);
        return SceneHelper.CreateEntity(type, row, position, null, false, "");
    }
}
