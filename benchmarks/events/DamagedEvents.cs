using System.Diagnostics;
using Engine;
using Kestrun.Data;
using Kestrun.Tests;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Benchmarks;

/// <summary>
/// Sends the client millions of damaged and meaningless events: dotnet run -c Release --project benchmarks -- events 10000000.
/// The client must stay fast, use no more memory in the end, and still process the next correct event.
/// </summary>
internal sealed class DamagedEvents(int seed)
{
    private const int REPORTS = 10;
    private const int EVENTS_PER_FRAME = 200;
    /// <summary>
    /// The number of events in a scene. After them the scene changes, because some events create entities that stay.
    /// </summary>
    private const int EVENTS_PER_SCENE = 20_000;
    /// <summary>The ID of an entity that is created after the damaged events, to check that the client still works.</summary>
    private const long CHECKED_ENTITY = 99;

    private readonly Random mRandom = new(seed);
    private readonly EventScene mScene = new();
    /// <summary>The undamaged events.</summary>
    private readonly List<(string Batch, int Type, byte[] Record)> mEvents = [];
    private TimeSpan mSlowestFrame;

    public static int Run(long count)
    {
        TextWriter console = Console.Out;
        // The client writes a line for each event that it refuses, so switch off the output.
        Console.SetOut(TextWriter.Null);
        Console.SetError(TextWriter.Null);
        GlobalConstant.IS_SHOW_LOG = true;
        var run = new DamagedEvents(seed: 20);
        run.CreateEvents();
        long start = Stopwatch.GetTimestamp(), logLines = 0;
        Log.Received += _ => logLines++;
        long sent = 0, nextReport = count / REPORTS;
        while (sent < count)
        {
            run.SendEventsOfScene();
            sent += EVENTS_PER_SCENE;
            if (sent < nextReport)
                continue;
            nextReport += count / REPORTS;
            console.WriteLine($"{sent,12:N0} events, {logLines:N0} lines in the log, " +
                $"{Stopwatch.GetElapsedTime(start).TotalSeconds:F0} s, " +
                $"slowest frame {run.mSlowestFrame.TotalMilliseconds:F1} ms, " +
                $"{GC.GetTotalMemory(forceFullCollection: true) / 1024:N0} KB in use");
        }
        run.mScene.Dispose();
        return 0;
    }

    /// <summary>
    /// Creates correct events, and events with random values of each type, except for the types that end the connection or
    /// change the scene.
    /// </summary>
    private void CreateEvents()
    {
        var events = new RandomEvents(seed, players: 20, monsters: 20, mScene.Server);
        for (int i = 0; i < 300; i++)
            events.AddTick();
        foreach (var (batch, type, text) in mScene.Server.QueuedEvents)
            mEvents.Add((batch, type, Convert.FromBase64String(text)));
        mScene.Server.QueuedEvents.Clear();

        var records = new RandomRecords(mRandom, SpTypeManager.Import(
            string.Concat(ResourceDefine.protoDefines.Select(name => ResourceHelper.LoadTxt($"Proto/{name}.txt")))));
        for (int i = 0; i < 100; i++)
        {
            foreach (AOIType type in Enum.GetValues<AOIType>())
                mEvents.Add((ServerEvents.AOI_MESSAGE, (int)type, records.CreateEncoded(type.ToString())));
            foreach (PushType type in Enum.GetValues<PushType>().Except([PushType.KickOut, PushType.PushChangeScene]))
                mEvents.Add((ServerEvents.PUSH_MESSAGE, (int)type, records.CreateEncoded(type.ToString())));
        }
    }

    private void SendEventsOfScene()
    {
        for (int sent = 0; sent < EVENTS_PER_SCENE; sent += EVENTS_PER_FRAME)
        {
            for (int i = 0; i < EVENTS_PER_FRAME; i++)
                mScene.Server.QueuedEvents.Add(DamageMostly(mEvents[mRandom.Next(mEvents.Count)]));
            long start = Stopwatch.GetTimestamp();
            mScene.Server.Send();
            mScene.Step();
            TimeSpan elapsed = Stopwatch.GetElapsedTime(start);
            if (elapsed > mSlowestFrame)
                mSlowestFrame = elapsed;
        }
        CheckCorrectEvent();
        mScene.ChangeScene();
    }

    /// <summary>Damages an event, but leaves one in four as it is.</summary>
    private (string, int, string) DamageMostly((string Batch, int Type, byte[] Record) original)
    {
        if (mRandom.Next(4) == 0 || original.Record.Length == 0)
            return (original.Batch, original.Type, Convert.ToBase64String(original.Record));
        byte[] record = [.. original.Record];
        int length = DataCorruption.Apply(record, mRandom);
        int type = mRandom.Next(50) == 0 ? mRandom.Next(-1, 30) : original.Type;
        return (original.Batch, type, Convert.ToBase64String(record, 0, length));
    }

    /// <summary>
    /// Checks that the client still processes correct events. First it must process the earlier events, some of which wait
    /// for entities that don't exist.
    /// </summary>
    private void CheckCorrectEvent()
    {
        const int HEALTH = 7;
        // A damaged event may have created an entity with this ID, so remove it first.
        mScene.Server.AddEvent(AOIType.EntityDel, CHECKED_ENTITY);
        mScene.Server.AddEntity(CHECKED_ENTITY, EntityType.Player, default);
        mScene.Server.AddEvent(AOIType.EntityHp, CHECKED_ENTITY, ("hpMax", 10), ("hp", HEALTH));
        mScene.Server.Send();
        mScene.Until(() => mScene.Scene.GetAOICacheCount() == 0);
        if (mScene.Scene.GetEntityData(CHECKED_ENTITY)?.coreProp.GetLongProp(PropDefine.hp) != HEALTH)
            throw new InvalidOperationException("The client doesn't process correct events any more.");
    }
}
