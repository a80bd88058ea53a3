using System.Numerics;
using Kestrun.Data;
using Kestrun.Server;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Tests;

/// <summary>Tells the client what happens in the world, in batches as the logic server sends them.</summary>
internal sealed class ServerEvents
{
    private const int MOST = 255;

    private readonly LogicSchema mSchema = new();
    private readonly List<byte[]> mWaiting = [];

    /// <summary>What has been said since the last <see cref="Send"/>, each as a batch holds it.</summary>
    public List<byte[]> Waiting => mWaiting;

    /// <summary>Something happens to somebody whom the hero sees.</summary>
    public void Around(AOIType type, long id, params (string Name, object Value)[] values) =>
        mWaiting.Add(mSchema.Around(type, id, record => Fill(record, values)));

    /// <summary>Something happens to the hero himself.</summary>
    public void Push(PushType type, params (string Name, object Value)[] values) =>
        mWaiting.Add(mSchema.Push(type, record => Fill(record, values)));

    /// <summary>Somebody comes into the hero's sight.</summary>
    /// <param name="values">What he has besides, or in place of the usual.</param>
    public void Add(long id, int etype, Vector3 place, params (string Name, object Value)[] values) => Around(
        AOIType.EntityAdd, id,
        [
            ("etype", etype), ("objId", 21), ("name", $"number {id}"), ("prof", 1), ("level", 5), ("groupId", 3),
            ("pos", place), ("forward", Vector3.UnitZ), .. values,
        ]);

    /// <summary>A record as some messages carry it, as text.</summary>
    public string Text(string type, params (string Name, object Value)[] values) =>
        mSchema.ToText(type, Record(values));

    public static SpObject Record(params (string Name, object Value)[] values)
    {
        SpObject record = ProtoHelper.GetObj();
        Fill(record, values);
        return record;
    }

    public static SpObject List<T>(params T[] elements) where T : notnull
    {
        SpObject list = ProtoHelper.GetObj();
        foreach (T element in elements)
            list.Append((object)element);
        return list;
    }

    /// <summary>All of it arrives.</summary>
    public void Send()
    {
        foreach (byte[][] records in mWaiting.Chunk(MOST))
        {
            byte[] batch = [(byte)records.Length, .. records.SelectMany(record => record)];
            GlobalContext.protoManager.ParseSpecialProto(new SpStream(batch, 0, batch.Length, batch.Length));
        }
        mWaiting.Clear();
        GlobalContext.protoManager.DispatchMsg();
    }

    /// <summary>A vector becomes three members whose names end with x, y and z.</summary>
    private static void Fill(SpObject record, (string Name, object Value)[] values)
    {
        foreach (var (name, value) in values)
        {
            if (value is not Vector3 vector)
            {
                record.Insert(name, value);
                continue;
            }
            record.Insert(name + "x", ProtoHelper.ToSpObjFloat(vector.X));
            record.Insert(name + "y", ProtoHelper.ToSpObjFloat(vector.Y));
            record.Insert(name + "z", ProtoHelper.ToSpObjFloat(vector.Z));
        }
    }
}
