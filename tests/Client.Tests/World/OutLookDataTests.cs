using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Tests;

/// <summary>The items that an entity wears, and how it looks with them.</summary>
public sealed class OutLookDataTests : SceneTest
{
    // Items, with their models and effects.
    private const int COAT = 1;
    private const int COAT_HEAD = 11, COAT_BODY = 12, COAT_EFFECT = 91;

    private const int OTHER_COAT = 2;
    private const int OTHER_HEAD = 21, OTHER_BODY = 22, OTHER_EFFECT_1 = 92, OTHER_EFFECT_2 = 93;

    /// <summary>Swords that only fit <see cref="PROFESSION"/>.</summary>
    private const int SWORDS = 3;
    private const int LEFT_SWORD = 31, RIGHT_SWORD = 32;

    private const int MOUNT = 4;
    private const int MOUNT_MODEL = 41;

    /// <summary>An item that follows its owner, and isn't a part of the model.</summary>
    private const int FOLLOWING_ITEM = 5;
    private const int FOLLOWING_EFFECT = 95;

    /// <summary>An item that replaces the model by that of <see cref="PROFESSION"/>.</summary>
    private const int COSTUME = 6;
    private const int UNKNOWN_ITEM = 77;

    // Each profession has the same number as its model.
    private const int PROFESSION = 1;
    private const int OTHER_PROFESSION = 2;

    private readonly OutLookData mLook = new();
    /// <summary>The number of times that the handlers of the look were called.</summary>
    private int mCalls;

    public OutLookDataTests()
    {
        ReplaceTable("magical_list", $$"""
            {
                "{{COAT}}": { "id": {{COAT}}, "showType": {{MagicType.FASHION}},
                    "model1": {{COAT_HEAD}}, "model2": {{COAT_BODY}}, "effectId1": {{COAT_EFFECT}} },
                "{{OTHER_COAT}}": { "id": {{OTHER_COAT}}, "showType": {{MagicType.FASHION}},
                    "model1": {{OTHER_HEAD}}, "model2": {{OTHER_BODY}},
                    "effectId1": {{OTHER_EFFECT_1}}, "effectId2": {{OTHER_EFFECT_2}} },
                "{{SWORDS}}": { "id": {{SWORDS}}, "showType": {{MagicType.WEAPON}}, "profession": {{PROFESSION}},
                    "model1": {{LEFT_SWORD}}, "model2": {{RIGHT_SWORD}} },
                "{{MOUNT}}": { "id": {{MOUNT}}, "showType": {{MagicType.RIDE}}, "model1": {{MOUNT_MODEL}} },
                "{{FOLLOWING_ITEM}}": { "id": {{FOLLOWING_ITEM}}, "showType": {{MagicType.WING}}, "exprType": 2,
                    "effectId1": {{FOLLOWING_EFFECT}} },
                "{{COSTUME}}": { "id": {{COSTUME}}, "showType": {{MagicType.PET}}, "model1": {{PROFESSION}} }
            }
            """);
        mLook.scene = CreateScene();
        mLook.Bind(_ => mCalls++);
    }

    [Fact]
    public void Each_item_sets_the_part_of_the_model_that_belongs_to_its_slot()
    {
        mLook.UpdateModelID(PROFESSION);
        // 0 stands for no item.
        mLook.ParseMagic([COAT, SWORDS, MOUNT, 0, FOLLOWING_ITEM], isUpdate: true);

        AssertCoat(COAT_HEAD, COAT_BODY);
        AssertWeapons(LEFT_SWORD, RIGHT_SWORD);
        Assert.Equal(MOUNT_MODEL, mLook.rideModelId);
        Assert.Equal([FOLLOWING_ITEM], mLook.flowList);
        Assert.Equal([COAT_EFFECT, FOLLOWING_EFFECT], mLook.effectList);
        Assert.Equal(SWORDS, mLook.GetMaigicByPart(MagicType.WEAPON));
        Assert.Equal(0, mLook.GetMaigicByPart(MagicType.GUARD));
        // One call for the model, and one for all items.
        Assert.Equal(2, mCalls);

        // Without items, only the model itself is left.
        mLook.ParseMagic(null, isUpdate: false);
        AssertCoat(0, 0);
        AssertWeapons(0, 0);
        Assert.Equal(0, mLook.rideModelId);
        Assert.Empty(mLook.effectList);
        Assert.Equal(PROFESSION, mLook.curModel);
        Assert.Equal(2, mCalls);
    }

