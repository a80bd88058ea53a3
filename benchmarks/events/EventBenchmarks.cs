/*
 * Measures how long an AoiMgr takes to apply a prepared batch of 250 encoded events. The setup
 * creates the players, uses the queue of the simulated server to encode the events, and moves them
 * into two batches. Each benchmark then sends its batch through Apply, without running frames of
 * the scene.
 */
using System.Numerics;
using BenchmarkDotNet.Attributes;
using Kestrun.Data;
using Kestrun.Tests;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Benchmarks;

/// <summary>
/// The events that the client processes in one frame at most, for a crowd of 100 players. The client decodes the texts
/// from the server and applies the events to the entities.
/// </summary>
[MemoryDiagnoser]
public class EventBenchmarks
{
    private const int EVENTS = 250;
    private const int PLAYERS = 100;
    private const int FIRST_ID = 100;

    private readonly EventScene mScene = new();
    private readonly AOIEventProto mMoves = new();
    private readonly AOIEventProto mFight = new();
    private AoiMgr mQueue = null!;

    [GlobalSetup]
    public void CreatePlayersAndEvents()
    {
        ServerEvents server = mScene.Server;
        for (int i = 0; i < PLAYERS; i++)
            server.AddEntity(FIRST_ID + i, EntityType.Player, new(i % 10, 0, i / 10));
        server.Send();
        // The events refer to these players, and a frame creates at most one entity, so this takes
        // many frames.
        mScene.Until(() => Enumerable.Range(FIRST_ID, PLAYERS).All(id => mScene.Scene.IsEntityExist(id)));

        for (int i = 0; i < EVENTS; i++)
            AddMove(FIRST_ID + i % PLAYERS, i);
        MoveQueuedEventsTo(mMoves);
        // The factor 7 scatters the IDs: events 0, 1 and 15 go to the players 100, 107 and 105. It
        // shares no divisor with 100, so 100 successive events reach 100 different players.
        for (int i = 0; i < EVENTS; i++)
            AddFightEvent(FIRST_ID + i * 7 % PLAYERS, i);
        MoveQueuedEventsTo(mFight);
        mQueue = new AoiMgr(mScene.Scene);
    }

    [GlobalCleanup]
    public void Dispose() => mScene.Dispose();

    [Benchmark]
    public int Moves() => Apply(mMoves);

    [Benchmark]
    public int FightWithMoves() => Apply(mFight);

    private int Apply(AOIEventProto batch)
    {
        mQueue.AoiEvent(batch);
        mQueue.DispatchMsg();
        // Events left in the queue would add to the next run and distort its time.
        if (mQueue.GetCacheCount() > 0)
            throw new InvalidOperationException("Some events weren't processed in the same frame.");
        return EVENTS;
    }

    private void AddMove(long id, int i) => mScene.Server.AddEvent(AOIType.EntityMove, id,
        ("cur", new Vector3(i % 10, 0, i / 10)), ("tar", new Vector3(i % 10 + 1, 0, i / 10)), ("speed", 500),
        ("isSkilling", 0));

    /// <summary>Of five events, two are moves, two are changes of health, and one is an attack.</summary>
    private void AddFightEvent(long id, int i)
    {
        // The 250 events are 100 moves, 100 changes of health and 50 attacks. The health stays
        // between 3 and 249, so it never drops to zero.
        if (i % 5 < 2)
            AddMove(id, i);
        else if (i % 5 < 4)
            mScene.Server.AddEvent(AOIType.EntityHp, id, ("hpMax", 1000), ("hp", 1 + i));
        else
            mScene.Server.AddEvent(AOIType.EntitySkillNew, id, ("exprId", 102), ("pos", Vector3.One),
                ("forward", Vector3.UnitX), ("tars", ServerEvents.CreateList(FIRST_ID)));
    }

    private void MoveQueuedEventsTo(AOIEventProto batch)
    {
        foreach (var (_, type, text) in mScene.Server.QueuedEvents)
            batch.aoiMsgs.Add(new() { type = type, msg = text });
        // Empties the queue so that the next batch doesn't contain these events again.
        mScene.Server.QueuedEvents.Clear();
    }
}
