namespace Kestrun.Data;

/// <summary>A node through which an entity requests new entities, such as bullets and items that follow it.</summary>
public sealed class CreateHandler() : KxData(DataDefine.CreateHandler, isAtOnce: true, isUpNotify: false)
{
    private readonly List<BaseCoreData> mCreateList = [];
    private readonly List<long> mFollowList = [];

    public void AddCreateData(BaseCoreData data)
    {
        mCreateList.Add(data);
        DirtyData();
    }

    public void AddCreateData(List<BaseCoreData?> datas)
    {
        mCreateList.AddRange(datas.OfType<BaseCoreData>());
        DirtyData();
    }

    public List<BaseCoreData> GetCreateList() => mCreateList;
    [Given] public void ClearCreateList() => mCreateList.Clear();

    /// <summary>Stores the ID of an item that was created through this node and follows the entity.</summary>
    public void AddFollow(long id) => mFollowList.Add(id);

    public List<long> GetFollowList() => mFollowList;
    public void ClearFollowList() => mFollowList.Clear();
}

/// <summary>A node through which an entity requests the removal of other entities.</summary>
public sealed class DelHandler() : KxData(DataDefine.DelHandler, isAtOnce: true, isUpNotify: false)
{
    private readonly List<long> mDelList = [];

    public void AddDelData(long id)
    {
        mDelList.Add(id);
        DirtyData();
    }

    public void AddDelData(List<long>? ids)
    {
        if (ids is not { Count: > 0 })
            return;
        mDelList.AddRange(ids);
        DirtyData();
    }

    public List<long> GetDelList() => mDelList;
    [Given] public void ClearList() => mDelList.Clear();
}
