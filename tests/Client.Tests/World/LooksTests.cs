/*
 * Checks how a list of item IDs turns into the models and effects that an entity wears. ParseMagic
 * builds the whole look anew, UpdateMagic changes only the places of the given items, and
 * UpdateModelID sets the body's model and profession. The tests share one look and a small item
 * table from the constructor, and mTold counts how often the look reports a change.
 */
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>What entities wear.</summary>
public sealed class LooksTests : SceneTest
{
    private readonly OutLookData mLook = new();
    private int mTold;

    public LooksTests()
    {
        // The showType decides the place: 10 fills head and body, 11 the two weapons, 21 the
        // mount, and 16 goes into flowList without taking a part. Item 3 also demands profession
        // 1.
        Replace("magical_list", """
            {
                "1": { "id": 1, "showType": 10, "model1": 11, "model2": 12, "effectId1": 91 },
                "2": { "id": 2, "showType": 10, "model1": 21, "model2": 22, "effectId1": 92, "effectId2": 93 },
                "3": { "id": 3, "showType": 11, "profession": 1, "model1": 31, "model2": 32 },
                "4": { "id": 4, "showType": 21, "model1": 41 },
                "5": { "id": 5, "showType": 16, "exprType": 2, "effectId1": 95 },
                "6": { "id": 6, "showType": 20, "model1": 1 }
            }
            """);
        mLook.scene = NewScene();
        // Bound last, so that the count starts with the changes of the test itself.
        mLook.Bind(_ => mTold++);
    }

    [Fact]
    public void Each_item_has_its_place()
    {
        mLook.UpdateModelID(1);
        mLook.ParseMagic([1, 3, 4, 0, 5], true);

        Assert.Equal((11, 12, 31, 32, 41), Parts());
        Assert.Equal([5], mLook.flowList);
        Assert.Equal([91, 95], mLook.effectList);
        Assert.Equal(3, mLook.GetMaigicByPart(11));
        Assert.Equal(0, mLook.GetMaigicByPart(98));
        Assert.Equal(2, mTold);

        // A null list takes everything off but leaves the model alone. With false, the handler
        // isn't told, so the count stays at 2.
        mLook.ParseMagic(null, false);
        Assert.Equal(default, Parts());
        Assert.Empty(mLook.effectList);
        Assert.Equal(1, mLook.curModel);
        Assert.Equal(2, mTold);
    }

    [Fact]
    public void What_does_not_fit_stays_off_and_the_rest_is_worn()
    {
        mLook.curModel = 2;
        // Item 77 isn't in the table and item 3 is for another profession. Items 1 and 2 want the
        // same place: the later one supplies the models, but the effect 91 of item 1 stays in the
        // list.
        mLook.ParseMagic([77, 3, 1, 2], true);
        Assert.Equal((21, 22, 0, 0, 0), Parts());
        Assert.Equal([91, 92, 93], mLook.effectList);

        // Item 6 carries model 1, and together with it item 3 fits. Head and body return to 0
        // because nothing from the previous list is kept.
        mLook.ParseMagic([6, 3], true);
        Assert.Equal((0, 0, 31, 32, 0), Parts());
        Assert.Equal(["OutLookData:ParseMagic() can't find id = 77",
            "OutLookData:ParseMagic() error has same type 1 and 2 !!"], Errors);
    }

    [Fact]
    public void Whoever_looks_like_a_beast_keeps_what_only_his_calling_wears()
    {
        mLook.UpdateModelID(1);
        // The look changes after the profession was set, and item 3 must still be accepted while
        // curModel is 21.
        mLook.curModel = 21;
        mLook.ParseMagic([1, 3], true);
        mLook.curModel = 1;
        Assert.Equal((11, 12, 31, 32, 0), Parts());
    }

    [Fact]
    public void A_new_item_replaces_only_the_one_in_its_place()
    {
        mLook.UpdateModelID(1);
        mLook.ParseMagic([1, 3, 4], true);

        mLook.UpdateMagic([2], true);
        Assert.Equal((21, 22, 31, 32, 41), Parts());
        Assert.Equal([92, 93], mLook.effectList);
        // Effects come only from the list just passed, so an empty one clears them while item 2
        // stays on. The two UpdateMagic calls raise the count from 2 to 4, even though this one
        // passes false.
        mLook.UpdateMagic([], false);
        Assert.Equal((21, 22, 31, 32, 41), Parts());
        Assert.Empty(mLook.effectList);
        Assert.Equal(4, mTold);
    }

    [Fact]
    public void A_profession_brings_its_model()
    {
        Replace("player", """{ "7": { "configId": 7, "modelId": 70 } }""");

        mLook.UpdateModelID(7);
        Assert.Equal((70, 7), (mLook.curModel, mLook.config!.configId));
        // No row has the ID 70, so the number itself is the model and the profession's row is
        // dropped.
        mLook.UpdateModelID(70);
        Assert.Equal(70, mLook.curModel);
        Assert.Null(mLook.config);
        mLook.curModel = 70;
        Assert.Equal(2, mTold);
    }

    /// <summary>
    /// One tuple lets a test compare the whole look at once; default stands for nothing worn.
    /// </summary>
    private (int Head, int Body, int Left, int Right, int Ride) Parts() =>
        (mLook.headID, mLook.bodyID, mLook.leftWeaponID, mLook.rightWeaponID, mLook.rideModelId);
}
