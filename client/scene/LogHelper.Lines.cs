using System.Numerics;
using Kestrun.Entity;

namespace Kestrun;

/// <content>
/// Lines with which the server shows those who build the game where it has somebody: a message names him ("eid") and the
/// points ("verts"). Those of somebody who isn't here are left out.
/// </content>
public static partial class LogHelper
{
    [Given]
    public static void DrawLine(SpObject message) => FindEntity(message)?.SetServerDrawLineData(ReadPoints(message));

    /// <summary>By the box's eight corners.</summary>
    [Given] public static void DrawBox(SpObject message) => FindEntity(message)?.SetDrawBoxData(ReadPoints(message));

    private static BaseEntity? FindEntity(SpObject message) =>
        SceneHelper.GetObjectById<BaseEntity>(message.Need("eid").AsLong());

    private static Vector3[] ReadPoints(SpObject message) => ProtoHelper.ToVector3Array(message.Need("verts"));
}
