using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

public sealed class EntityModelTests : EntityTest
{
    [Fact]
    public void Who_waits_for_his_model_is_where_he_should_be_and_seen_when_it_is_there()
    {
        Vector3 place = new(3, 0, 4);
        long id = Scene.CreateEntity(CreateTraderData(0, place));
        Step(2);
        NpcEntity trader = Scene.GetObjectById<NpcEntity>(id)!;
        Assert.False(trader.isActive);
        Assert.Equal((place, Vector3.UnitZ), (GetData(trader).coreData.position, GetData(trader).coreData.forward));

        Until(() => trader.isActive);
        Assert.Equal("trader", trader.transform!.Name);
        Assert.Equal((place, 11), (trader.transform.Position, trader.transform.SceneObject.Layer));
        Assert.Equal(id, trader.transform.GetComponent<DataBehaviour>()!.id);
    }

    /// <summary>A stand-in that is missing too has no stand-in.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Who_has_no_model_looks_like_his_kind_if_that_can_be(bool isKindMissing)
    {
        ExpectErrors("missing");
        int failures = 0;
        EventDispatcher.CreateListeners().Listen(KxEventType.OnResourceLoadedError, (long id, string path) => failures++);
        NpcEntity trader = AddTrader();
        GetModelRow(KESTREL).modelPath = "Prefab/Role/pet/missing.prefab";
        if (isKindMissing)
            GetModelRow(TRADER).modelPath = "Prefab/Role/npc/missing.prefab";
        GetData(trader).outlook.curModel = KESTREL;
        Until(() => failures == (isKindMissing ? 2 : 1));
        Step(30);

        Assert.Equal(!isKindMissing, trader.isActive);
        Assert.Equal(isKindMissing ? 2 : 1, failures);
    }

    [Fact]
    public void Who_comes_out_of_the_pool_has_nothing_to_do_with_whom_he_was()
    {
        NpcEntity trader = AddTrader(5);
        EntityData before = GetData(trader);
        before.coreProp.SetProp(PropDefine.isStory, 1);
        Scene.RemoveEntity(5);
        Step();
        Assert.Same(trader, AddTrader(6, new(1, 0, 1)));

        before.moveHandler.SetTween(new(9, 0, 9));
        before.outlook.curModel = KESTREL;
        before.isInHide = !before.isInHide;
        Step(8);
        Assert.Equal("trader", trader.transform!.Name);
        Assert.Equal((new Vector3(1, 0, 1), true), (trader.position, trader.isActive));
    }

    [Fact]
    public void Who_hides_is_not_seen_unless_a_story_needs_him()
    {
        NpcEntity trader = AddTrader(5);
        EntityData data = GetData(trader);
        Renderer body = trader.transform!.SceneObject.GetInChildren<Renderer>()!;
        data.isInHide = true;
        Assert.False(trader.isActive || body.Enabled);
        trader.UpdateVisible(true);
        Assert.False(trader.isActive);

        data.coreProp.SetProp(PropDefine.isStory, 1);
        trader.UpdateVisible(true);
        Assert.True(trader.isActive && body.Enabled);
    }
}
