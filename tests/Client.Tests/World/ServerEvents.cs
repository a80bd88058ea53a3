using System.Numerics;
using Kestrun.Data;
using Kestrun.Server;
using static Kestrun.Data.AoiMgr;
using static Kestrun.Data.PushMgr;

namespace Kestrun.Tests;

/// <summary>Sends events to the client in the same form as the logic server.</summary>
internal sealed class ServerEvents
{
    /// <summary>The message with events about the entities around the hero.</summary>
    public const string AOI_MESSAGE = "aoiEvent";
    /// <summary>The message with events for this player only.</summary>
    public const string PUSH_MESSAGE = "pushEvent";

    private readonly LogicSchema mSchema = new();

    /// <summary>The events that the next <see cref="Send"/> will send: the message, the type and the encoded record.</summary>
    public List<(string Message, int Type, string Text)> QueuedEvents { get; } = [];

    /// <summary>Adds an event about an entity around the hero.</summary>
    public void AddEvent(AOIType type, long id, params (string Name, object Value)[] values) =>
        QueuedEvents.Add((AOI_MESSAGE, (int)type, Encode(type.ToString(), [("eid", id), .. values])));

    /// <summary>Adds an event for this player only.</summary>
    public void AddEvent(PushType type, params (string Name, object Value)[] values) =>
        QueuedEvents.Add((PUSH_MESSAGE, (int)type, Encode(type.ToString(), values)));

    /// <summary>Adds the event that creates an entity.</summary>
    /// <param name="values">Further values of the record. They replace default values with the same name.</param>
    public void AddEntity(long id, int etype, Vector3 position, params (string Name, object Value)[] values) => AddEvent(
        AOIType.EntityAdd, id,
        [
            ("etype", etype), ("objId", 21), ("name", $"number {id}"), ("prof", 1), ("level", 5), ("groupId", 3),
            ("pos", position), ("forward", Vector3.UnitZ), .. values,
        ]);

    /// <summary>Encodes a record as text, so that another record can contain it.</summary>
    public string Encode(string type, params (string Name, object Value)[] values) =>
        mSchema.EncodeAsText(type, CreateRecord(values));

    /// <summary>Creates a record. A vector becomes three members, with "x", "y" and "z" added to the name.</summary>
    public static SpObject CreateRecord(params (string Name, object Value)[] values)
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

    /// <summary>Creates the record of a buff that has just begun.</summary>
    /// <param name="duration">The duration in milliseconds.</param>
    public static SpObject CreateBuff(int id, int duration = 9_000_000, long creator = 1) => CreateRecord(
        ("id", id), ("curLayer", 1), ("totalTick", 0), ("duration", duration), ("creator", creator));

    /// <summary>Creates the values of an <see cref="AOIType.EntityMove"/>.</summary>
    /// <param name="forward">The direction that the entity faces at the end, or null. Not every server sends it.</param>
    /// <param name="speed">The speed in hundredths of a metre per second.</param>
    public static (string Name, object Value)[] CreateMove(
        Vector3 current, Vector3 target, Vector3? forward, long speed = 500) =>
    [
        ("cur", current), ("tar", target), ("speed", speed), ("isSkilling", 0),
        .. forward is { } direction ? ((string, object)[])[("forward", direction)] : [],
    ];

    public static SpObject CreateList<T>(params T[] elements) where T : notnull
    {
        SpObject list = ProtoHelper.GetObj();
        foreach (T element in elements)
            list.Append((object)element);
        return list;
    }

    /// <summary>Sends all queued events to the client.</summary>
    public void Send()
    {
        SendMessage(AOI_MESSAGE);
        SendMessage(PUSH_MESSAGE);
        QueuedEvents.Clear();
    }

    private void SendMessage(string name)
    {
        SpObject events = ProtoHelper.GetObj();
        foreach (var (message, type, text) in QueuedEvents)
        {
            if (message == name)
                events.Append(CreateRecord(("type", type), ("msg", text)));
        }
        SpObject content = CreateRecord(("msgList", events));
        GlobalContext.protoManager.DoCallbackByName(name, content);
        content.DestroyObj();
    }
}
