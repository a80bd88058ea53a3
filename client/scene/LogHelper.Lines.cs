using System.Numerics;
using Kestrun.Entity;

namespace Kestrun;

/// <content>
/// Draws debug lines that show the position of an entity on the server. The server's message contains the entity's ID
/// ("eid") and the points of the lines ("verts"). Lines of entities that aren't in view are ignored.
/// </content>
public static partial class LogHelper
{
    [Given]
    public static void DrawLine(SpObject message) => FindEntity(message)?.SetServerDrawLineData(ReadPoints(message));

    /// <summary>Draws a box. The message contains its eight corners.</summary>
    [Given] public static void DrawBox(SpObject message) => FindEntity(message)?.SetDrawBoxData(ReadPoints(message));

    private static BaseEntity? FindEntity(SpObject message) =>
        SceneHelper.GetObjectById<BaseEntity>(message.GetRequired("eid").AsLong());

    private static Vector3[] ReadPoints(SpObject message) => ProtoHelper.ToVector3Array(message.GetRequired("verts"));
}
