using System.Diagnostics;
using Engine;
using Kestrun.Data;
using Kestrun.Tests;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Benchmarks;

/// <summary>
/// Tells the client millions of damaged and senseless events of the world. It must go on quickly, keep no memory, and
/// understand the next good one: dotnet run -c Release --project benchmarks -- events 10000000
/// </summary>
internal sealed class DamagedEvents(int seed)
{
    private const int REPORTS = 10;
    private const int BATCH = 200;
    /// <summary>Events in a scene, some of which leave somebody there for good.</summary>
    private const int SCENE = 20_000;
    private const long WITNESS = 99;

    private readonly Random mRandom = new(seed);
    private readonly EventScene mPlace = new();
    private readonly List<(string Batch, int Type, byte[] Record)> mEvents = [];
    private TimeSpan mSlowest;

    public static int Run(long count)
    {
        TextWriter console = Console.Out;
        // Each event that is refused has its line.
        Console.SetOut(TextWriter.Null);
        Console.SetError(TextWriter.Null);
        GlobalConstant.IS_SHOW_LOG = true;
        var run = new DamagedEvents(20);
        run.WriteEvents();
        long start = Stopwatch.GetTimestamp(), lines = 0;
        Log.Received += _ => lines++;
        for (long told = 0, next = count / REPORTS; told < count;)
        {
            told += run.PlayScene();
            if (told < next)
                continue;
            next += count / REPORTS;
            console.WriteLine($"{told,12:N0} events, {lines:N0} lines in the log, " +
                $"{Stopwatch.GetElapsedTime(start).TotalSeconds:F0} s, " +
                $"slowest frame {run.mSlowest.TotalMilliseconds:F1} ms, " +
                $"{GC.GetTotalMemory(forceFullCollection: true) / 1024:N0} KB held");
        }
        run.mPlace.Dispose();
        return 0;
    }

    /// <summary>Good ones out of a story, and senseless ones of each type that doesn't lead out of the world.</summary>
    private void WriteEvents()
    {
        var events = new RandomEvents(seed, players: 20, monsters: 20, mPlace.Server);
        for (int i = 0; i < 300; i++)
            events.AddTick();
        foreach (var (batch, type, text) in mPlace.Server.QueuedEvents)
            mEvents.Add((batch, type, Convert.FromBase64String(text)));
        mPlace.Server.QueuedEvents.Clear();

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

    /// <returns>How many events there were in it.</returns>
    private int PlayScene()
    {
        int told = 0;
        for (; told < SCENE; told += BATCH)
        {
            for (int i = 0; i < BATCH; i++)
                mPlace.Server.QueuedEvents.Add(Spoil(mEvents[mRandom.Next(mEvents.Count)]));
            long before = Stopwatch.GetTimestamp();
            mPlace.Server.Send();
            mPlace.Step();
            TimeSpan taken = Stopwatch.GetElapsedTime(before);
            mSlowest = taken > mSlowest ? taken : mSlowest;
        }
        AskWitness();
        mPlace.ChangeScene();
        return told;
    }

    /// <summary>One in four comes whole.</summary>
    private (string, int, string) Spoil((string Batch, int Type, byte[] Record) good)
    {
        if (mRandom.Next(4) == 0 || good.Record.Length == 0)
            return (good.Batch, good.Type, Convert.ToBase64String(good.Record));
        byte[] record = [.. good.Record];
        int length = DataCorruption.Apply(record, mRandom);
        int type = mRandom.Next(50) == 0 ? mRandom.Next(-1, 30) : good.Type;
        return (good.Batch, type, Convert.ToBase64String(record, 0, length));
    }

    /// <summary>Whoever comes now is understood, once those who wait for strangers are through.</summary>
    private void AskWitness()
    {
        mPlace.Server.AddEvent(AOIType.EntityDel, WITNESS);
        mPlace.Server.AddEntity(WITNESS, EntityType.Player, default);
        mPlace.Server.AddEvent(AOIType.EntityHp, WITNESS, ("hpMax", 10), ("hp", 7));
        mPlace.Server.Send();
        mPlace.Until(() => mPlace.Scene.GetAOICacheCount() == 0);
        if (mPlace.Scene.GetEntityData(WITNESS)?.coreProp.GetLongProp(PropDefine.hp) != 7)
            throw new InvalidOperationException("a good event isn't understood any more");
    }
}