    [Fact]
    public void Unknown_items_and_those_for_another_profession_are_not_worn()
    {
        mLook.curModel = OTHER_PROFESSION;
        mLook.ParseMagic([UNKNOWN_ITEM, SWORDS, COAT, OTHER_COAT], isUpdate: true);

        // The swords only fit PROFESSION.
        AssertWeapons(0, 0);
        // Coats fit all professions. Of two coats, the last one is worn, but the effects of both are shown.
        AssertCoat(OTHER_HEAD, OTHER_BODY);
        Assert.Equal([COAT_EFFECT, OTHER_EFFECT_1, OTHER_EFFECT_2], mLook.effectList);
        // None of the items is a mount.
        Assert.Equal(0, mLook.rideModelId);
        Assert.Equal(
            [
                $"OutLookData:ParseMagic() can't find id = {UNKNOWN_ITEM}",
                $"OutLookData:ParseMagic() error has same type {COAT} and {OTHER_COAT} !!",
            ],
            Errors);
    }

    [Fact]
    public void After_an_item_that_changes_the_profession_items_for_the_new_profession_fit()
    {
        mLook.curModel = OTHER_PROFESSION;

        // The first item changes the model to that of PROFESSION. The swords only fit this profession.
        mLook.ParseMagic([COSTUME, SWORDS], isUpdate: true);

        AssertWeapons(LEFT_SWORD, RIGHT_SWORD);
        // There is no coat and no mount.
        AssertCoat(0, 0);
        Assert.Equal(0, mLook.rideModelId);
    }

    [Fact]
    public void A_transformed_fighter_keeps_the_items_for_its_own_profession()
    {
        const int MONSTER_MODEL = 21;
        mLook.UpdateModelID(PROFESSION);

        mLook.curModel = MONSTER_MODEL;
        mLook.ParseMagic([COAT, SWORDS], isUpdate: true);
        mLook.curModel = PROFESSION;

        AssertCoat(COAT_HEAD, COAT_BODY);
        AssertWeapons(LEFT_SWORD, RIGHT_SWORD);
        // Neither item is a mount.
        Assert.Equal(0, mLook.rideModelId);
    }

    [Fact]
    public void A_new_item_replaces_only_the_item_in_the_same_slot()
    {
        mLook.UpdateModelID(PROFESSION);
        mLook.ParseMagic([COAT, SWORDS, MOUNT], isUpdate: true);

        mLook.UpdateMagic([OTHER_COAT], showEffect: true);
        AssertCoat(OTHER_HEAD, OTHER_BODY);
        AssertWeapons(LEFT_SWORD, RIGHT_SWORD);
        Assert.Equal(MOUNT_MODEL, mLook.rideModelId);
        Assert.Equal([OTHER_EFFECT_1, OTHER_EFFECT_2], mLook.effectList);

        mLook.UpdateMagic([], showEffect: false);
        AssertCoat(OTHER_HEAD, OTHER_BODY);
        AssertWeapons(LEFT_SWORD, RIGHT_SWORD);
        Assert.Equal(MOUNT_MODEL, mLook.rideModelId);
        Assert.Empty(mLook.effectList);
        // One call for the model, one for the first items, and one for each update.
        Assert.Equal(4, mCalls);
    }

    [Fact]
    public void A_profession_sets_the_model_in_its_row()
    {
        const int ROW = 7, MODEL = 70;
        ReplaceTable("player", $$"""{ "{{ROW}}": { "configId": {{ROW}}, "modelId": {{MODEL}} } }""");

        mLook.UpdateModelID(ROW);
        Assert.Equal(MODEL, mLook.curModel);
        Assert.Equal(ROW, mLook.config!.configId);

        // Any other ID is that of a model.
        mLook.UpdateModelID(MODEL);
        Assert.Equal(MODEL, mLook.curModel);
        Assert.Null(mLook.config);

        // The same model again is no change.
        mLook.curModel = MODEL;
        Assert.Equal(2, mCalls);
    }

    private void AssertCoat(int head, int body)
    {
        Assert.Equal(head, mLook.headID);
        Assert.Equal(body, mLook.bodyID);
    }

    private void AssertWeapons(int left, int right)
    {
        Assert.Equal(left, mLook.leftWeaponID);
        Assert.Equal(right, mLook.rightWeaponID);
    }
}
