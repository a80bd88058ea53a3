using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Entities;

/// <summary>The valley's people and beasts, all at once.</summary>
public sealed class CrowdPictureTests : PictureTest
{
    private const int ACROSS = 5;

    private static readonly (int Type, int Row)[] mKinds =
    [
        (EntityType.Npc, 41), (EntityType.Monster, 22), (EntityType.Monster, 21),
    ];

    protected override HostOptions Options => base.Options with { Window = true, Width = 640, Height = 360 };

    [WindowFact]
    public void They_come_to_the_meadow_and_walk_about()
    {
        OpenBundles("*");
        LoadValley();
        WindowHelper.InitSceen();
        GlobalContext.loginManager.playerInfo.entityId = 1;
        Scene.DoChangeAfter();
        // Nobody looks until all are there.
        SceneObject camera = Camera.Main!.SceneObject;
        camera.SetActive(false);
        Scene.CreateHero();
        long[] crowd = [.. Enumerable.Range(0, 25).Select(Announce)];
        Until(() => crowd.All(IsThere), "everybody");

        foreach (long id in crowd)
        {
            Scene.GetEntityData(id)!.coreProp.SetProp(PropDefine.speed, 3f);
            BaseEntity one = Scene.GetObjectById<BaseEntity>(id)!;
            one.MoveToPoint(one.position + new Vector3(id % 3 - 1, 0, 2), true, false);
        }
        Step(12);
        camera.SetActive(true);
        Step();
        Compare("crowd");
    }

    /// <summary>His shadow may come after him.</summary>
    private bool IsThere(long id) => Scene.GetObjectById<BaseEntity>(id) is { isActive: true } one &&
        one.transform!.Find("shadow") != null;

    private static long Announce(int place)
    {
        (int type, int row) = mKinds[place % mKinds.Length];
        var at = new Vector3(-5 + (place % ACROSS - 2) * 1.8f, 0, 19 - place / ACROSS * 2.2f);
        return SceneHelper.CreateEntity(type, row, CommonHelper.GetGroundPosition(at, 20), null, false, "");
    }
}
