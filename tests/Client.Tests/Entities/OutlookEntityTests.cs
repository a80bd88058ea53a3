/*
 * Checks that a window's copy takes over the mount, motion and items of the player it is asked to
 * show. The constructor adds a dancer and an archer to the scene. Each test then requests copies
 * through KxLuaWrapper, which identifies them by ID, and polls their models with Until, because
 * mounts and items appear only some frames later.
 */
using Engine;
using Kestrun.Com;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>
/// Copies of players that windows of the interface show. A window uses the same copy for one player after another.
/// </summary>
public sealed class OutlookEntityTests : FightTest
{
    private const int MOON_BOW = 5;
    private const int ARCHERS_HAT = 6;

    private readonly PlayerEntity mDancer;
    private readonly PlayerEntity mArcher;

    public OutlookEntityTests()
    {
        OpenBundles("resources_prefab*");
        mDancer = AddPlayer(DANCER, new(3, 0, 0));
        mArcher = AddPlayer(ARCHER, new(3, 0, 3));
        // The items are set on the player, not on a copy. A copy can only get them through the
        // player's ID that ShowPlayer passes.
        GetData(mArcher).magicalList = [MOON_BOW, ARCHERS_HAT];
    }

    [Fact]
    public void A_copy_rides_whenever_that_is_requested()
    {
        long copy = ShowPlayer(mDancer, isRiding: true);
        Until(() => IsRiding(copy), "the pony");

        Assert.Equal(copy, ShowPlayer(mDancer, isRiding: false, copy));
        // There is no Until here, so the mount must be gone as soon as the call returns.
        Assert.False(IsRiding(copy));

        ShowPlayer(mDancer, isRiding: true, copy);
        Until(() => IsRiding(copy), "the pony again");

        ShowPlayer(mArcher, isRiding: true, copy);
        Until(() => IsRiding(copy) && IsPlaying(copy, "ride_stand"), "the archer's pony");
    }

    [Fact]
    public void A_copy_of_a_dancer_that_becomes_an_archer_wears_the_archers_items()
    {
        long dancerCopy = KxLuaWrapper.CreateNewOutlookEntity(DANCER, null, 0);
        long archerWithoutItems = KxLuaWrapper.CreateNewOutlookEntity(ARCHER, null, 0);
        long archerCopy = ShowPlayer(mArcher, isRiding: false);
        // Worn items change the mesh, so a vertex count that differs from the bare archer's shows
        // that at least one item has arrived.
        Until(() => CountVertices(archerCopy) != CountVertices(archerWithoutItems), "the archer's items");
        // One of both items may still be loading.
        Step(10);

        ShowPlayer(mArcher, isRiding: false, dancerCopy);

        Until(() => CountVertices(dancerCopy) == CountVertices(archerCopy), "the same items");
    }

    /// <param name="copy">The copy that is used, or 0 to create a new one.</param>
    /// <returns>The ID of the copy.</returns>
    private static long ShowPlayer(PlayerEntity player, bool isRiding, long copy = 0) =>
        KxLuaWrapper.CreateRoleOutlookEntity(player.id, [PONY_ITEM], isRiding ? 1 : 0, true, copy);

    /// <summary>
    /// Looks the model up by ID on each call, so a condition polled by Until sees the current
    /// object.
    /// </summary>
    private static SceneObject GetModel(long copy) => KxLuaWrapper.GetOutlookEntityObj(copy)!;
    private static int CountVertices(long copy) => GetModel(copy).GetComponent<SkinnedMeshRenderer>()!.Mesh!.VertexCount;
    private static bool IsRiding(long copy) => CommonHelper.FindChild(GetModel(copy).Transform, KxAnimation.MOUNT_BONE) != null;

    /// <summary>
    /// Also false if the model has no motion with this name, because the pattern doesn't match
    /// null.
    /// </summary>
    private static bool IsPlaying(long copy, string motion) =>
        GetModel(copy).GetComponent<AnimationPlayer>()![motion] is { Enabled: true };
}
