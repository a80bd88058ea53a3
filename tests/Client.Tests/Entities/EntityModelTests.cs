/*
 * Checks when an entity is visible and which model it shows while its model loads, is missing, is
 * hidden, or when its object is reused. The tests put a trader in the scene and change its data or
 * the shared model rows. Where the result needs time, they let frames pass with Step, or with
 * Until, which waits for a condition. They then read the trader and its transform.
 */
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

/// <summary>Entities whose model is loading, missing, hidden or used by another entity before.</summary>
public sealed class EntityModelTests : EntityTest
{
    private const long ID = 5;
    private const string TRADER_MODEL = "trader";

    [Fact]
    public void An_entity_is_shown_at_its_position_as_soon_as_its_model_is_loaded()
    {
        Vector3 position = new(3, 0, 4);
        long id = Scene.CreateEntity(CreateTraderData(0, position));
        // After two frames the entity object exists and its data is filled in, but the model is
        // still loading, so the trader is inactive.
        Step(2);
        NpcEntity trader = Scene.GetObjectById<NpcEntity>(id)!;
        Assert.False(trader.isActive);
        Assert.Equal(position, GetData(trader).coreData.position);
        Assert.Equal(Vector3.UnitZ, GetData(trader).coreData.forward);

        Until(() => trader.isActive);
        Assert.Equal(TRADER_MODEL, trader.transform!.Name);
        Assert.Equal(position, trader.transform.Position);
        Assert.Equal(Layers.IndexOf("Entity"), trader.transform.SceneObject.Layer);
        Assert.Equal(id, trader.transform.GetComponent<DataBehaviour>()!.id);
    }

    /// <summary>
    /// Each type of entity has a default model, which replaces missing ones. Here, that is the model of a trader.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void An_entity_whose_model_is_missing_has_the_default_model_if_that_exists(bool isDefaultMissing)
    {
        // The kestrel's file fails first. If the trader's file, the default, is missing too, it
        // fails as well, which makes 2.
        int expectedFailures = isDefaultMissing ? 2 : 1;
        ExpectErrors("missing");
        int failures = 0;
        EventDispatcher.CreateListeners().Listen(KxEventType.OnResourceLoadedError, (long id, string path) => failures++);
        NpcEntity trader = AddTrader();
        GetModelRow(KESTREL).modelPath = "Prefab/Role/pet/missing.prefab";
        if (isDefaultMissing)
            GetModelRow(TRADER).modelPath = "Prefab/Role/npc/missing.prefab";

        // The trader is to look like a kestrel, whose model is missing.
        GetData(trader).outlook.curModel = KESTREL;
        Until(() => failures == expectedFailures);
        // These extra frames give a repeated request time to raise the count above the expected
        // number.
        Step(30);

        Assert.Equal(!isDefaultMissing, trader.isActive);
        // The missing files aren't requested again.
        Assert.Equal(expectedFailures, failures);
    }

    [Fact]
    public void The_data_of_a_removed_entity_does_not_affect_the_next_one_that_uses_the_same_object()
    {
        const long NEXT_ID = 6;
        Vector3 nextPosition = new(1, 0, 1);
        NpcEntity trader = AddTrader(ID);
        EntityData oldData = GetData(trader);
        oldData.coreProp.SetProp(PropDefine.isStory, 1);
        Scene.RemoveEntity(ID);
        Step();
        // Proves that the object is reused. With a new object, the checks below would say nothing
        // about the old data.
        Assert.Same(trader, AddTrader(NEXT_ID, nextPosition));

        // These changes would move the trader, give it another model and hide it.
        oldData.moveHandler.SetTween(new(9, 0, 9));
        oldData.outlook.curModel = KESTREL;
        // Inverted instead of set to true, so that the value changes whatever it was before.
        oldData.isInHide = !oldData.isInHide;
        Step(8);

        Assert.Equal(TRADER_MODEL, trader.transform!.Name);
        Assert.Equal(nextPosition, trader.position);
        Assert.True(trader.isActive);
    }

    [Fact]
    public void A_hidden_entity_is_only_visible_if_a_story_needs_it()
    {
        NpcEntity trader = AddTrader(ID);
        EntityData data = GetData(trader);
        Renderer body = trader.transform!.SceneObject.GetInChildren<Renderer>()!;
        data.isInHide = true;
        Assert.False(trader.isActive);
        Assert.False(body.Enabled);
        // Asking for visibility doesn't override isInHide.
        trader.UpdateVisible(true);
        Assert.False(trader.isActive);

        // isInHide stays true here, so only the story property can make the next call show the
        // trader.
        data.coreProp.SetProp(PropDefine.isStory, 1);
        trader.UpdateVisible(true);
        Assert.True(trader.isActive);
        Assert.True(body.Enabled);
    }
}
