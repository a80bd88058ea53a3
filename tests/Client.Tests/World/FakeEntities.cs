using System.Numerics;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>
/// Takes the place of the entities of a scene. A fake entity is created for each entity that the scene requests, but it
/// never moves or acts by itself. Entities are created and removed only in <see cref="ProcessRequests"/>.
/// </summary>
internal sealed class FakeEntities : IEntityRegistry
{
    private readonly SceneManager mScene;
    private readonly Dictionary<long, FakeEntity> mEntities = [];
    private readonly Queue<(long Id, bool IsCreation)> mRequests = [];

    public FakeEntities(SceneManager scene)
    {
        mScene = scene;
        scene.entities = this;
        Listeners<MgrEvent> events = scene.CreateListeners();
        events.Listen(MgrEvent.OnRegEntity, (long id, bool isLook) => RequestCreation(id, isLook));
        events.Listen(MgrEvent.OnUnregEntity, RequestRemoval);
    }

    public FakeEntity this[long id] => mEntities[id];

    /// <summary>
    /// Creates and removes the requested entities, in the order of the requests. Also processes the requests that this
    /// causes.
    /// </summary>
    public void ProcessRequests()
    {
        while (mRequests.TryDequeue(out (long Id, bool IsCreation) request))
        {
            if (request.IsCreation)
                Create(request.Id);
            else if (mEntities.Remove(request.Id))
                RemoveData(request.Id);
            else
                mScene.UnregEntityData(request.Id);
        }
    }

    public bool IsExist(long id) => mEntities.ContainsKey(id);
    public T? GetObjectById<T>(long id) where T : class => mEntities.GetValueOrDefault(id) as T;
    public int GetCacheCount() => 0;

    private void RequestCreation(long id, bool isLook)
    {
        // Models for windows exist at once.
        if (isLook)
            mScene.RegEntityData(id);
        else
            mRequests.Enqueue((id, IsCreation: true));
    }

    /// <summary>
    /// Requests the removal of an entity. If the entity doesn't exist yet, cancels its creation, as the real registry does.
    /// </summary>
    private void RequestRemoval(long id)
    {
        bool exists = mEntities.ContainsKey(id);
        if (!exists && mRequests.Contains((id, IsCreation: true)))
        {
            CancelCreation(id);
            return;
        }
        if (exists)
            mScene.GetEntityData(id)!.isLeaving = true;
        mRequests.Enqueue((id, IsCreation: false));
    }

    private void CancelCreation(long id)
    {
        (long, bool)[] others = [.. mRequests.Where(request => request != (id, true))];
        mRequests.Clear();
        foreach ((long, bool) other in others)
            mRequests.Enqueue(other);
        mScene.RemoveDataOfUncreatedEntity(id);
    }

    private void Create(long id)
    {
        if (mEntities.ContainsKey(id) || mScene.GetEntityData(id) is not { } data)
            return;
        mEntities.Add(id, new FakeEntity(data));
        data.Init();
        data.UpdatePropData();
        mScene.RegEntityData(id);
        mScene.SendEvent(MgrEvent.OnDataBind, id);
    }

    private void RemoveData(long id)
    {
        mScene.UnregEntityData(id);
        mScene.SendEvent(MgrEvent.OnDataUnBind, id);
        mScene.SendEvent(MgrEvent.OnRoleRemove, id);
        mScene.SendEvent(MgrEvent.OnRoleClear, id);
    }
}

/// <summary>An entity at the position in its data. It only records the commands that it receives.</summary>
internal sealed class FakeEntity(EntityData data) : ISceneEntity
{
    public Vector3 position
    {
        get => data.coreData.position;
        set => data.coreData.position = value;
    }

    public bool HasPendingAction { get; set; }

    /// <summary>The last target of <see cref="MoveToPoint"/>, or null.</summary>
    public Vector3? WalkTarget { get; private set; }

    /// <summary>The last move from the server, or null if there was none.</summary>
    public ServerMove? LastMove { get; private set; }

    /// <summary>The number of calls of <see cref="UpdateVisible"/>.</summary>
    public int VisibilityUpdateCount { get; private set; }

    public void MoveToPoint(Vector3 targetPos, bool isForce, bool isIngroneObstruct) => WalkTarget = targetPos;

    public void FollowServer(in ServerMove move) => LastMove = move;

    public void UpdateVisible(bool visible) => VisibilityUpdateCount++;
}
