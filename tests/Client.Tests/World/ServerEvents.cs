using System.Numerics;
using Kestrun.Data;
using Kestrun.Server;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Tests;

/// <summary>Tells the client what happens in the world, as the logic server does.</summary>
internal sealed class ServerEvents
{
    public const string AROUND = "aoiEvent";
    public const string PUSH = "pushEvent";

    private readonly LogicSchema mSchema = new();

    /// <summary>What has been said since the last <see cref="Send"/>: in which batch, of which type, as text.</summary>
    public List<(string Batch, int Type, string Text)> Said { get; } = [];

    /// <summary>Something happens to somebody whom the hero sees.</summary>
    public void Around(AOIType type, long id, params (string Name, object Value)[] values) =>
        Said.Add((AROUND, (int)type, Text(type.ToString(), [("eid", id), .. values])));

    /// <summary>Something happens to the hero himself.</summary>
    public void Push(PushType type, params (string Name, object Value)[] values) =>
        Said.Add((PUSH, (int)type, Text(type.ToString(), values)));

    /// <summary>Somebody comes into the hero's sight.</summary>
    /// <param name="values">What he has besides, or in place of the usual.</param>
    public void Add(long id, int etype, Vector3 place, params (string Name, object Value)[] values) => Around(
        AOIType.EntityAdd, id,
        [
            ("etype", etype), ("objId", 21), ("name", $"number {id}"), ("prof", 1), ("level", 5), ("groupId", 3),
            ("pos", place), ("forward", Vector3.UnitZ), .. values,
        ]);

    /// <summary>A record as others carry it.</summary>
    public string Text(string type, params (string Name, object Value)[] values) =>
        mSchema.EncodeAsText(type, Record(values));

    /// <summary>A vector becomes three members whose names end with x, y and z.</summary>
    public static SpObject Record(params (string Name, object Value)[] values)
    {
        SpObject record = ProtoHelper.GetObj();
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
        return record;
    }

    /// <summary>A buff that has just begun.</summary>
    public static SpObject Buff(int id, int duration = 9_000_000, long creator = 1) => Record(
        ("id", id), ("curLayer", 1), ("totalTick", 0), ("duration", duration), ("creator", creator));

    /// <summary>What a move says. Not every server tells where somebody looks at its end.</summary>
    public static (string Name, object Value)[] Way(Vector3 now, Vector3 target, Vector3? forward, long speed = 500) =>
    [
        ("cur", now), ("tar", target), ("speed", speed), ("isSkilling", 0),
        .. forward is { } direction ? ((string, object)[])[("forward", direction)] : [],
    ];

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
        SendBatch(AROUND);
        SendBatch(PUSH);
        Said.Clear();
    }

    private void SendBatch(string name)
    {
        SpObject events = ProtoHelper.GetObj();
        foreach (var (batch, type, text) in Said)
        {
            if (batch == name)
                events.Append(Record(("type", type), ("msg", text)));
        }
        SpObject message = Record(("msgList", events));
        GlobalContext.protoManager.DoCallbackByName(name, message);
        message.DestroyObj();
    }
}
