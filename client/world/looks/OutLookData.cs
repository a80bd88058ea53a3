using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>What an entity looks like: its model and what it wears, item by item.</summary>
public sealed class OutLookData() : KxData(DataDefine.OutLook, true, false)
{
    /// <summary>The profession that gave the model, if one did.</summary>
    public PlayerConfig? config;
    public readonly List<int> effectList = [];
    /// <summary>Items that follow the entity.</summary>
    public readonly List<int> flowList = [];
    public int headID;
    public int bodyID;
    public int leftWeaponID;
    public int rightWeaponID;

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

    public void UpdateModelID(int id) => throw new NotImplementedException();
    public void ParseMagic(int[]? items, bool isUpdate) => throw new NotImplementedException();
    public void UpdateMagic(int[]? items, bool showEffect) => throw new NotImplementedException();
    public int GetMaigicByPart(int showType) => throw new NotImplementedException();

    private void Change(ref int field, int value)
    {
        if (field == value)
            return;
        field = value;
        DirtyData();
    }
}
