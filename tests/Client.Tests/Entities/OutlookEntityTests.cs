using Engine;
using Kestrun.Com;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Copies of people for windows, which show one after another as the player chooses.</summary>
public sealed class OutlookEntityTests : FightTest
{
    private const int HORSE = 4, MOON_BOW = 5, ARCHERS_HAT = 6;

    private readonly PlayerEntity mDancer, mArcher;

    public OutlookEntityTests()
    {
        OpenBundles("resources_prefab*");
        (mDancer, mArcher) = (AddPlayer(DANCER, new(3, 0, 0)), AddPlayer(ARCHER, new(3, 0, 3)));
        GetData(mArcher).magicalList = [MOON_BOW, ARCHERS_HAT];
    }

    [Fact]
    public void A_figure_mounts_whenever_it_is_to()
    {
        long figure = Show(mDancer, 1, 0);
        Until(() => IsRiding(figure), "its horse");
        Assert.Equal(figure, Show(mDancer, 0, figure));
        Assert.False(IsRiding(figure));
        Show(mDancer, 1, figure);
        Until(() => IsRiding(figure), "its horse again");
        Show(mArcher, 1, figure);
        Until(() => IsRiding(figure) && IsPlaying(figure, "ride_stand"), "the archer's horse");
    }

    [Fact]
    public void A_figure_that_showed_somebody_of_another_calling_wears_what_this_one_does()
    {
        long first = KxLuaWrapper.CreateNewOutlookEntity(DANCER, null, 0), bare = KxLuaWrapper.CreateNewOutlookEntity(ARCHER, null, 0);
        long other = Show(mArcher, 0, 0);
        // Hat and bow, each of which comes when it is read.
        Until(() => SizeOf(other) != SizeOf(bare), "the archer's clothes");
        Step(10);
        Show(mArcher, 0, first);
        Until(() => SizeOf(first) == SizeOf(other), "the same clothes");
    }

    private static long Show(PlayerEntity player, int ride, long figure) =>
        KxLuaWrapper.CreateRoleOutlookEntity(player.id, [HORSE], ride, true, figure);

    private static SceneObject ModelOf(long figure) => KxLuaWrapper.GetOutlookEntityObj(figure)!;
    private static int SizeOf(long figure) => ModelOf(figure).GetComponent<SkinnedMeshRenderer>()!.Mesh!.VertexCount;
    private static bool IsRiding(long figure) => CommonHelper.FindChild(ModelOf(figure).Transform, KxAnimation.MOUNT_BONE) != null;

    private static bool IsPlaying(long figure, string motion) =>
        ModelOf(figure).GetComponent<AnimationPlayer>()![motion] is { Enabled: true };
}
