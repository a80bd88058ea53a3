using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>What an entity looks like: its model and what it wears, item by item.</summary>
public sealed class OutLookData() : KxData(DataDefine.OutLook, true, false)
{
    /// <summary>Items of this kind follow the entity.</summary>
    private const int FLOWING = 2;

    /// <summary>The profession that gave the model, if one did.</summary>
    public PlayerConfig? config;
    public readonly List<int> effectList = [];
    public readonly List<int> flowList = [];
    public int headID;
    public int bodyID;
    public int leftWeaponID;
    public int rightWeaponID;

    /// <summary>The item worn in each place, in the order in which the places were filled.</summary>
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

    /// <summary>0 on foot.</summary>
    public int rideModelId
    {
        get => mRideModelId;
        set => Change(ref mRideModelId, value);
    }

    /// <summary>Takes on the model of a profession, or one of that id.</summary>
    public void UpdateModelID(int id)
    {
        config = scene.GetRow<PlayerConfig>(ResourceDefine.PlayerCfg, id);
        mModelID = config?.modelId ?? id;
        DirtyData();
    }

    /// <summary>Takes everything off and puts these items on. What doesn't fit is left out.</summary>
    public void ParseMagic(int[]? items, bool isUpdate)
    {
        mMagicDic.Clear();
        flowList.Clear();
        effectList.Clear();
        mRideModelId = headID = bodyID = leftWeaponID = rightWeaponID = 0;
        foreach (int item in items ?? [])
        {
            if (item > 0)
                PutOn(item);
        }
        if (isUpdate)
            DirtyData();
    }

    /// <summary>Changes these items for those that were worn in their places.</summary>
    public void UpdateMagic(int[]? items, bool showEffect)
    {
        if (items is { Length: > 0 })
        {
            foreach (int item in items)
            {
                if (item <= 0)
                    continue;
                if (GetItem(item) is { } row)
                    mMagicDic[row.showType] = item;
                else
                    LogHelper.Error("OutLookData:UpdateMagic() can't find id = " + item);
            }
            ParseMagic([.. mMagicDic.Values], false);
        }
        if (!showEffect)
            effectList.Clear();
        DirtyData();
    }

    /// <returns>0 for a place where nothing is worn.</returns>
    public int GetMaigicByPart(int showType) => mMagicDic.GetValueOrDefault(showType);

    private void PutOn(int item)
    {
        if (GetItem(item) is not { } row)
        {
            LogHelper.Error("OutLookData:ParseMagic() can't find id = " + item);
            return;
        }
        // Professions and their models have the same numbers. Whoever looks like a beast for a while keeps his own.
        if (row.profession != 0 && row.profession != (config?.modelId ?? mModelID))
        {
            LogHelper.Warning("OutLookData:ParseMagic() magicID not matching profession !!" + row.id);
            return;
        }
        if (mMagicDic.TryGetValue(row.showType, out int worn))
            LogHelper.Error($"OutLookData:ParseMagic() error has same type {worn} and {item} !!");
        mMagicDic[row.showType] = item;
        Show(row);
        AddEffect(row.effectId1);
        AddEffect(row.effectId2);
    }

    private void Show(MagicalConfig row)
    {
        switch (row.showType)
        {
            case MagicType.FASHION:
                (headID, bodyID) = (row.model1, row.model2);
                break;
            case MagicType.WEAPON:
                (leftWeaponID, rightWeaponID) = (row.model1, row.model2);
                break;
            case MagicType.PET:
                mModelID = row.model1;
                break;
            case MagicType.RIDE:
                mRideModelId = row.model1;
                break;
            default:
                if (row.exprType == FLOWING)
                    flowList.Add(row.id);
                break;
        }
    }

    private void AddEffect(int effect)
    {
        if (effect > 0)
            effectList.Add(effect);
    }

    private MagicalConfig? GetItem(int id) => scene.GetRow<MagicalConfig>(ResourceDefine.MagicCfg, id);

    private void Change(ref int field, int value)
    {
        if (field == value)
            return;
        field = value;
        DirtyData();
    }
}
