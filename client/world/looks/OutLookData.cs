using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>The look of an entity: its model and the items that it wears.</summary>
public sealed class OutLookData() : KxData(DataDefine.OutLook, isAtOnce: true, isUpNotify: false)
{
    /// <summary>The <see cref="MagicalConfig.exprType"/> of items that follow the entity.</summary>
    private const int FOLLOWING = 2;

    /// <summary>The profession that the model belongs to, or null.</summary>
    public PlayerConfig? config;
    /// <summary>The visual effects of all items.</summary>
    public readonly List<int> effectList = [];
    /// <summary>The items that follow the entity.</summary>
    public readonly List<int> flowList = [];
    public int headID;
    public int bodyID;
    public int leftWeaponID;
    public int rightWeaponID;

    /// <summary>The item in each slot (showType), in the order in which the slots were filled.</summary>
    private readonly OrderedDictionary<int, int> mMagicDic = [];
    private int mModelID;
    private int mMaterialId;
    private int mRideModelId;

    public int curModel
    {
        get => mModelID;
        set => Change(ref mModelID, value);
    }

    public int materialId
    {
        get => mMaterialId;
        set => Change(ref mMaterialId, value);
    }

    /// <summary>The model of the mount, or 0 on foot.</summary>
    public int rideModelId
    {
        get => mRideModelId;
        set => Change(ref mRideModelId, value);
    }

    /// <summary>Sets the model. If the ID is that of a profession, the profession's model is used.</summary>
    public void UpdateModelID(int id)
    {
        config = scene.GetRow<PlayerConfig>(ResourceDefine.PlayerCfg, id);
        mModelID = config?.modelId ?? id;
        DirtyData();
    }

    /// <summary>Replaces everything that the entity wears by these items. Items for another profession are left out.</summary>
    /// <param name="isUpdate">True to call the handlers of this node.</param>
    public void ParseMagic(int[]? items, bool isUpdate)
    {
        // "Magic" stands for the worn items. flowList has those of them that follow the entity.
        mMagicDic.Clear();
        flowList.Clear();
        effectList.Clear();
        mRideModelId = headID = bodyID = leftWeaponID = rightWeaponID = 0;
        foreach (int item in items ?? [])
        {
            if (item > 0)
                AddItem(item);
        }
        if (isUpdate)
            DirtyData();
    }

    /// <summary>Puts on these items. Each replaces the item in the same slot, and the other slots stay as they are.</summary>
    public void UpdateMagic(int[]? items, bool showEffect)
    {
        if (items is { Length: > 0 })
        {
            foreach (int item in items)
            {
                if (item <= 0)
                    continue;
                if (GetItemConfig(item) is { } row)
                    mMagicDic[row.showType] = item;
                else
                    LogHelper.Error("OutLookData:UpdateMagic() can't find id = " + item);
            }
            ParseMagic([.. mMagicDic.Values], isUpdate: false);
        }
        if (!showEffect)
            effectList.Clear();
        DirtyData();
    }

    /// <summary>Returns the item in a slot.</summary>
    /// <returns>The ID of the item, or 0 if the slot is empty.</returns>
    public int GetMaigicByPart(int showType) => mMagicDic.GetValueOrDefault(showType);

    private void AddItem(int item)
    {
        if (GetItemConfig(item) is not { } row)
        {
            LogHelper.Error("OutLookData:ParseMagic() can't find id = " + item);
            return;
        }
        // In the tables, a profession has the same number as its model. Use the fighter's own profession if it is known,
        // because the current model may be that of a transformation.
        int ownProfession = config?.modelId ?? mModelID;
        if (row.profession != 0 && row.profession != ownProfession)
        {
            LogHelper.Warning("OutLookData:ParseMagic() magicID not matching profession !!" + row.id);
            return;
        }
        if (mMagicDic.TryGetValue(row.showType, out int worn))
            LogHelper.Error($"OutLookData:ParseMagic() error has same type {worn} and {item} !!");
        mMagicDic[row.showType] = item;
        SetModel(row);
        AddEffect(row.effectId1);
        AddEffect(row.effectId2);
    }

    /// <summary>Sets the part of the entity's model that the item replaces, or adds an item that follows the entity.</summary>
    private void SetModel(MagicalConfig row)
    {
        switch (row.showType)
        {
            case MagicType.FASHION:
                headID = row.model1;
                bodyID = row.model2;
                break;
            case MagicType.WEAPON:
                leftWeaponID = row.model1;
                rightWeaponID = row.model2;
                break;
            case MagicType.PET:
                mModelID = row.model1;
                break;
            case MagicType.RIDE:
                mRideModelId = row.model1;
                break;
            default:
                if (row.exprType == FOLLOWING)
                    flowList.Add(row.id);
                break;
        }
    }

    private void AddEffect(int effect)
    {
        if (effect > 0)
            effectList.Add(effect);
    }

    private MagicalConfig? GetItemConfig(int id) => scene.GetRow<MagicalConfig>(ResourceDefine.MagicCfg, id);

    private void Change(ref int field, int value)
    {
        if (field == value)
            return;
        field = value;
        DirtyData();
    }
}
