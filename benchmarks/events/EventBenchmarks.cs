using System.Numerics;
using BenchmarkDotNet.Attributes;
using Kestrun.Data;
using Kestrun.Tests;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Benchmarks;

/// <summary>
/// The events that a frame has room for, out of a crowd of 100 players, from the texts that arrive to what everybody then
/// does.
/// </summary>
[MemoryDiagnoser]
public class EventBenchmarks
{
    private const int EVENTS = 250;
    private const int PLAYERS = 100;
    private const int FIRST_ID = 100;

    private readonly EventScene mPlace = new();
    private readonly AOIEventProto mMoves = new();
    private readonly AOIEventProto mFight = new();
    private AoiMgr mQueue = null!;

    [GlobalSetup]
    public void Gather()
    {
        ServerEvents server = mPlace.Server;
        for (int i = 0; i < PLAYERS; i++)
            server.AddEntity(FIRST_ID + i, EntityType.Player, new(i % 10, 0, i / 10));
        server.Send();
        mPlace.Until(() => Enumerable.Range(FIRST_ID, PLAYERS).All(id => mPlace.Scene.IsEntityExist(id)));

        for (int i = 0; i < EVENTS; i++)
            Move(FIRST_ID + i % PLAYERS, i);
        Keep(mMoves);
        for (int i = 0; i < EVENTS; i++)
            Fight(FIRST_ID + i * 7 % PLAYERS, i);
        Keep(mFight);
        mQueue = new AoiMgr(mPlace.Scene);
    }

    [GlobalCleanup]
    public void Dispose() => mPlace.Dispose();

    [Benchmark]
    public int Moves() => Apply(mMoves);

    [Benchmark]
    public int FightWithMoves() => Apply(mFight);

    private int Apply(AOIEventProto batch)
    {
        mQueue.AoiEvent(batch);
        mQueue.DispatchMsg();
        return mQueue.GetCacheCount() == 0 ? EVENTS : throw new InvalidOperationException("some had to wait");
    }

    private void Move(long id, int i) => mPlace.Server.AddEvent(AOIType.EntityMove, id,
        ("cur", new Vector3(i % 10, 0, i / 10)), ("tar", new Vector3(i % 10 + 1, 0, i / 10)), ("speed", 500),
        ("isSkilling", 0));

    private void Fight(long id, int i)
    {
        if (i % 5 < 2)
            Move(id, i);
        else if (i % 5 < 4)
            mPlace.Server.AddEvent(AOIType.EntityHp, id, ("hpMax", 1000), ("hp", 1 + i));
        else
            mPlace.Server.AddEvent(AOIType.EntitySkillNew, id, ("exprId", 102), ("pos", Vector3.One),
                ("forward", Vector3.UnitX), ("tars", ServerEvents.CreateList(FIRST_ID)));
    }

    private void Keep(AOIEventProto batch)
    {
        foreach (var (_, type, text) in mPlace.Server.QueuedEvents)
            batch.aoiMsgs.Add(new() { type = type, msg = text });
        mPlace.Server.QueuedEvents.Clear();
    }
}
