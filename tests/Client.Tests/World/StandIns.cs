using System.Numerics;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>
/// Stands in for the entities of a scene. Whoever has data comes with the next <see cref="Step"/>, whoever is removed
/// goes with it, and in between nobody does anything by himself.
/// </summary>
internal sealed class StandIns : IEntityRegistry
{
    private readonly SceneManager mScene;
    private readonly Dictionary<long, StandIn> mEntities = [];
    private readonly Queue<(long Id, bool IsComing)> mWaiting = [];

    public StandIns(SceneManager scene)
    {
        mScene = scene;
        scene.entities = this;
        Listeners<MgrEvent> events = scene.CreateListeners();
        events.Listen(MgrEvent.OnRegEntity, (long id, bool isLook) => Come(id, isLook));
        events.Listen(MgrEvent.OnUnregEntity, SendAway);
    }

    public StandIn this[long id] => mEntities[id];

    /// <summary>All who wait come and go, in turn, and those whom that brings about.</summary>
    public void Step()
    {
        while (mWaiting.TryDequeue(out (long Id, bool IsComing) next))
        {
            if (next.IsComing)
                Enter(next.Id);
            else if (mEntities.Remove(next.Id))
                Leave(next.Id);
            else
                mScene.UnregEntityData(next.Id);
        }
    }

    /// <summary>Everybody goes, as before another scene.</summary>
    public void Clear()
    {
        mWaiting.Clear();
        foreach (long id in mEntities.Keys.ToArray())
            Leave(id);
        mEntities.Clear();
    }

    public bool IsExist(long id) => mEntities.ContainsKey(id);
    public T? GetObjectById<T>(long id) where T : class => mEntities.GetValueOrDefault(id) as T;
    public int GetCacheCount() => 0;

    /// <summary>Figures for windows don't wait.</summary>
    private void Come(long id, bool isLook)
    {
        if (isLook)
            mScene.RegEntityData(id);
        else
            mWaiting.Enqueue((id, true));
    }

    /// <summary>Who doesn't stand yet never comes, as with the real ones.</summary>
    private void SendAway(long id)
    {
        if (mEntities.ContainsKey(id) || !mWaiting.Contains((id, true)))
        {
            if (mEntities.ContainsKey(id))
                mScene.GetEntityData(id)!.isLeaving = true;
            mWaiting.Enqueue((id, false));
            return;
        }
        (long, bool)[] others = [.. mWaiting.Where(waiting => waiting != (id, true))];
        mWaiting.Clear();
        foreach ((long, bool) other in others)
            mWaiting.Enqueue(other);
        mScene.CancelEntityData(id);
    }

    private void Enter(long id)
    {
        if (mEntities.ContainsKey(id) || mScene.GetEntityData(id) is not { } data)
            return;
        mEntities.Add(id, new StandIn(data));
        data.Init();
        data.UpdatePropData();
        mScene.RegEntityData(id);
        mScene.SendEvent(MgrEvent.OnDataBind, id);
    }

    private void Leave(long id)
    {
        mScene.UnregEntityData(id);
        mScene.SendEvent(MgrEvent.OnDataUnBind, id);
        mScene.SendEvent(MgrEvent.OnRoleRemove, id);
        mScene.SendEvent(MgrEvent.OnRoleClear, id);
    }
}

/// <summary>One of them: it is where its data is, and remembers what it was told.</summary>
internal sealed class StandIn(EntityData data) : ISceneEntity
{
    public Vector3 position
    {
        get => data.coreData.position;
        set => data.coreData.position = value;
    }

    public bool HasPendingAction { get; set; }

    public Vector3? WalksTo { get; private set; }

    public (Vector3 Place, Vector3 Forward)? StandsAt { get; private set; }

    /// <summary>How often it was asked whether it is to be seen.</summary>
    public int Looks { get; private set; }

    public void MoveToPoint(Vector3 targetPos, bool isForce, bool isIngroneObstruct) => WalksTo = targetPos;

    public void Stay()
    {
    }

    public bool HasPassed(Vector3 place) =>
        data.stateData.state == State.RUN && Vector3.Dot(place - position, data.coreData.forward) < 0;

    public void SetGoal(Vector3 place, Vector3 forward) => StandsAt = (place, forward);

    public bool TryMoveUnseen(Vector3 start, Vector3 end, float speed, Vector3? forward) => false;

    public void SetSpeedFactor(float haste)
    {
    }

    public void UpdateVisible(bool visible) => Looks++;
}
